// The columns of a workbook's page. Its cells stand close to each other, and long texts run over the empty cells beside them.

import { mergeIntervals, type Interval } from '../measures'
import type { TextUnit, UnitRow } from '../records'

/** Between a head and the amounts below it, which stand at the other edge of their column. */
const ONE_COLUMN_GAP_EMS = 3

export function cellColumns(rows: readonly UnitRow[], fontSize: number): Interval[] {
  const cells = rows.map(({ units }) => units.filter(unit => !runsOver(unit, rows)))
  const columns = mergeIntervals(cells.flat().map(spanOf), 0)
  const isIn = ({ lo, hi }: Interval, unit: TextUnit) => unit.box.x0 >= lo && unit.box.x0 <= hi
  for (let at = 1; at < columns.length;) {
    const [left, right] = [columns[at - 1]!, columns[at]!]
    const areBoth = cells.some(row => row.some(unit => isIn(left, unit)) && row.some(unit => isIn(right, unit)))
    if (areBoth || right.lo - left.hi > ONE_COLUMN_GAP_EMS * fontSize) at++
    else columns.splice(at - 1, 2, { lo: left.lo, hi: right.hi })
  }
  return columns
}

function runsOver({ box }: TextUnit, rows: readonly UnitRow[]): boolean {
  return rows.some(({ units }) => units.filter(other => other.box.x0 < box.x1 && other.box.x1 > box.x0).length > 1)
}

function spanOf({ box }: TextUnit): Interval {
  return { lo: box.x0, hi: box.x1 }
}
