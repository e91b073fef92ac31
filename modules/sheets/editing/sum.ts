// A sum of the numbers above the active cell, or before it. Selected columns get theirs at once.

import type { CellArea } from '../../../main/xlsx/contract'
import type { Cell } from '../book/book'
import { readRows } from '../book/read-cells'
import { isDateFormat } from '../book/styles'
import type { SheetsEditor } from '../editor/sheets-editor'
import type { CellEntry } from '../entry/cell-entry'
import { filteredOut } from '../book/filters-now'
import { localWriting } from '../formula/local-writing'
import { referenceText } from '../formula/references'
import type { Place } from '../model/steps'
import { COLUMN_TOTAL } from './selected-cells'
import { areaOf, isOneCell, isWholeColumns, isWholeRows, lastRange } from '../model/selection'

const CELLS_AT_ONCE = 10_000

export async function insertSum(editor: SheetsEditor, entry: Pick<CellEntry, 'open' | 'commit' | 'snapshot'>): Promise<void> {
  const { selection } = editor.snapshot
  const { active } = selection
  // People want the rows that they see of a filtered list.
  const call = filteredOut(editor.book, editor.sheet) ? 'SUBTOTAL(9,' : 'SUM('
  const open = (cells: CellArea | undefined): void =>
    entry.open(localWriting(`=${call}${cells ? referenceText(cells) : ''})`, editor.format.separators!.decimal))
  const columns = await columnsToSum(editor, lastRange(selection))
  const last = columns.at(-1)
  const before =
    last ??
    (await numbersUpTo(editor, active, 'row', { mayLackLast: isBesideTotal(editor, active) })) ??
    (await numbersUpTo(editor, active, 'column')) ??
    (await numbersUpTo(editor, active, 'row', { isApart: true }))
  // Who went on meanwhile is somewhere else by now.
  if (editor.snapshot.selection !== selection || entry.snapshot.isOpen) return
  if (!last) return open(before)
  const places = columns.map(({ endRow, startColumn }): Place => ({ row: endRow + 1, column: startColumn }))
  editor.select({ active: places.at(-1)!, ranges: places.map(place => areaOf(place, place)) })
  open({ ...last, startRow: Math.min(...columns.map(({ startRow }) => startRow)) })
  entry.commit(undefined, { isForAll: true })
}

/** Then the next column wants its own. */
function isBesideTotal({ book, sheet }: SheetsEditor, { row, column }: Place): boolean {
  const { formula } = column > 0 ? book.cell(sheet, { row, column: column - 1 }) : {}
  return formula !== undefined && COLUMN_TOTAL.test(book.formula(sheet, formula))
}

/** Those above the last row of the selected area where that is empty, else its own above an empty row. A single cell has none. */
async function columnsToSum(editor: SheetsEditor, area: CellArea): Promise<CellArea[]> {
  if (isOneCell(area) || isWholeColumns(area) || isWholeRows(area)) return []
  const { startRow, endRow, startColumn, endColumn } = area
  const cellsOf = (row: number): Promise<Cell[]> => filledCells(editor, { ...area, startRow: row, endRow: row })
  const sumRow = (await cellsOf(endRow)).length === 0 ? endRow : (await cellsOf(endRow + 1)).length === 0 ? endRow + 1 : undefined
  if (sumRow === undefined) return []
  const first = await cellsOf(startRow)
  // Months are names, too: added up, they would be some forty thousand each.
  const areNames = first.every(({ value, style }) => typeof value === 'string' || isDateFormat(style.numberFormat))
  const hasNames = first.length > 0 && (areNames || (await holdsYears(editor, startRow)))
  const firstRow = hasNames ? startRow + 1 : startRow
  if (firstRow < sumRow) return columnsOfNumbers(editor, { ...area, startRow: firstRow, endRow: sumRow - 1 })
  const columns = Array.from({ length: endColumn - startColumn + 1 }, (_, at) => startColumn + at)
  const numbers = await Promise.all(columns.map(column => numbersUpTo(editor, { row: sumRow, column }, 'row', { mayLackLast: true })))
  return numbers.flatMap(one => one ?? [])
}

/** Of one row. */
async function filledCells(editor: SheetsEditor, row: CellArea): Promise<Cell[]> {
  for await (const { cells } of readRows(editor, editor.sheet, row)) return cells.flatMap(({ cell }) => (cell.value === null ? [] : cell))
  return []
}

/** One after the other, above amounts. A single one may be an amount. */
async function holdsYears(editor: SheetsEditor, row: number): Promise<boolean> {
  const { endColumn } = editor.book.usedArea(editor.sheet)
  const cells = await filledCells(editor, { startRow: row, endRow: row, startColumn: 0, endColumn })
  const numbers = cells.flatMap(({ value }) => (typeof value === 'number' ? value : []))
  const [first = 0, second = 0] = numbers
  const step = second - first
  return Math.abs(step) === 1 && numbers.every((year, at) => year >= 1900 && year < 2100 && year === first + at * step)
}

/** Also those with gaps. Beside amounts, nobody wants a sum of dates. */
async function columnsOfNumbers(editor: SheetsEditor, area: CellArea): Promise<CellArea[]> {
  const { sheet } = editor
  const [amounts, dates] = [new Set<number>(), new Set<number>()]
  for await (const { cells } of readRows(editor, sheet, area)) {
    for (const { column, cell } of cells)
      if (typeof cell.value === 'number') (isDateFormat(cell.style.numberFormat) ? dates : amounts).add(column)
  }
  const columns = [...(amounts.size > 0 ? amounts : dates)].toSorted((a, b) => a - b)
  return columns.map(column => ({ ...area, startColumn: column, endColumn: column }))
}

/** A gap lacks its own value, but others stand beside it. */
type Kind = 'amount' | 'date' | 'text' | 'gap'

/**
 * The run of numbers that ends before a cell. Dates are none beside amounts. A column goes on after a gap, and ends at an empty row.
 * `isApart`: the cell may stand some empty rows below them, which the sum takes in. `mayLackLast`: the gap may be right above the cell.
 */
async function numbersUpTo(
  editor: SheetsEditor,
  place: Place,
  along: 'row' | 'column',
  { isApart = false, mayLackLast = false } = {},
): Promise<CellArea | undefined> {
  const { book, sheet } = editor
  const end = place[along]
  const isColumn = along === 'row'
  const lastColumn = isColumn ? Math.max(book.usedArea(sheet).endColumn, place.column) : place.column
  let start = end
  let run: Kind | undefined
  for (let [at, from] = [end - 1, end]; from > 0 && at === from - 1;) {
    from = Math.max(0, from - CELLS_AT_ONCE)
    const area = isColumn
      ? { startRow: from, endRow: at, startColumn: 0, endColumn: lastColumn }
      : areaOf({ ...place, column: from }, { ...place, column: at })
    const kinds = new Map<number, Kind>()
    for await (const { row, cells } of readRows(editor, sheet, area)) {
      for (const { column, cell } of cells) {
        const isOwn = !isColumn || column === place.column
        const index = isColumn ? row : column
        if (cell.value !== null && (isOwn || !kinds.has(index))) kinds.set(index, isOwn ? kindOf(cell) : 'gap')
      }
    }
    for (; at >= from; at--) {
      const kind = kinds.get(at)
      const isPassed = kind === 'gap' ? run !== undefined || isApart || mayLackLast : kind === undefined && isApart && !run
      if (isPassed) continue
      if (kind === undefined || kind === 'text' || kind === 'gap' || kind !== (run ??= kind)) break
      start = at
    }
  }
  if (isColumn && run === 'amount' && start < end - 1 && (await holdsYears(editor, start))) start++
  return start === end ? undefined : areaOf({ ...place, [along]: start }, { ...place, [along]: end - 1 })
}

function kindOf({ value, style }: Cell): Kind {
  return typeof value !== 'number' ? 'text' : isDateFormat(style.numberFormat) ? 'date' : 'amount'
}
