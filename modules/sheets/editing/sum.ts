// A sum of the numbers above the active cell, or before it. Selected columns get theirs at once.

import type { CellArea } from '../../../main/xlsx/contract'
import type { SheetsEditor } from '../editor/sheets-editor'
import type { CellEntry } from '../entry/cell-entry'
import { localWriting } from '../formula/local-writing'
import { referenceText } from '../formula/references'
import type { Place } from '../model/steps'
import { areaOf, isOneCell, isWholeColumns, isWholeRows, lastRange } from '../selection/selection'

export function insertSum(editor: SheetsEditor, entry: CellEntry): void {
  const { active } = editor.snapshot.selection
  const open = (cells: CellArea | undefined): void =>
    entry.open(localWriting(`=SUM(${cells ? referenceText(cells) : ''})`, editor.format.separators!.decimal))
  const columns = columnsToSum(editor, lastRange(editor.snapshot.selection))
  const last = columns.at(-1)
  if (!last) return open(numbersUpTo(editor, active, 'row') ?? numbersUpTo(editor, active, 'column'))
  const places = columns.map(({ endRow, startColumn }): Place => ({ row: endRow + 1, column: startColumn }))
  editor.select({ active: places.at(-1)!, ranges: places.map(place => areaOf(place, place)) })
  open({ ...last, startRow: Math.min(...columns.map(({ startRow }) => startRow)) })
  entry.commit(undefined, { isForAll: true })
}

/** Those above the last row of the selected area where that is empty, else its own above an empty row. A single cell has none. */
function columnsToSum(editor: SheetsEditor, area: CellArea): CellArea[] {
  if (isOneCell(area) || isWholeColumns(area) || isWholeRows(area)) return []
  const { startRow, endRow, startColumn, endColumn } = area
  const columns = Array.from({ length: endColumn - startColumn + 1 }, (_, at) => startColumn + at)
  const sumRow = [endRow, endRow + 1].find(row => columns.every(column => valueAt(editor, { row, column }) === null))
  if (sumRow === undefined) return []
  return columns.flatMap(column => {
    const numbers = numbersUpTo(editor, { row: sumRow, column }, 'row')
    return numbers ? [startRow < sumRow ? { ...numbers, startRow } : numbers] : []
  })
}

/** The unbroken run of numbers that ends before a cell. */
function numbersUpTo(editor: SheetsEditor, place: Place, along: 'row' | 'column'): CellArea | undefined {
  const before = (at: Place): Place => ({ ...at, [along]: at[along] - 1 })
  const isNumber = (at: Place): boolean => at[along] >= 0 && typeof valueAt(editor, at) === 'number'
  let first = place
  while (isNumber(before(first))) first = before(first)
  return first === place ? undefined : areaOf(first, before(place))
}

function valueAt({ book, sheet }: SheetsEditor, place: Place) {
  return book.cell(sheet, place).value
}
