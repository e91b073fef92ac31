// Which rows a filter shows, and the values that its lists offer.

import {
  LONGEST_FILTER_VALUE,
  MOST_FILTER_VALUES,
  type CellArea,
  type CellScalar,
  type FilterColumnState,
} from '../../../../main/xlsx/contract'
import { formatValue } from '../../../../main/xlsx/number-format'
import { matchesPattern, overlaps, readPattern } from '../../../../main/xlsx/package'
import type { Cell } from '../../book/book'
import { readEntered, readRows } from '../../book/read-cells'
import { leaveFilteredRow, selectedList } from '../../editing/selected-cells'
import type { SheetsEditor } from '../../editor/sheets-editor'
import { withFeature } from '../../model/edits/features'
import type { SheetTable } from '../../model/features/tables'
import { filteredColumns, filtersOf, rowsHiddenInFile, withConditions, type RowFilter } from '../../book/filters-now'
import type { FilterConditions } from '../../model/features/filters'
import { contains } from '../../model/selection'
import type { Workbook } from '../../model/workbook'

export type Comparison = NonNullable<FilterColumnState['customs']>['filters'][number]

/** As the language of whoever chose it shows it. */
const AMOUNT = /^\D*\d+(?:[.,\s]\d+)+\D*$/
const NO_CONDITIONS: FilterConditions = { columns: [], hiddenRows: new Set() }

/** Whether the command would take one away. */
export function hasFilterHere(editor: SheetsEditor): boolean {
  const around = tableHere(editor)
  return around ? (around.hasFilter ?? false) : editor.book.feature(editor.sheet, 'filter') !== null
}

function tableHere({ book, sheet, snapshot }: SheetsEditor): SheetTable | undefined {
  return book.feature(sheet, 'tables').find(({ name, range }) => name !== undefined && contains(range, snapshot.selection.active))
}

/**
 * The filter of the table, or around the data, of the active cell, or over what is selected; away when there is one. Data with a table
 * among them have the filter of that: no file can hold two for the same cells.
 */
export async function toggleFilter(editor: SheetsEditor): Promise<void> {
  const { book, sheet } = editor
  const old = book.feature(sheet, 'filter')
  const range = old?.range ?? (await selectedList(editor))
  const around = tableHere(editor) ?? (old ? undefined : book.feature(sheet, 'tables').find(table => overlaps(table.range, range)))
  if (around) {
    const tables = book.feature(sheet, 'tables')
    const changed = { ...around, hasFilter: !around.hasFilter, conditions: NO_CONDITIONS }
    const withOthers = await filtersBeside(editor, around.range, around.name)
    return editor.edit(workbook => withOthers(withFeature(workbook, sheet.id, 'tables', tables.with(tables.indexOf(around), changed))))
  }
  if (range.endRow <= range.startRow && !old) return
  const withOthers = await filtersBeside(editor, range, undefined)
  editor.edit(workbook => withOthers(withFeature(workbook, sheet.id, 'filter', old ? null : { range, conditions: NO_CONDITIONS })))
}

/** The state of one column is replaced; undefined shows all of its values. */
export async function filterColumn(
  editor: SheetsEditor,
  filter: RowFilter,
  colId: number,
  state: FilterColumnState | undefined,
): Promise<void> {
  const { book, sheet } = editor
  const conditions = await conditionsWith(editor, filter, await otherColumns(editor, filter, colId), state)
  const withOthers = await filtersBeside(editor, filter.range, filter.table)
  editor.edit(workbook => withOthers(withConditions(workbook, book, sheet, filter, conditions)))
  leaveFilteredRow(editor)
}

async function conditionsWith(
  editor: SheetsEditor,
  filter: RowFilter,
  others: readonly FilterColumnState[],
  state?: FilterColumnState,
): Promise<FilterConditions> {
  const columns = state ? [...others, state].toSorted((a, b) => a.colId - b.colId) : others
  const keptRows = await rowsKeptHidden(editor, filter, others)
  const hiddenRows = await rowsHiddenBy(editor, filter.range, columns, keptRows)
  return { columns, hiddenRows, ...(keptRows.size > 0 && { keptRows }) }
}

/**
 * Rows are hidden by one filter or another, and the file does not tell by which. So those that have rows in common with a changed one
 * tell themselves from now on what they hide.
 */
async function filtersBeside(editor: SheetsEditor, range: CellArea, table: string | undefined): Promise<(workbook: Workbook) => Workbook> {
  const { book, sheet } = editor
  const beside = filtersOf(book, sheet).filter(
    other =>
      other.table !== table &&
      !other.conditions &&
      other.storedColumns !== undefined &&
      other.range.startRow <= range.endRow &&
      other.range.endRow >= range.startRow,
  )
  const known = await Promise.all(
    beside.map(async other => ({ other, conditions: await conditionsWith(editor, other, await otherColumns(editor, other)) })),
  )
  return workbook => known.reduce((now, { other, conditions }) => withConditions(now, book, sheet, other, conditions), workbook)
}

/** The values do not tell which rows such a column shows. */
function isOnlyInFile({ values, blank, customs }: FilterColumnState): boolean {
  return values === undefined && blank === undefined && customs === undefined
}

/** Where nobody can tell which of the rows that the file hides such columns would show, all of them stay hidden. */
async function rowsKeptHidden(
  editor: SheetsEditor,
  { range, conditions }: RowFilter,
  columns: readonly FilterColumnState[],
): Promise<ReadonlySet<number>> {
  const unclear = columns.filter(isOnlyInFile)
  if (unclear.length === 0) return new Set()
  if (conditions) return conditions.keptRows ?? new Set()
  const { book, sheet } = editor
  const isHidden = rowsHiddenInFile(book, sheet)
  const hidden = new Set<number>()
  for (let row = range.startRow + 1; row <= range.endRow; row++) {
    const id = sheet.rows.idAt(row)
    if (isHidden(id)) hidden.add(id)
  }
  const kept = await Promise.all(unclear.map(column => rowsOfOtherColors(editor, range, column, hidden)))
  return new Set(kept.flatMap(rows => [...rows]))
}

/**
 * All rows that the file shows have the colour that the column is filtered by. All of the hidden ones where it is filtered by something
 * else, or where the colours come from rules.
 */
async function rowsOfOtherColors(
  editor: SheetsEditor,
  range: CellArea,
  { colId, color }: FilterColumnState,
  hidden: ReadonlySet<number>,
): Promise<ReadonlySet<number>> {
  if (!color) return hidden
  const { book, sheet } = editor
  const column = range.startColumn + colId
  const area = { startRow: range.startRow + 1, endRow: range.endRow, startColumn: column, endColumn: column }
  if (book.feature(sheet, 'conditionalFormats').some(({ ranges }) => ranges.some(one => overlaps(one, area)))) return hidden
  const colors = new Map<number, string | undefined>()
  for await (const { row, cells } of readEntered(book, sheet, area)) colors.set(sheet.rows.idAt(row), cells[0]?.cell.style[color])
  const shown = new Set<string | undefined>()
  for (let row = area.startRow; row <= area.endRow; row++) {
    const id = sheet.rows.idAt(row)
    if (!hidden.has(id)) shown.add(colors.get(id))
  }
  return shown.size === 1 ? new Set([...hidden].filter(id => !shown.has(colors.get(id)))) : hidden
}

async function rowsHiddenBy(
  editor: SheetsEditor,
  range: CellArea,
  allColumns: readonly FilterColumnState[],
  keptRows: ReadonlySet<number>,
): Promise<Set<number>> {
  const { sheet } = editor
  const hidden = new Set(keptRows)
  const columns = allColumns.filter(column => !isOnlyInFile(column))
  if (columns.length === 0) return hidden
  const tests = columns.map(column => ({ column: range.startColumn + column.colId, matches: matcherOf(column) }))
  const tested = tests.map(({ column }) => column)
  const data = { startRow: range.startRow + 1, endRow: range.endRow, startColumn: Math.min(...tested), endColumn: Math.max(...tested) }
  const isHidden = (cells: readonly { column: number; cell: Cell }[]): boolean =>
    tests.some(({ column, matches }) => {
      const cell = cells.find(one => one.column === column)?.cell
      return !matches(cell?.value ?? null, cell ? shownText(editor, cell) : '')
    })
  let next = data.startRow
  const hideEmptyRows = (end: number): void => {
    for (; next < end; next++) if (isHidden([])) hidden.add(sheet.rows.idAt(next))
  }
  for await (const { row, cells } of readRows(editor, sheet, data)) {
    hideEmptyRows(row)
    if (isHidden(cells)) hidden.add(sheet.rows.idAt(row))
    next = row + 1
  }
  hideEmptyRows(data.endRow + 1)
  return hidden
}

/** Without one, all. */
async function otherColumns(editor: SheetsEditor, filter: RowFilter, colId?: number): Promise<FilterColumnState[]> {
  const others = filteredColumns(filter).filter(column => column.colId !== colId)
  if (filter.conditions) return others
  return Promise.all(
    others.map(async column => {
      const hasAmounts = column.values?.some(value => AMOUNT.test(value))
      const isKnown = !hasAmounts || isUnderstood(column, await textsIn(editor, filter.range, column.colId))
      return isKnown ? column : { colId: column.colId, isStored: true }
    }),
  )
}

/** Amounts that the file's filter shows are not among the texts of the column when they were chosen in another language. */
export function isUnderstood({ values = [] }: FilterColumnState, texts: Iterable<string>): boolean {
  const known = new Set(Array.from(texts, text => text.toLowerCase()))
  return values.every(value => !AMOUNT.test(value) || known.has(value.toLowerCase()))
}

async function textsIn(editor: SheetsEditor, { startRow, endRow, startColumn }: CellArea, colId: number): Promise<Set<string>> {
  const column = startColumn + colId
  const texts = new Set<string>()
  for await (const { cells } of readRows(editor, editor.sheet, { startRow, endRow, startColumn: column, endColumn: column })) {
    for (const { cell } of cells) texts.add(shownText(editor, cell))
  }
  return texts
}

/**
 * What the column holds in the rows that the other columns show, as filters know it, each text once and with a value that is
 * written so. "" stands for empty cells.
 */
export async function valuesOfColumn(editor: SheetsEditor, filter: RowFilter, colId: number): Promise<Map<string, CellScalar>> {
  const { sheet } = editor
  const { range } = filter
  const column = range.startColumn + colId
  const others = await otherColumns(editor, filter, colId)
  const hidden = await rowsHiddenBy(editor, range, others, await rowsKeptHidden(editor, filter, others))
  const area = { startRow: range.startRow + 1, endRow: range.endRow, startColumn: column, endColumn: column }
  /** Filters take small and capital letters for the same, so these have one line. */
  const values = new Map<string, [text: string, value: CellScalar]>()
  let filled = 0
  for await (const { row, cells } of readRows(editor, sheet, area)) {
    if (hidden.has(sheet.rows.idAt(row))) continue
    const cell = cells[0]?.cell
    const text = cell ? shownText(editor, cell) : ''
    if (text === '') continue
    filled++
    const key = text.toLowerCase()
    if (values.size < MOST_FILTER_VALUES && !values.has(key)) values.set(key, [text, cell!.value])
  }
  const { compare } = new Intl.Collator(undefined, { numeric: true })
  const texts = [...values.values()].toSorted(([textA, a], [textB, b]) =>
    typeof a === 'number' && typeof b === 'number' ? a - b : compare(textA, textB),
  )
  const hasEmpty = filled + hidden.size < area.endRow - area.startRow + 1
  return new Map(hasEmpty ? [...texts, ['', null]] : texts)
}

/** Truth values go by the words that the file's filters have for them. */
function shownText({ format }: SheetsEditor, { value, style }: Cell): string {
  return formatValue(value, style.numberFormat, typeof value === 'boolean' ? undefined : format)
    .trim()
    .slice(0, LONGEST_FILTER_VALUE)
}

export function matcherOf({ values, blank, customs, periods }: FilterColumnState): (value: CellScalar, text: string) => boolean {
  const wanted = values && new Set(values.map(value => value.toLowerCase()))
  const comparisons = (customs?.filters ?? []).map(comparisonOf)
  return (value, text) => {
    if (text === '' && blank !== undefined) return blank
    if (typeof value === 'number' && periods?.some(({ from, to }) => value >= from && value < to)) return true
    if (wanted && !wanted.has(text.toLowerCase())) return false
    if (comparisons.length === 0) return wanted !== undefined || blank === undefined
    return customs!.and ? comparisons.every(holds => holds(value, text)) : comparisons.some(holds => holds(value, text))
  }
}

function comparisonOf({ val, operator = 'equal' }: Comparison): (value: CellScalar, text: string) => boolean {
  const number = typeof val === 'number' ? val : val.trim() === '' ? Number.NaN : Number(val)
  const pattern = readPattern(String(val))
  if (operator === 'equal' || operator === 'notEqual') {
    const equals = (value: CellScalar, text: string): boolean =>
      (typeof value === 'number' && value === number) || matchesPattern(text, pattern)
    return (value, text) => equals(value, text) === (operator === 'equal')
  }
  // Numbers are compared with numbers, and texts with texts.
  const order = (value: CellScalar, text: string): number => {
    if (typeof value === 'number') return value - number
    return Number.isNaN(number) && typeof value === 'string'
      ? text.localeCompare(String(val), undefined, { sensitivity: 'base' })
      : Number.NaN
  }
  return (value, text) => {
    const compared = order(value, text)
    if (operator === 'greaterThan') return compared > 0
    if (operator === 'greaterThanOrEqual') return compared >= 0
    return operator === 'lessThan' ? compared < 0 : compared <= 0
  }
}
