// The legend of a chart, as text.

import { chartSettings } from './chart-markup'

export type LegendPlace = 'none' | 'right' | 'bottom' | 'top' | 'left'

const POSITIONS = { right: 'r', bottom: 'b', top: 't', left: 'l' }
/**
 * A legend in the top right corner has no place of its own: "tr" reads as "right", which legendXml
 * writes as "r".
 */
const PLACES = new Map<string, LegendPlace>([
  ['r', 'right'],
  ['tr', 'right'],
  ['b', 'bottom'],
  ['t', 'top'],
  ['l', 'left'],
])

export function legendXml(place: LegendPlace): string {
  return place === 'none' ? '' : `<c:legend>${chartSettings({ legendPos: POSITIONS[place], overlay: 0 })}</c:legend>`
}

/** From what a part says. */
export function legendPlace(position: string | undefined): LegendPlace {
  // A missing or unknown position gives "none", for which legendXml writes no element.
  return PLACES.get(position ?? '') ?? 'none'
}
