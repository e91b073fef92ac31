// The legend of a chart, as text.

import { chartSettings } from './chart-markup'

export type LegendPlace = 'none' | 'right' | 'bottom' | 'top' | 'left'

const POSITIONS = { right: 'r', bottom: 'b', top: 't', left: 'l' }

export function legendXml(place: LegendPlace): string {
  return place === 'none' ? '' : `<c:legend>${chartSettings({ legendPos: POSITIONS[place], overlay: 0 })}</c:legend>`
}
