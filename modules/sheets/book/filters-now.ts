// All filters of a sheet: its own, and one for each table that has buttons in its header cells.

import { LAST_ROW, type FilterColumnState } from '../../../main/xlsx/contract'
import { valueAt } from '../../../main/xlsx/package'
import type { Book } from './book'
import { withFeature } from '../model/edits/features'
import type { FileSheet } from '../model/feature'
import { followerOf, type Place } from '../model/steps'
import { sheetOf, type Sheet, type Workbook } from '../model/workbook'
import { filteredRange, type SheetTable } from '../model/features/tables'
import { FILTER, type FilterConditions, type SheetFilter } from '../model/features/filters'

export interface RowFilter extends SheetFilter {
  /** By name; missing for the sheet's own. */
  table?: string
}

export function filtersOf(book: Book, sheet: Sheet): RowFilter[] {
  const own = book.feature(sheet, 'filter')
  const ofTables = book.feature(sheet, 'tables').filter(({ hasFilter, headerRowCount }) => hasFilter && headerRowCount > 0)
  return [...(own ? [own] : []), ...ofTables.flatMap(filterOfTable)]
}

/** What the columns of a filter show; those of others show everything. */
export function filteredColumns({ conditions, storedColumns = [] }: RowFilter): readonly FilterColumnState[] {
  return conditions?.columns ?? storedColumns
}

/** The one that has a button in this cell. */
export function filterAt(book: Book, sheet: Sheet, { row, column }: Place): RowFilter | undefined {
  return filtersOf(book, sheet).find(({ range }) => row === range.startRow && column >= range.startColumn && column <= range.endColumn)
}

/** What tells which rows are hidden. One that was taken away shows all of its rows, also those that the file hides. */
export function hidingFilters(book: Book, sheet: Sheet): (RowFilter & { conditions: FilterConditions })[] {
  const inFile = book.fileSheet(sheet)
  const own = book.feature(sheet, 'filter')
  const old = own || !inFile?.autoFilter ? null : FILTER.follow(FILTER.inFile(inFile), followerOf(book.workbook.steps, sheet.id))
  const gone = old && { ...old, conditions: { columns: [], hiddenRows: new Set<number>() } }
  const all = [own ?? gone, ...book.feature(sheet, 'tables').flatMap(filterOfTable)]
  return all.flatMap(filter => (filter?.conditions ? { ...filter, conditions: filter.conditions } : []))
}

/** Tells the rows that filters hide: what is done to a selection passes over them. Undefined when there are none. */
export function filteredOut(book: Book, sheet: Sheet): ((row: number) => boolean) | undefined {
  const filters = filtersOf(book, sheet)
  const hidden = filters.flatMap(({ conditions }) => (conditions?.hiddenRows.size ? conditions.hiddenRows : []))
  // The file tells of a filter only which rows are hidden.
  const fixed = filters.flatMap(({ conditions, range }) => (conditions ? [] : range))
  const isHiddenInFile = fixed.length > 0 && hiddenInFile(book, sheet).length > 0 ? rowsHiddenInFile(book, sheet) : undefined
  if (hidden.length === 0 && !isHiddenInFile) return undefined
  return row => {
    const id = sheet.rows.idAt(row)
    if (hidden.some(rows => rows.has(id))) return true
    return isHiddenInFile !== undefined && fixed.some(({ startRow, endRow }) => row > startRow && row <= endRow) && isHiddenInFile(id)
  }
}

/** The rows that take what comes in from a row on: those that a filter hides stay as they are. */
export function shownRowsFrom(start: number, isHidden: ((row: number) => boolean) | undefined): (at: number) => number {
  if (!isHidden) return at => start + at
  const rows: number[] = []
  return at => {
    for (let row = (rows.at(-1) ?? start - 1) + 1; rows.length <= at; row++) if (row > LAST_ROW || !isHidden(row)) rows.push(row)
    return rows[at]!
  }
}

/** Tells them by their ids, unless the user has shown them since. */
export function rowsHiddenInFile(book: Book, sheet: Sheet): (rowId: number) => boolean {
  const spans = hiddenInFile(book, sheet).map(({ startRow, endRow }) => ({ start: startRow, end: endRow, value: true }))
  return rowId => valueAt(sheet.rowLooks, rowId)?.isHidden ?? valueAt(spans, rowId) ?? false
}

/** How many rows a filter hides; the file tells of its own only that they are hidden. */
export function countHidden({ book, sheet }: { book: Book; sheet: Sheet }, { conditions, range }: RowFilter): number {
  if (conditions) return conditions.hiddenRows.size
  return hiddenInFile(book, sheet).reduce((count, { startRow, endRow }) => {
    const first = sheet.rows.placeOf(startRow) ?? -1
    return first > range.startRow && first <= range.endRow ? count + endRow - startRow + 1 : count
  }, 0)
}

const hiddenRows = new WeakMap<FileSheet, FileSheet['rows']>()

/** Kept, because headings ask whenever they are painted. */
function hiddenInFile(book: Book, sheet: Sheet): FileSheet['rows'] {
  const inFile = book.fileSheet(sheet)
  if (!inFile) return []
  const known = hiddenRows.get(inFile) ?? inFile.rows.filter(({ hidden }) => hidden)
  hiddenRows.set(inFile, known)
  return known
}

export function withConditions(workbook: Workbook, book: Book, sheet: Sheet, filter: RowFilter, conditions: FilterConditions): Workbook {
  const { table, range } = filter
  if (table === undefined) return withFeature(workbook, sheet.id, 'filter', { range, conditions })
  const tablesNow = sheetOf(workbook, sheet.id).features.tables ?? book.feature(sheet, 'tables')
  const tables = tablesNow.map((one): SheetTable => (one.name === table ? { ...one, conditions } : one))
  return withFeature(workbook, sheet.id, 'tables', tables)
}

function filterOfTable(table: SheetTable): RowFilter[] {
  const { name, conditions, filterColumns } = table
  const range = filteredRange(table)
  return name === undefined
    ? []
    : [{ table: name, range, ...(conditions && { conditions }), ...(filterColumns && { storedColumns: filterColumns }) }]
}
