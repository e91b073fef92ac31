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
  /** The chunks of each column. A long list asks for each of its rows, so what has arrived is answered without a promise. */
  const columns = new Map<number, (Set<number> | Promise<Set<number>> | undefined)[]>()
  const read = (source: string, columnId: number, chunk: number): Set<number> | Promise<Set<number>> => {
    const chunks = columns.get(columnId) ?? []
    columns.set(columnId, chunks)
    const known = chunks[chunk]
    if (known) return known
    const filled = readColumn(book, source, columnId, chunk * CHUNK_ROWS).then(rows => (chunks[chunk] = rows))
    // Who has to wait for it learns of the failure.
    filled.catch(() => undefined)
    return (chunks[chunk] = filled)
  }
  let last = { chunk: -1, columnId: -1 }
  return ({ row, column }) => {
    const [rowId, columnId] = [sheet.rows.idAt(row), sheet.columns.idAt(column)]
    const entered = sheet.cells.get(rowId, columnId)?.content
    if (entered) return isFilled(entered)
    if (sheet.source === undefined || rowId >= sheet.rows.length || columnId >= sheet.columns.length) return false
    const stored = book.file.cells.peek(sheet.source, rowId, columnId)
    if (stored !== undefined) return stored !== null && isFilled(stored)
    const chunk = Math.floor(rowId / CHUNK_ROWS)
    const filled = read(sheet.source, columnId, chunk)
    const step = last.columnId === columnId ? chunk - last.chunk : 0
    if (Math.abs(step) === 1) {
      for (let ahead = chunk + step; Math.abs(ahead - chunk) <= READ_AHEAD; ahead += step) {
        if (ahead >= 0 && ahead * CHUNK_ROWS <= endRow) void read(sheet.source, columnId, ahead)
      }
    }
    if (last.chunk !== chunk || last.columnId !== columnId) last = { chunk, columnId }
    return filled instanceof Set ? filled.has(rowId) : filled.then(rows => rows.has(rowId))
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
