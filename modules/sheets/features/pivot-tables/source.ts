// The cells that a pivot table is made of: a header, and a row for each thing that is counted.

import type { CellArea, CellScalar } from '../../../../main/xlsx/contract'
import { MONTH_LABELS, groupLabel } from '../../../../main/xlsx/features/pivots'
import { formatValue } from '../../../../main/xlsx/number-format'
import type { Book } from '../../book/book'
import { readRows } from '../../book/read-cells'
import { isDateFormat } from '../../book/styles'
import type { SheetsEditor } from '../../editor/sheets-editor'
import type { SheetCells } from '../../formula/cell-ranges'
import { referenceText } from '../../formula/references'
import { freeName } from '../free-names'
import { cellsOfName } from '../../formula/defined-names'
import type { Sheet } from '../../model/workbook'
import {
  changedAxisField,
  withField,
  withoutAxisField,
  type Measure,
  type PivotDesign,
  type PivotPlace,
} from '../../model/features/pivots/design'
import { sourceValue, type SourceData } from '../../model/features/pivots/members'
import type { PivotSource } from '../../model/features/pivot-tables'

/**
 * A field is a column's offset from the left edge of the area. That offset indexes fieldNames,
 * numberFormats and each row alike, so the three must keep the same width and order.
 */
export interface SourceTable extends SourceData {
  fieldNames: readonly string[]
  /** The formats of the first filled cell below each header. */
  numberFormats: readonly (string | undefined)[]
}

const LONGEST_NAME = 255

/** `name` stands for the cells. */
export function sourceOf(book: Book, { sheetId, area }: SheetCells, name?: string): PivotSource {
  const sheet = book.sheet(sheetId)
  const reference = referenceText(area, sheet.name)
  // reference tells where the cells are now, fileArea where the same cells are in the file, so the
  // two differ once rows were inserted above. The name key is absent, not undefined, for plain
  // cells.
  return { sheetId, reference, fileArea: inFile(sheet, area), ...(name !== undefined && { name }) }
}

/** Names and tables may have other cells by now. */
export function sourceNow(book: Book, source: PivotSource): PivotSource {
  // Cells without a name, and a name that no longer leads to cells, keep the source as it was.
  const cells = source.name === undefined ? undefined : cellsOfName(book, source.name, source.sheetId)
  return cells ? sourceOf(book, cells, source.name) : source
}

/** `word` names columns without a header. */
export async function readSource(editor: SheetsEditor, sheetId: string, area: CellArea, word: string): Promise<SourceTable> {
  const { book, format } = editor
  const sheet = book.sheet(sheetId)
  const width = area.endColumn - area.startColumn + 1
  const headers = Array<string>(width).fill('')
  const numberFormats = Array<string | undefined>(width).fill(undefined)
  const rows: CellScalar[][] = []
  // An area of whole columns would otherwise be read down to the last row of the sheet.
  const used = { ...area, endRow: Math.min(area.endRow, book.usedArea(sheet).endRow) }
  for await (const { row, cells } of readRows(editor, sheet, used)) {
    if (row === area.startRow) {
      // Headers are taken as shown, so a date or number becomes its formatted text. Columns
      // without a header cell stay empty here and get their name in differentNames.
      for (const { column, cell } of cells)
        headers[column - area.startColumn] = formatValue(cell.value, cell.style.numberFormat, format).trim()
      continue
    }
    // Cells that are not there count as null, which keeps every row at full width.
    const values = Array<CellScalar>(width).fill(null)
    for (const { column, cell } of cells) {
      const at = column - area.startColumn
      values[at] = cell.value
      // The first filled cell decides. Without 'General' as a fallback, an unformatted first cell
      // would leave the place open for the format of a later one.
      if (cell.value !== null) numberFormats[at] ??= cell.style.numberFormat ?? 'General'
    }
    // Rows that are blank all across are left out, so they add no empty member and no count.
    if (values.some(value => value !== null)) rows.push(values)
  }
  // Steps of 31 days from serial 1 land once in each month: 1 is 1 January, 32 is 1 February, 63
  // is 3 March, and 342 is still in December. The serials are read in the 1900 system whatever the
  // file uses.
  const monthNames = MONTH_LABELS.map((_, at) => formatValue(31 * at + 1, 'mmm', { ...format, date1904: false }))
  return { fieldNames: differentNames(headers, word), rows, date1904: format.date1904 ?? false, numberFormats, monthNames }
}

/** Where an area was before rows and columns came, went or moved. */
export function inFile({ rows, columns }: Sheet, { startRow, endRow, startColumn, endColumn }: CellArea): CellArea {
  const placesOf = (axis: Sheet['rows'], from: number, to: number): [first: number, last: number] => {
    // Lines with an id at or past the length of the axis have no place in the file. If nothing
    // else is in the range, the present positions are returned.
    const spans = axis.spans(from, to).filter(({ id }) => id < axis.length)
    if (spans.length === 0) return [from, to]
    // Moved lines can come in any order, so the outermost ids count: spans of id 5 with count 3
    // and id 2 with count 1 give 2 to 7, including lines between them that are no longer in the
    // area.
    return [Math.min(...spans.map(({ id }) => id)), Math.max(...spans.map(({ id, count }) => id + count - 1))]
  }
  const [[firstRow, lastRow], [firstColumn, lastColumn]] = [placesOf(rows, startRow, endRow), placesOf(columns, startColumn, endColumn)]
  return { startRow: firstRow, endRow: lastRow, startColumn: firstColumn, endColumn: lastColumn }
}

/** Something to begin with: the sum of the last numbers, by the texts that differ least. */
export function firstDesign({ fieldNames, rows, numberFormats }: SourceTable): PivotDesign | undefined {
  // Blanks do not stop a column from being numeric, so an entirely empty one is numeric too. They
  // do count as one of its different values. Dates are numbers in the cells, and only their format
  // keeps them from being summed.
  const kinds = fieldNames.map((_, field) => {
    const values = new Set(rows.map(row => row[field]))
    const isNumeric = [...values].every(value => typeof value === 'number' || value === null) && !isDateFormat(numberFormats[field])
    return { field, isNumeric, count: values.size }
  })
  const amounts = kinds.findLast(({ isNumeric }) => isNumeric)
  // A column with a single value would make just one group. With 4 regions and 90 customers the
  // regions win; on a tie the leftmost does, as the sort is stable.
  const [group] = kinds.filter(kind => kind !== amounts && !kind.isNumeric && kind.count > 1).toSorted((a, b) => a.count - b.count)
  // Failing such a column, the first one that is not summed serves, even if it is numeric. Nothing
  // is left when the only column is the one to sum, and then there is no design.
  const row = group ?? kinds.find(kind => kind !== amounts)
  if (!row) return undefined
  return {
    fieldNames,
    rows: [{ field: row.field }],
    columns: [],
    pages: [],
    values: [measureOf(amounts?.field ?? row.field, amounts !== undefined)],
  }
}

export function isNumericField({ rows, numberFormats }: SourceTable, field: number): boolean {
  // A missing or null value passes as 0, so a column of blanks counts as numeric.
  return rows.every(row => typeof (row[field] ?? 0) === 'number') && !isDateFormat(numberFormats[field])
}

/** Days say little one by one: a field of dates begins with their months, each of its year. */
export function withSourceField(design: PivotDesign, table: SourceTable, field: number, place: PivotPlace, at?: number): PivotDesign {
  const placed = withField(design, field, place, measureOf(field, isNumericField(table, field)), at)
  if (!isDateFormat(table.numberFormats[field])) return placed
  // Values whose label is empty belong to no year and must not count as one.
  const years = new Set(table.rows.map(row => groupLabel({ kind: 'date', dateUnit: 'year' }, sourceValue(row[field]), table.date1904)))
  years.delete('')
  // With dates in 2023 and 2024, plain months would put both Januaries into one group. Within a
  // single year the month is enough.
  const dateUnit = years.size > 1 ? 'yearMonth' : 'month'
  // A grouping that the field already has is kept, so a move does not reset it.
  return changedAxisField(placed, field, old => (old.grouping ? old : { ...old, grouping: { kind: 'date', dateUnit } }))
}

/** Off its axis. On another it stays grouped and filtered as it was. `place` is undefined for a field that goes. */
export function withMovedField(design: PivotDesign, table: SourceTable, field: number, place: PivotPlace | undefined): PivotDesign {
  // Between rows and columns the field is not taken off first, because that would lose its
  // settings before withField sees them. For any other place it leaves its axis first, and without
  // a place that is all that happens.
  if (place === 'rows' || place === 'columns') return withSourceField(design, table, field, place)
  const rest = withoutAxisField(design, field)
  return place ? withSourceField(rest, table, field, place) : rest
}

function measureOf(fieldIndex: number, isNumeric: boolean): Measure {
  return { fieldIndex, agg: isNumeric ? 'sum' : 'count' }
}

function differentNames(headers: readonly string[], word: string): string[] {
  const taken = new Set<string>()
  // Names without a header are numbered by position, not by how many are missing: with the word
  // "Column", a blank third header becomes "Column 3". The cut leaves four characters below the
  // limit.
  return headers.map((header, at) => freeName((header || `${word} ${at + 1}`).slice(0, LONGEST_NAME - 4), taken))
}
