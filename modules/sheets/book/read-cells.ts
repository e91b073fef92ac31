// Cells of any area in order, whether they are shown or not: for commands that need all of them.

import { type CellArea, type WorkbookCellRecord } from '../../../main/xlsx/contract'
import type { Sheet } from '../model/workbook'
import type { Book, Cell } from './book'

export interface CellsOfRow {
  row: number
  /** Those that hold something or have a format of their own. */
  cells: { column: number; cell: Cell }[]
}

/** Small enough that the helper, the host and the page each have one in hand. */
const CELLS_AT_ONCE = 30_000
const READ_AHEAD = 3

/** Rows without cells are left out. Results of formulas are as last calculated. */
export async function* readRows(book: Book, sheet: Sheet, area: CellArea): AsyncGenerator<CellsOfRow> {
  const used = book.usedArea(sheet)
  const [endRow, endColumn] = [Math.min(area.endRow, used.endRow), Math.min(area.endColumn, used.endColumn)]
  if (endRow < area.startRow || endColumn < area.startColumn) return
  const changed = changedCells(sheet)
  const rowsAtOnce = Math.max(1, Math.floor(CELLS_AT_ONCE / (endColumn - area.startColumn + 1)))
  const pieces = Array.from({ length: Math.ceil((endRow - area.startRow + 1) / rowsAtOnce) }, (_, at): CellArea => {
    const startRow = area.startRow + at * rowsAtOnce
    return { startRow, endRow: Math.min(endRow, startRow + rowsAtOnce - 1), startColumn: area.startColumn, endColumn }
  })
  for await (const [piece, stored] of readAhead(pieces, one => storedCells(book, sheet, one))) {
    for (let row = piece.startRow; row <= piece.endRow; row++) {
      const rowId = sheet.rows.idAt(row)
      const inFile = stored.get(rowId)
      const own = changed.get(rowId)
      const columns = own ? new Set([...(inFile?.keys() ?? []), ...own]) : (inFile?.keys() ?? [])
      const cells = [...columns]
        .flatMap(columnId => {
          const column = sheet.columns.placeOf(columnId)
          if (column === undefined || column < area.startColumn || column > endColumn) return []
          return { column, cell: book.cellFrom(sheet, rowId, columnId, inFile?.get(columnId) ?? null) }
        })
        .toSorted((a, b) => a.column - b.column)
      if (cells.length > 0) yield { row, cells }
    }
  }
}

/** In order, while the next ones are on their way. */
async function* readAhead<Piece, Answer>(
  pieces: readonly Piece[],
  read: (piece: Piece) => Promise<Answer>,
): AsyncGenerator<[Piece, Answer]> {
  const coming: Promise<Answer>[] = []
  for (const [at, piece] of pieces.entries()) {
    for (const next of pieces.slice(at + coming.length, at + READ_AHEAD)) {
      const answer = read(next)
      // Who waits for an earlier one learns of the failure there.
      answer.catch(() => undefined)
      coming.push(answer)
    }
    yield [piece, await coming.shift()!]
  }
}

function changedCells(sheet: Sheet): Map<number, Set<number>> {
  const rows = new Map<number, Set<number>>()
  for (const { row, column } of sheet.cells) {
    const columns = rows.get(row) ?? new Set<number>()
    rows.set(row, columns.add(column))
  }
  return rows
}

/** By the ids of rows and columns. */
async function storedCells(book: Book, sheet: Sheet, area: CellArea): Promise<Map<number, Map<number, WorkbookCellRecord>>> {
  const rows = new Map<number, Map<number, WorkbookCellRecord>>()
  const { source } = sheet
  if (source === undefined) return rows
  for (const { id: startRow, count: rowCount } of sheet.rows.spans(area.startRow, area.endRow)) {
    for (const { id: startColumn, count: columnCount } of sheet.columns.spans(area.startColumn, area.endColumn)) {
      if (startRow >= sheet.rows.length || startColumn >= sheet.columns.length) continue
      const inFile = { startRow, endRow: startRow + rowCount - 1, startColumn, endColumn: startColumn + columnCount - 1 }
      for await (const cells of book.file.cells.readArea(source, inFile)) {
        for (const cell of cells) {
          const row = rows.get(cell.row) ?? new Map<number, WorkbookCellRecord>()
          rows.set(cell.row, row.set(cell.column, cell))
        }
      }
    }
  }
  return rows
}
