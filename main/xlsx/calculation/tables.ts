// Which cells a reference to a table means.

import type { CellArea } from '../contract'
import { columnKey } from '../package'
import { THIS_ROW, type TableReference } from './formulas'
import type { Place } from './functions'
import { Area } from './values'

export interface Table {
  name: string
  /** By its place in the workbook. */
  sheet: number
  /** With headings and totals. */
  range: CellArea
  headerRows: number
  totalsRows: number
  columns: readonly string[]
}

/** Undefined for what there is not. */
export function cellsOfTable(tables: readonly Table[], { name, items, columns }: TableReference, place: Place): Area | undefined {
  const table = tables.find(one => (name === undefined ? isAround(one, place) : one.name.toLowerCase() === name))
  if (!table) return undefined
  const rows = rowsOf(table, items, place.row)
  const keys = table.columns.map(columnKey)
  const places = columns.map(column => keys.indexOf(column))
  if (!rows || places.includes(-1) || places.length > 2) return undefined
  const { startColumn } = table.range
  const [first, last] = [places[0] ?? 0, places.at(-1) ?? table.columns.length - 1]
  return new Area(table.sheet, rows[0], startColumn + Math.min(first, last), rows[1], startColumn + Math.max(first, last))
}

function rowsOf(
  { range, headerRows, totalsRows }: Table,
  items: readonly string[],
  row: number,
): [first: number, last: number] | undefined {
  const body: [number, number] = [range.startRow + headerRows, range.endRow - totalsRows]
  if (items.length === 0) return body
  const found = items.map((item): [number, number] | undefined => {
    if (item === '#data') return body
    if (item === '#all') return [range.startRow, range.endRow]
    if (item === '#headers') return headerRows > 0 ? [range.startRow, body[0] - 1] : undefined
    if (item === '#totals') return totalsRows > 0 ? [body[1] + 1, range.endRow] : undefined
    return item === THIS_ROW && row >= body[0] && row <= body[1] ? [row, row] : undefined
  })
  if (found.includes(undefined)) return undefined
  return [Math.min(...found.map(rows => rows![0])), Math.max(...found.map(rows => rows![1]))]
}

function isAround({ sheet, range }: Table, place: Place): boolean {
  const { startRow, endRow, startColumn, endColumn } = range
  return sheet === place.sheet && place.row >= startRow && place.row <= endRow && place.column >= startColumn && place.column <= endColumn
}
