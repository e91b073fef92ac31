// Browsers set the cells of a row in its middle: the lines of a long cell stand above and below the others, as many on either side.

import { rectUnionAll } from '../measures'
import type { TextUnit, UnitRow } from '../records'

const MOST_PITCH_EMS = 1.4
/** Nobody sets two rows so close to each other. */
const BETWEEN_LINES_EMS = 0.9
const SAME_PITCH_EMS = 0.12
/** From row to row, against the lines within a cell. */
const ROW_PITCH_RATIO = 1.2

/** Rows come from the top. */
export function joinCentredRows(rows: readonly UnitRow[]): UnitRow[] {
  const joined: UnitRow[] = []
  for (let at = 0; at < rows.length; at++) {
    const reach = reachOf(rows, at)
    // What has been joined already is another row.
    const isFree = reach > 0 && reach <= joined.length && rows.slice(at - reach, at).every((row, index) => joined.at(index - reach) === row)
    if (!isFree) {
      joined.push(rows[at]!)
      continue
    }
    const own = rows.slice(at - reach, at + reach + 1)
    const units = own.flatMap(row => row.units).toSorted((a, b) => a.box.x0 - b.box.x0)
    joined.splice(-reach, reach, { units, baseline: rows[at]!.baseline, box: rectUnionAll(own.map(({ box }) => box)) })
    at += reach
  }
  return joined
}

/** How many lines above the row, and as many below it, belong to its cells. */
function reachOf(rows: readonly UnitRow[], at: number): number {
  const row = rows[at]!
  const sizePt = Math.max(...row.units.map(({ fontSize }) => fontSize))
  const pitches = (distance: number): [above: number, below: number] => [
    (rows[at - distance]?.baseline ?? Infinity) - (rows[at - distance + 1]?.baseline ?? 0),
    (rows[at + distance - 1]?.baseline ?? 0) - (rows[at + distance]?.baseline ?? -Infinity),
  ]
  const [first] = pitches(1)
  const isBetween = first < BETWEEN_LINES_EMS * sizePt
  const pitch = isBetween ? 2 * first : first
  let reach = 0
  while (at - reach > 0 && at + reach + 1 < rows.length) {
    const [above, below] = pitches(reach + 1)
    const wanted = reach === 0 ? first : pitch
    const [upper, lower] = [rows[at - reach - 1]!, rows[at + reach + 1]!]
    const isEven = Math.abs(above - wanted) <= SAME_PITCH_EMS * sizePt && Math.abs(below - wanted) <= SAME_PITCH_EMS * sizePt
    if (!isEven || pitch > MOST_PITCH_EMS * sizePt || !areOfCells(upper.units, lower.units, row.units, isBetween)) break
    reach++
  }
  if (reach === 0 || isBetween) return reach
  // Rows of single lines stand as evenly, but no nearer to each other than to the next one.
  return Math.min(...pitches(reach + 1)) >= ROW_PITCH_RATIO * pitch ? reach : 0
}

/** Whether the lines above and below are those of the same cells. */
function areOfCells(upper: readonly TextUnit[], lower: readonly TextUnit[], own: readonly TextUnit[], isBetween: boolean): boolean {
  const isBelow = (one: TextUnit) => (other: TextUnit) => other.box.x0 < one.box.x1 && other.box.x1 > one.box.x0
  if (upper.length !== lower.length || !upper.every((unit, index) => isBelow(unit)(lower[index]!))) return false
  return isBetween
    ? !upper.some(unit => own.some(isBelow(unit)))
    : upper.length < own.length && upper.every(unit => own.some(isBelow(unit)))
}
