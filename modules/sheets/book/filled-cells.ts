// Whether cells hold something, for keys and commands that run far beyond what is shown.

import type { CellScalar } from '../../../main/xlsx/contract'
import type { Place } from '../model/steps'
import type { Sheet } from '../model/workbook'
import type { Book } from './book'

const CHUNK_ROWS = 20_000
const READ_AHEAD = 2

/** The answer comes at once for what has been read, and reads ahead for what has not. */
export function filledCells(book: Book, sheet: Sheet): (place: Place) => boolean | Promise<boolean> {
  const { endRow } = book.usedArea(sheet)
  const chunks = new Map<string, Promise<Set<number>>>()
  const chunkAt = (source: string, columnId: number, chunk: number): Promise<Set<number>> => {
    const key = `${chunk},${columnId}`
    const known = chunks.get(key)
    if (known) return known
    const filled = readColumn(book, source, columnId, chunk * CHUNK_ROWS)
    // Who has to wait for it learns of the failure.
    filled.catch(() => undefined)
    chunks.set(key, filled)
    return filled
  }
  return ({ row, column }) => {
    const [rowId, columnId] = [sheet.rows.idAt(row), sheet.columns.idAt(column)]
    const entered = sheet.cells.get(rowId, columnId)?.content
    if (entered) return isFilled(entered)
    if (sheet.source === undefined || rowId >= sheet.rows.length || columnId >= sheet.columns.length) return false
    const stored = book.file.cells.peek(sheet.source, rowId, columnId)
    if (stored !== undefined) return stored !== null && isFilled(stored)
    const chunk = Math.floor(rowId / CHUNK_ROWS)
    const filled = chunkAt(sheet.source, columnId, chunk)
    const step = [1, -1].find(one => chunks.has(`${chunk - one},${columnId}`)) ?? 0
    for (let ahead = chunk + step; step !== 0 && Math.abs(ahead - chunk) <= READ_AHEAD; ahead += step) {
      if (ahead >= 0 && ahead * CHUNK_ROWS <= endRow) void chunkAt(sheet.source, columnId, ahead)
    }
    return filled.then(rows => rows.has(rowId))
  }
}

async function readColumn({ file }: Book, sheetId: string, column: number, startRow: number): Promise<Set<number>> {
  const rows = new Set<number>()
  const area = { startRow, endRow: startRow + CHUNK_ROWS - 1, startColumn: column, endColumn: column }
  for await (const read of file.cells.readArea(sheetId, area)) {
    for (const { row, cells } of read) if (cells.some(isFilled)) rows.add(row)
  }
  return rows
}

function isFilled({ value, formula }: { value: CellScalar; formula?: unknown }): boolean {
  return formula !== undefined || (value !== null && value !== '')
}
