// A sum of the numbers above the active cell, or before it.

import type { SheetsEditor } from '../editor/sheets-editor'
import type { CellEntry } from '../entry/cell-entry'
import { referenceText } from '../formula/references'
import type { Place } from '../model/steps'
import { areaOf } from '../selection/selection'

export function insertSum({ book, sheet, snapshot }: SheetsEditor, entry: CellEntry): void {
  const { row, column } = snapshot.selection.active
  const isNumber = (place: Place): boolean => typeof book.cell(sheet, place).value === 'number'
  const runFrom = (place: Place, step: Place): Place | undefined => {
    let last: Place | undefined
    for (let at = place; at.row >= 0 && at.column >= 0 && isNumber(at); at = { row: at.row + step.row, column: at.column + step.column })
      last = at
    return last
  }
  const above = { row: row - 1, column }
  const before = { row, column: column - 1 }
  const [end, start] =
    isNumber(above) || row === 0 ? [above, runFrom(above, { row: -1, column: 0 })] : [before, runFrom(before, { row: 0, column: -1 })]
  const cells = start ? referenceText(areaOf(start, end)) : ''
  entry.open(`=SUM(${cells})`)
}
