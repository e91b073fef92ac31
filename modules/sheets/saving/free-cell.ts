// Where words can be written that are typed before their writer sees the sheet.

import { LAST_ROW } from '../../../main/xlsx/contract'
import { readEntered } from '../book/read-cells'
import type { SheetsEditor } from '../editor/sheets-editor'
import { cellArea, cellSelection } from '../model/selection'

/** The first empty cell of the first column, where a list goes on: what the others hold is not written over. */
export async function selectFreeCell(editor: SheetsEditor): Promise<void> {
  const { book, file, sheet } = editor
  if (sheet.source !== undefined) await file.load(sheet.source)
  const merged = book.feature(sheet, 'merges')
  let free = 0
  for await (const { row, cells } of readEntered(book, sheet, { startRow: 0, endRow: LAST_ROW, startColumn: 0, endColumn: 0 })) {
    if (row > free) break
    const isFilled = cells.some(({ cell }) => cell.formula !== undefined || cell.value !== null)
    if (row === free && isFilled) free = cellArea({ row, column: 0 }, merged).endRow + 1
  }
  editor.select(cellSelection({ row: Math.min(free, LAST_ROW), column: 0 }))
}
