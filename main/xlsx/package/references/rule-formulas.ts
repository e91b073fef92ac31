// Formulas that are written once for a range: those of rules, and those that a table gives to the cells of a column. They are told
// for the first cell, and count on from there for every other one.

import type { CellArea } from '../../contract'
import { parseA1Area } from './a1'
import { areaAround } from './areas'
import { moveRefRanges, shiftFormulaText, translateSharedFormula, type ShiftContext } from './formula-references'
import { StructuralShiftError, movePosition, type Shift } from './shifts'

/**
 * `cells` are ranges joined by spaces, before the change and on the sheet that is the context's home. When their first cell is
 * removed or changes places with another, the formula of a cell that stays tells what holds for the new first one.
 */
export function shiftRuleFormula(formula: string, cells: string, { marksGone, ...context }: ShiftContext): string {
  const shifts = context.home === undefined ? undefined : context.sheets.get(context.home)
  const before = areaOf(cells)
  const after = shifts && areaOf(moveRefRanges(cells, shifts) ?? '')
  if (!shifts || !before || !after) return shiftFormulaText(formula, { ...context, marksGone })
  const toldBy = (row: Place, column: Place, how: ShiftContext): string => {
    const there = translateSharedFormula(formula, row.old - before.startRow, column.old - before.startColumn) ?? formula
    const moved = shiftFormulaText(there, how)
    return translateSharedFormula(moved, after.startRow - row.now, after.startColumn - column.now) ?? moved
  }
  try {
    return toldBy(placeThatStays(before.startRow, 1, shifts.row), placeThatStays(before.startColumn, 1, shifts.column), context)
  } catch (error) {
    // A rule that compares each row with the one above loses that one only beside the removed rows.
    if (!(error instanceof StructuralShiftError)) throw error
    const last = [placeThatStays(before.endRow, -1, shifts.row), placeThatStays(before.endColumn, -1, shifts.column)] as const
    return toldBy(...last, { ...context, marksGone })
  }
}

interface Place {
  old: number
  now: number
}

/** The next row or column that is not removed. There is one: the range has cells left. */
function placeThatStays(from: number, step: 1 | -1, shifts: readonly Shift[]): Place {
  for (let old = from; ; old += step) {
    const now = movePosition(old, shifts)
    if (now !== null) return { old, now }
  }
}

function areaOf(ranges: string): CellArea | undefined {
  const areas = ranges.split(' ').flatMap(range => parseA1Area(range) ?? [])
  return areas.length > 0 ? areaAround(areas) : undefined
}
