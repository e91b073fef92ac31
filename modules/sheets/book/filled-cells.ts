// Whether cells hold something, for keys and commands that run far beyond what is shown.

import type { CellScalar } from '../../../main/xlsx/contract'
import type { Place } from '../model/steps'
import type { Sheet } from '../model/workbook'
import type { Book } from './book'

const CHUNK_ROWS = 20_000

/** The answer comes at once for what has been read, and reads ahead for what has not. */
export function filledCells(book: Book, sheet: Sheet): (place: Place) => boolean | Promise<boolean> {
  const chunks = new Map<string, Promise<Set<number>>>()
  return ({ row, column }) => {
    const [rowId, columnId] = [sheet.rows.idAt(row), sheet.columns.idAt(column)]
    const entered = sheet.cells.get(rowId, columnId)?.content
    if (entered) return isFilled(entered)
    if (sheet.source === undefined || rowId >= sheet.rows.length || columnId >= sheet.columns.length) return false
    const stored = book.file.cells.peek(sheet.source, rowId, columnId)
    if (stored !== undefined) return stored !== null && isFilled(stored)
    const chunk = Math.floor(rowId / CHUNK_ROWS)
    const key = `${chunk},${columnId}`
    const filled = chunks.get(key) ?? readColumn(book, sheet.source, columnId, chunk * CHUNK_ROWS)
    chunks.set(key, filled)
    return filled.then(rows => rows.has(rowId))
  }
}

async function readColumn({ file }: Book, sheetId: string, column: number, startRow: number): Promise<Set<number>> {
  const rows = new Set<number>()
  const area = { startRow, endRow: startRow + CHUNK_ROWS - 1, startColumn: column, endColumn: column }
  for await (const cells of file.cells.readArea(sheetId, area)) for (const cell of cells) if (isFilled(cell)) rows.add(cell.row)
  return rows
}

function isFilled({ value, formula }: { value: CellScalar; formula?: unknown }): boolean {
  return formula !== undefined || (value !== null && value !== '')
}
