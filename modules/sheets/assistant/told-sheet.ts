// What a model hears of a sheet and of its cells.

import { LAST_ROW, type CellArea } from '../../../main/xlsx/contract'
import { toA1Address } from '../../../main/xlsx/package'
import type { Book } from '../book/book'
import { hidingFilters, rowsHiddenInFile } from '../book/filters-now'
import { readRows } from '../book/read-cells'
import type { SheetCells } from '../formula/cell-ranges'
import { referenceText } from '../formula/references'
import type { Sheet } from '../model/workbook'
import { csvText } from '../saving/csv-text'
import { contains } from '../model/selection'
import type { Desk } from '../desk/desk'
import { withNames } from './named-cells'
import { toldCell } from './told-cell'
import type { SheetsEditor } from '../editor/sheets-editor'

export const MOST_CELLS = 5_000
/** Cells whose content is told unasked. */
export const MOST_TOLD = 200
/** Reports may have one in each row. */
const MOST_MERGED = 200
const MOST_HIDDEN = 200

/** The whole sheet, at the start of a question. */
export async function toldSheet(editor: SheetsEditor): Promise<string> {
  const { book, sheet, format } = editor
  // Whoever reads the first rows of a list has to know how far it goes.
  const names = book.workbook.sheets.map(
    one => `${JSON.stringify(one.name)} (${one.isHidden ? 'hidden, ' : ''}${referenceText(book.usedArea(one))})`,
  )
  const rows = withNames(readRows(editor, sheet), book.usedArea(sheet).endColumn + 1)
  const text = await csvText(rows, { ...format, separators: undefined }, toldCell)
  const notes = Object.entries(toldNotes(book, sheet)).map(([cell, note]) => `${cell}: ${note}\n`)
  // The fields of forms: the cell beside a label is often covered by its words.
  const merges = book.feature(sheet, 'merges').toSorted((a, b) => a.startRow - b.startRow || a.startColumn - b.startColumn)
  const merged = merges.slice(0, MOST_MERGED).map(area => referenceText(area))
  const hidden = hiddenRows(book, sheet)
  return [
    `Sheets: ${names.join(', ')}. This is ${JSON.stringify(sheet.name)}, with its letters and numbers around the cells:\n${text}`,
    ...(hidden.length > 0 ? [`Hidden rows, which the user does not see: ${hidden.join(', ')}\n`] : []),
    ...(merged.length > 0 ? [`Merged cells, where forms have their fields: ${merged.join(', ')}\n`] : []),
    ...(notes.length > 0 ? [`Notes on its cells:\n${notes.join('')}`] : []),
  ].join('\n')
}

export async function readCells({ editor }: Desk, { sheetId, area }: SheetCells): Promise<string> {
  const { book, file, format } = editor
  const sheet = book.sheet(sheetId)
  if (sheet.source !== undefined) await file.load(sheet.source)
  const notes = toldNotes(book, sheet, area)
  const hidden = hiddenRows(book, sheet, area)
  const found: Record<string, unknown> = {
    ...(Object.keys(notes).length > 0 && { notes }),
    ...(hidden.length > 0 && { 'hidden rows': hidden.join(', ') }),
  }
  let count = 0
  for await (const { row, cells } of readRows(editor, sheet, area)) {
    for (const { column, cell } of cells) {
      if (cell.value === null && !cell.formula) continue
      if (++count > MOST_CELLS) return JSON.stringify({ ...found, isCutOff: true })
      const text = toldCell(cell, format)
      found[toA1Address(row, column)] = cell.formula ? { formula: `=${book.formula(sheet, cell.formula)}`, result: text } : text
    }
  }
  return JSON.stringify(found)
}

/** By a filter, or by the user: he means no row that he does not see. As "4" and "6:9". */
export function hiddenRows(book: Book, sheet: Sheet, area?: CellArea, isHidden = hiddenIn(book, sheet)): string[] {
  const spans: { from: number; to: number }[] = []
  const end = Math.min(area?.endRow ?? LAST_ROW, book.usedArea(sheet).endRow)
  for (let row = area?.startRow ?? 0; row <= end && spans.length <= MOST_HIDDEN; row++) {
    if (!isHidden(row)) continue
    const last = spans.at(-1)
    if (last?.to === row - 1) last.to = row
    else spans.push({ from: row, to: row })
  }
  const told = spans.map(({ from, to }) => (from === to ? `${from + 1}` : `${from + 1}:${to + 1}`))
  return told.length > MOST_HIDDEN ? [...told.slice(0, MOST_HIDDEN), '…'] : told
}

function hiddenIn(book: Book, sheet: Sheet): (row: number) => boolean {
  const [filters, isHiddenByHand] = [hidingFilters(book, sheet), rowsHiddenInFile(book, sheet)]
  return row => {
    const id = sheet.rows.idAt(row)
    // Filters alone say which of their rows are hidden.
    const isFiltered = filters.some(({ range }) => row > range.startRow && row <= range.endRow)
    return isFiltered ? filters.some(({ conditions }) => conditions.hiddenRows.has(id)) : isHiddenByHand(id)
  }
}

/** By cells. Many programs begin a note with the name of its author. */
function toldNotes(book: Book, sheet: Sheet, area?: CellArea): Record<string, string> {
  const notes = book.feature(sheet, 'notes').filter(place => !area || contains(area, place))
  return Object.fromEntries(
    notes.map(({ row, column, author, text, conversation }) => [
      toA1Address(row, column),
      conversation ?? (text.startsWith(author) ? text : `${author}: ${text}`),
    ]),
  )
}
