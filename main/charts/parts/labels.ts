// The labels at the points of a plot, as text.

import { element } from '../../office-graphics/markup'
import { chartSettings } from './chart-markup'
import { admitsLabelPosition } from './plots'

export type LabelMode = 'none' | 'value' | 'percent' | 'category-percent'
export type LabelPosition = 'center' | 'inside-end' | 'outside-end'

export interface LabelDetail {
  format?: string
  position?: LabelPosition
}

const POSITIONS: Record<LabelPosition, string> = { center: 'ctr', 'inside-end': 'inEnd', 'outside-end': 'outEnd' }

/** A place that the plot lacks is left out. */
export function labelsXml(plot: string, grouping: string | undefined, mode: LabelMode, { format, position }: LabelDetail = {}): string {
  if (mode === 'none') return ''
  const look =
    (format === undefined ? '' : labelFormatXml(format)) + (position ? labelPositionXml(plot, grouping, position) : aboveXml(plot))
  const flags = chartSettings({
    showLegendKey: 0,
    showVal: mode === 'value' ? 1 : 0,
    showCatName: mode === 'category-percent' ? 1 : 0,
    showSerName: 0,
    showPercent: mode === 'value' ? 0 : 1,
    showBubbleSize: 0,
  })
  return `<c:dLbls>${look}${flags}</c:dLbls>`
}

/** Labels to the right of a point, where they are without a place, lie over its line. */
export function aboveXml(plot: string): string {
  return admitsLabelPosition(plot, undefined, 't') ? chartSettings({ dLblPos: 't' }) : ''
}

export function labelFormatXml(format: string): string {
  return element('c:numFmt', { formatCode: format, sourceLinked: 0 })
}

/** Nothing for a place that the plot lacks. */
export function labelPositionXml(plot: string, grouping: string | undefined, name: LabelPosition): string {
  const position = POSITIONS[name]
  return admitsLabelPosition(plot, grouping, position) ? chartSettings({ dLblPos: position }) : ''
}
