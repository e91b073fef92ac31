// Cells that a formula leads to, however it does so.

import type { Book } from '../book/book'
import type { Calculation } from '../book/calculation'
import { readRanges, type SheetCells } from './cell-ranges'
import { nameNow } from './defined-names'

/** What names the cells' workbook, where formulas of files say that a name is not one of a sheet. */
const THIS_WORKBOOK = /^\[0\]!/

/**
 * Written out, by a name, by the column of a table, or as OFFSET, INDIRECT and IF find them. Undefined for what leads to no cells of this
 * workbook. `row`: of the cell for which it is asked.
 */
export async function findCells(
  { book, calculation }: { book: Book; calculation: Pick<Calculation, 'ask'> },
  homeId: string,
  text: string,
  row?: number,
): Promise<SheetCells[] | undefined> {
  const formula = text.trim().replace(/^=/, '').replace(THIS_WORKBOOK, '')
  const written = readRanges(book, homeId, nameNow(book, formula, homeId)?.formula ?? formula)
  if (written || formula === '') return written
  const parts = [
    `CELL("filename",${formula})`,
    ...['ROW', 'COL'].map(kind => `CELL("${kind}",${formula})`),
    `ROWS(${formula})`,
    `COLUMNS(${formula})`,
  ]
  const answer = await calculation.ask({ sheetId: homeId, ...(row !== undefined && { row }), formula: parts.join('&"]"&') })
  // No name of a sheet has a bracket, but that of a file may.
  const [columns, rows, column, firstRow, name] = String(answer ?? '')
    .split(']')
    .toReversed()
  const sheet = book.workbook.sheets.find(one => one.name === name)
  if (!sheet) return undefined
  const [startRow, startColumn] = [Number(firstRow) - 1, Number(column) - 1]
  const area = { startRow, startColumn, endRow: startRow + Number(rows) - 1, endColumn: startColumn + Number(columns) - 1 }
  return [{ sheetId: sheet.id, area }]
}
