// Data labels of a whole plot. Those of single series stay as they are.

import { chartSettings } from '../../../office-graphics/charts'
import { editChild, element, firstTagAttr } from '../../../office-graphics/markup'
import type { WorkbookChartEdit } from '../../contract'
import { ChartEditError, childNamed, editFirstOf } from './elements'
import { admitsLabelPosition } from './plots'
import { LABELS_ORDER, PLOT_ORDER } from './schema-orders'

type LabelMode = NonNullable<WorkbookChartEdit['dataLabels']>
type PositionName = NonNullable<WorkbookChartEdit['dataLabelPosition']>

interface LabelDetail {
  format?: string
  position?: PositionName
}

/**
 * Scatter and radar plots are absent, so a chart with only those is refused.
 */
const LABELLED_PLOTS = ['c:barChart', 'c:lineChart', 'c:areaChart', 'c:pieChart', 'c:doughnutChart']
const POSITIONS: Record<PositionName, string> = { center: 'ctr', 'inside-end': 'inEnd', 'outside-end': 'outEnd' }

/** A place that the plot lacks is left out. */
export function labelsXml(plot: string, grouping: string | undefined, mode: LabelMode, { format, position }: LabelDetail = {}): string {
  if (mode === 'none') return ''
  const look = (format === undefined ? '' : formatXml(format)) + (position ? positionXml(plot, grouping, position) : '')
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

/**
 * Ignores the old labels, so a number format or place they had is not carried over.
 */
export function setDataLabels(chartXml: string, mode: LabelMode): string {
  return editLabels(chartXml, (_, plot, grouping) => labelsXml(plot, grouping, mode))
}

/** A plot without labels gets some that show values. */
export function setDataLabelDetail(chartXml: string, detail: LabelDetail): string {
  return editLabels(chartXml, (labels, plot, grouping) => {
    // Labels marked as deleted count as none: the schema allows no format or place beside that
    // mark, so a new block replaces them.
    if (!labels || childNamed(labels, 'c:delete')) return labelsXml(plot, grouping, 'value', detail)
    const { format, position } = detail
    const formatted = format === undefined ? labels : editChild(labels, LABELS_ORDER, 'c:numFmt', () => formatXml(format))
    const place = position && positionXml(plot, grouping, position)
    // Where the plot does not admit the place, the old one stays, and a new format still takes
    // effect.
    return place ? editChild(formatted, LABELS_ORDER, 'c:dLblPos', () => place) : formatted
  })
}

/**
 * Gets the present labels, the name of the plot's element and its grouping, which is undefined for
 * plots without one, such as a pie. An empty result means no labels.
 */
type LabelEdit = (labels: string | undefined, plot: string, grouping: string | undefined) => string

function editLabels(chartXml: string, edit: LabelEdit): string {
  return editFirstOf(chartXml, LABELLED_PLOTS, 'This chart type does not support data labels.', (plotXml, plot) =>
    editChild(plotXml, PLOT_ORDER, 'c:dLbls', old => {
      const labels = edit(old, plot, firstTagAttr(plotXml, 'c:grouping', 'val'))
      // Only labels that would be written need a series; taking them away from a plot without one
      // passes.
      if (labels && !childNamed(plotXml, 'c:ser')) throw new ChartEditError('This chart has no series to label.')
      return labels
    }),
  )
}

function formatXml(format: string): string {
  // With sourceLinked at 0 the format given here applies, not that of the source cells.
  return element('c:numFmt', { formatCode: format, sourceLinked: 0 })
}

function positionXml(plot: string, grouping: string | undefined, name: PositionName): string {
  const position = POSITIONS[name]
  // The check takes the schema's word, "outEnd", not "outside-end". The empty text tells both
  // callers to write no place.
  return admitsLabelPosition(plot, grouping, position) ? chartSettings({ dLblPos: position }) : ''
}
