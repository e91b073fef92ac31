// A model hears nothing of fills and borders, so a column that it adds beside a list gets those of the list.

import { readEntered } from '../book/read-cells'
import { filledCells } from '../book/filled-cells'
import { styleEditOf } from '../book/styles'
import { looksLikeHeader } from '../editing/list-rows'
import { listAround } from '../editing/selected-cells'
import type { SheetsEditor } from '../editor/sheets-editor'
import type { SheetCells } from '../formula/cell-ranges'
import type { CellEdit } from '../model/edits/cells'
import { contains } from '../model/selection'
import { dataBlock } from '../selection/moves'

/** `next` is about to be written. Nothing unless it begins with headings right beside those of a list, in empty columns. */
export async function looksOfNewColumns(editor: SheetsEditor, { sheetId, area: next }: SheetCells): Promise<CellEdit[]> {
  const { book } = editor
  const sheet = book.sheet(sheetId)
  const last = { row: next.startRow, column: next.startColumn - 1 }
  const isOfTable = book.feature(sheet, 'tables').some(({ range }) => contains(range, last))
  const isFilled = filledCells(book, sheet)
  if (last.column < 0 || isOfTable || !(await isFilled(last))) return []
  const block = await dataBlock(last, book.usedArea(sheet), isFilled)
  const list = await listAround(book, sheet, block)
  if (list.startRow !== next.startRow || list.endColumn !== last.column || !(await looksLikeHeader(editor, list, sheet))) return []
  const looks: CellEdit[] = []
  for await (const { row, cells } of readEntered(book, sheet, { ...list, endRow: block.endRow, startColumn: last.column })) {
    const look = cells[0] && styleEditOf(cells[0].cell.style)
    if (!look) continue
    // A column of days is no column of amounts.
    const { numberFormat: _format, horizontalAlignment: _side, ...others } = look
    const style = row === list.startRow ? look : others
    if (Object.keys(style).length === 0) continue
    for (let column = next.startColumn; column <= next.endColumn; column++) looks.push({ row, column, style })
  }
  return looks
}
