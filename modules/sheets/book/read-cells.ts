// Cells of any area in order, whether they are shown or not: for commands that need all of them.

import type { CellArea, CellScalar } from '../../../main/xlsx/contract'
import type { FormulaText } from '../model/steps'
import type { Sheet } from '../model/workbook'
import type { Book, Cell } from './book'
import type { Calculation } from './calculation'
import type { CellRecord } from './cell-blocks'

export interface CellsOfRow<Read = Cell> {
  row: number
  /** Those that hold something or have a format of their own. */
  cells: { column: number; cell: Read }[]
}

/** What somebody has entered: nobody has asked for the results of formulas. */
export type EnteredCell = Omit<Cell, 'value' | 'formula'> &
  ({ formula: FormulaText; value?: undefined } | { formula?: undefined; value: CellScalar })

/** Small enough that the helper, the host and the page each have one in hand. */
const CELLS_AT_ONCE = 30_000
const READ_AHEAD = 3

/**
 * The rows of an area, or of the whole sheet. Those without cells are left out. Formulas are calculated first, so that what nobody has
 * looked at counts as well.
 */
export function readRows(
  { book, calculation }: { book: Book; calculation: Calculation },
  sheet: Sheet,
  area: CellArea = book.usedArea(sheet),
): AsyncGenerator<CellsOfRow> {
  return cellsIn(book, sheet, area, piece => calculation.settle([{ sheetId: sheet.id, area: piece }]))
}

/** For whoever changes cells, and needs none of their results. */
export function readEntered(book: Book, sheet: Sheet, area: CellArea): AsyncGenerator<CellsOfRow<EnteredCell>> {
  return cellsIn(book, sheet, area) as AsyncGenerator<CellsOfRow<EnteredCell>>
}

/** With results as they were last calculated: for copies of unsaved work, which wait for nothing. */
export function readLast(book: Book, sheet: Sheet, area: CellArea = book.usedArea(sheet)): AsyncGenerator<CellsOfRow> {
  return cellsIn(book, sheet, area)
}

async function* cellsIn(
  book: Book,
  sheet: Sheet,
  area: CellArea,
  settle?: (piece: CellArea) => Promise<unknown>,
): AsyncGenerator<CellsOfRow> {
  const used = book.usedArea(sheet)
  const [endRow, endColumn] = [Math.min(area.endRow, used.endRow), Math.min(area.endColumn, used.endColumn)]
  if (endRow < area.startRow || endColumn < area.startColumn) return
  const changed = changedCells(book, sheet)
  const rowsAtOnce = Math.max(1, Math.floor(CELLS_AT_ONCE / (endColumn - area.startColumn + 1)))
  const pieces = Array.from({ length: Math.ceil((endRow - area.startRow + 1) / rowsAtOnce) }, (_, at): CellArea => {
    const startRow = area.startRow + at * rowsAtOnce
    return { startRow, endRow: Math.min(endRow, startRow + rowsAtOnce - 1), startColumn: area.startColumn, endColumn }
  })
  for await (const [piece, stored] of readAhead(pieces, one => storedCells(book, sheet, one))) {
    await settle?.(piece)
    for (let row = piece.startRow; row <= piece.endRow; row++) {
      const rowId = sheet.rows.idAt(row)
      const cells: CellsOfRow['cells'] = []
      const add = (columnId: number, inFile: CellRecord | null): void => {
        const column = sheet.columns.placeOf(columnId)
        if (column === undefined || column < area.startColumn || column > endColumn) return
        cells.push({ column, cell: book.cellFrom(sheet, rowId, columnId, inFile) })
      }
      const added = changed.get(rowId)
      for (const record of stored.get(rowId) ?? []) {
        add(record.column, record)
        added?.delete(record.column)
      }
      for (const columnId of added ?? []) add(columnId, null)
      if (added || !sheet.columns.isAsInFile) cells.sort((a, b) => a.column - b.column)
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

/** Those that the user has changed, and those that show a result of a formula elsewhere. */
function changedCells({ results }: Book, sheet: Sheet): Map<number, Set<number>> {
  const rows = new Map<number, Set<number>>()
  for (const places of [sheet.cells, results.spilledIn(sheet)]) {
    for (const { row, column } of places) {
      const columns = rows.get(row) ?? new Set<number>()
      rows.set(row, columns.add(column))
    }
  }
  return rows
}

/** By the ids of rows. */
async function storedCells(book: Book, sheet: Sheet, area: CellArea): Promise<Map<number, readonly CellRecord[]>> {
  const rows = new Map<number, readonly CellRecord[]>()
  const { source } = sheet
  if (source === undefined) return rows
  for (const { id: startRow, count: rowCount } of sheet.rows.spans(area.startRow, area.endRow)) {
    for (const { id: startColumn, count: columnCount } of sheet.columns.spans(area.startColumn, area.endColumn)) {
      if (startRow >= sheet.rows.length || startColumn >= sheet.columns.length) continue
      const inFile = { startRow, endRow: startRow + rowCount - 1, startColumn, endColumn: startColumn + columnCount - 1 }
      for await (const read of book.file.cells.readArea(source, inFile)) {
        for (const { row, cells } of read) {
          const others = rows.get(row)
          rows.set(row, others ? [...others, ...cells] : cells)
        }
      }
    }
  }
  return rows
}
