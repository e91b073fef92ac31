// All changes of the cells of one sheet, ready to be asked for row by row.

import type { CellArea, CellScalar } from '../../contract'
import { LAST_COLUMN, LAST_ROW, MAX_PATCH_ENTRY_BYTES } from '../../contract'
import { updateSpans, valueAt, type ValueSpan } from '../spans'
import type { StylesheetEditor } from '../styles/stylesheet'
import {
  applyEditToCellXml,
  patchFormulaCachedValue,
  serializeContent,
  serializeStyledCell,
  withContent,
  type ArrayMark,
  type CellEdit,
} from './cell-text'
import { RefusedError } from '../refused-error'

/** One value for every cell of an area. */
export interface BulkConstantFill {
  sheetName: string
  startRow: number
  endRow: number
  startColumn: number
  endColumn: number
  value: CellScalar
}

/** The stored result of a formula cell. */
export interface FormulaValue {
  row: number
  column: number
  value: CellScalar
  /** All results of a formula that may have several, row by row; `value` is the first. */
  results?: readonly (readonly CellScalar[])[]
  array?: ArrayMark
}

/** Values for neighbouring cells of a row, which keep their formats. */
export interface ValueRow {
  row: number
  column: number
  values: readonly CellScalar[]
}

interface SheetCellChanges {
  fills: readonly BulkConstantFill[]
  /** Applied after the fills. */
  valueRows?: readonly ValueRow[]
  /** Applied after the fills, those of one cell in their order. */
  edits: readonly CellEdit[]
  /** Never make a cell, and never touch one without a formula. */
  formulaValues: readonly FormulaValue[]
}

/** What happens to the cells of one row. */
export interface RowChanges {
  /** The columns that get a cell if they have none, ascending. */
  created: readonly number[]
  /** The new text of a cell. A missing cell is the empty text, in both directions. */
  write(column: number, cell: string): string
}

/** Fills are kept as areas: the cells of a whole column are never listed. */
interface Band {
  /** The text that each cell gets after its address and format. */
  fills: ValueSpan<string>[]
  created: readonly number[]
}

export class CellChanges {
  readonly #edits = new Map<number, Map<number, CellEdit[]>>()
  readonly #values = new Map<number, Map<number, CellScalar>>()
  readonly #formulaValues = new Map<number, Map<number, FormulaValue>>()
  readonly #bands: ValueSpan<Band>[]
  readonly #stylesheet: StylesheetEditor | undefined
  readonly isEmpty: boolean
  /** Around every cell that may be new. */
  readonly area: CellArea
  /** No row above changes, and none below. */
  readonly firstRow: number
  readonly lastRow: number

  constructor({ fills, valueRows = [], edits, formulaValues }: SheetCellChanges, stylesheet?: StylesheetEditor) {
    refuseHugeFills(fills)
    this.isEmpty = fills.length + valueRows.length + edits.length + formulaValues.length === 0
    this.area = areaAround(fills, valueRows, edits)
    this.#stylesheet = stylesheet
    this.#bands = bandsOf(fills)
    for (const edit of edits) {
      const list = rowOf(this.#edits, edit.row).get(edit.column)
      if (list) list.push(edit)
      else rowOf(this.#edits, edit.row).set(edit.column, [edit])
    }
    for (const { row, column, values } of valueRows) {
      const known = rowOf(this.#values, row)
      for (const [at, value] of values.entries()) known.set(column + at, value)
    }
    for (const result of formulaValues) rowOf(this.#formulaValues, result.row).set(result.column, result)
    const rows = [this.#edits, this.#values, this.#formulaValues].flatMap(changed => [...changed.keys()])
    this.firstRow = rows.reduce((first, row) => Math.min(first, row), this.#bands[0]?.start ?? Infinity)
    this.lastRow = rows.reduce((last, row) => Math.max(last, row), this.#bands.at(-1)?.end ?? -1)
  }

  /** The rows that may get new cells, ascending. */
  *createdRows(): Generator<number> {
    const isCreated = new Uint8Array(LAST_ROW + 1)
    for (const changed of [this.#edits, this.#values]) for (const row of changed.keys()) isCreated[row] = 1
    for (const { start, end, value } of this.#bands) {
      if (value.created.length > 0) isCreated.fill(1, start, end + 1)
    }
    for (let row = isCreated.indexOf(1); row >= 0; row = isCreated.indexOf(1, row + 1)) yield row
  }

  /** Undefined for a row that stays as it is. */
  at(row: number): RowChanges | undefined {
    const edits = this.#edits.get(row)
    const values = this.#values.get(row)
    const results = this.#formulaValues.get(row)
    const band = valueAt(this.#bands, row)
    if (!edits && !values && !results && !band) return undefined
    return {
      created:
        edits || values
          ? [...new Set([...(band?.created ?? []), ...(values?.keys() ?? []), ...(edits?.keys() ?? [])])].toSorted((a, b) => a - b)
          : (band?.created ?? []),
      write: (column, cell) => {
        const fill = band && valueAt(band.fills, column)
        let text = fill === undefined ? cell : withContent(cell, row, column, fill)
        const value = values?.get(column)
        if (value !== undefined) text = withContent(text, row, column, serializeContent({ value }))
        for (const edit of edits?.get(column) ?? []) text = applyEditToCellXml(text, row, column, edit, this.#stylesheet)
        const result = results?.get(column)
        return result === undefined || text === '' ? text : patchFormulaCachedValue(text, result.value, result.array)
      },
    }
  }

  /** Whether the cell's old content goes. */
  writesValue(row: number, column: number): boolean {
    const band = valueAt(this.#bands, row)
    if (band && valueAt(band.fills, column) !== undefined) return true
    if (this.#values.get(row)?.has(column)) return true
    return (
      this.#edits
        .get(row)
        ?.get(column)
        ?.some(edit => edit.writeValue) ?? false
    )
  }
}

function areaAround(fills: readonly BulkConstantFill[], valueRows: readonly ValueRow[], edits: readonly CellEdit[]): CellArea {
  const area = { startRow: LAST_ROW, startColumn: LAST_COLUMN, endRow: 0, endColumn: 0 }
  const include = (startRow: number, startColumn: number, endRow: number, endColumn: number): void => {
    area.startRow = Math.min(area.startRow, startRow)
    area.startColumn = Math.min(area.startColumn, startColumn)
    area.endRow = Math.max(area.endRow, endRow)
    area.endColumn = Math.max(area.endColumn, endColumn)
  }
  for (const { row, column } of edits) include(row, column, row, column)
  for (const { row, column, values } of valueRows) include(row, column, row, column + values.length - 1)
  for (const fill of fills) if (fill.value !== null) include(fill.startRow, fill.startColumn, fill.endRow, fill.endColumn)
  return area
}

/** A part beyond this size could not be opened again, and the text for it might not fit into the memory. */
function refuseHugeFills(fills: readonly BulkConstantFill[]): void {
  let length = 0
  for (const { startRow, endRow, startColumn, endColumn, value } of fills) {
    length += (endRow - startRow + 1) * (endColumn - startColumn + 1) * serializeStyledCell(endRow, endColumn, { value }).length
  }
  if (length > MAX_PATCH_ENTRY_BYTES)
    throw new RefusedError('The filled areas are too large to save — fill fewer cells.', { code: 'too-large' })
}

/** Cuts the sheet into bands of rows that the same fills cover. Of fills that overlap, the later one counts. */
function bandsOf(fills: readonly BulkConstantFill[]): ValueSpan<Band>[] {
  const starts = fills.map((fill, order) => ({ fill, order })).toSorted((a, b) => a.fill.startRow - b.fill.startRow)
  const edges = [...new Set(fills.flatMap(fill => [fill.startRow, fill.endRow + 1]))].toSorted((a, b) => a - b)
  const bands: ValueSpan<Band>[] = []
  let active: typeof starts = []
  let next = 0
  edges.forEach((start, index) => {
    active = active.filter(({ fill }) => fill.endRow >= start)
    while (next < starts.length && starts[next]!.fill.startRow === start) active.push(starts[next++]!)
    if (active.length > 0) bands.push({ start, end: edges[index + 1]! - 1, value: bandOf(active.toSorted((a, b) => a.order - b.order)) })
  })
  return bands
}

function bandOf(fills: readonly { fill: BulkConstantFill }[]): Band {
  const spans: ValueSpan<string>[] = []
  for (const { fill } of fills) updateSpans(spans, fill.startColumn, fill.endColumn, () => serializeContent({ value: fill.value }))
  // A cleared cell that does not exist needs none.
  const written = spans.filter(span => withContent('', 0, 0, span.value) !== '')
  return { fills: spans, created: written.flatMap(({ start, end }) => Array.from({ length: end - start + 1 }, (_, at) => start + at)) }
}

function rowOf<T>(rows: Map<number, Map<number, T>>, row: number): Map<number, T> {
  let columns = rows.get(row)
  if (!columns) rows.set(row, (columns = new Map()))
  return columns
}
