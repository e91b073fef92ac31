// What a formula names by a table, such as "Fees[Amount]" and "Fees[@Hours]", named as any other cells: for places where the table does not say it.

import type { CellArea } from '../../../main/xlsx/contract'
import { columnKey, withTableCells } from '../../../main/xlsx/package'
import { containsArea } from '../model/selection'
import { totalsOf, type SheetTable } from '../model/features/tables'
import { referenceText } from './references'

const OWN_ROW = '#this row'

/**
 * "[@Hours]" is the cell of a row, and says so only beside the table. `row`: that of the formula, on the sheet of the tables. `isLeft` tells
 * whether the formula goes where the table has no such row. Undefined when it reads more than `within`.
 */
export function withCellsOfOwnRow(
  formula: string,
  tables: readonly SheetTable[],
  row: number,
  isLeft: (range: CellArea) => boolean,
  within?: CellArea,
): string | undefined {
  let isWithin = true
  const written = withTableCells(formula, (name, words, columns) => {
    const table = words.includes(OWN_ROW) ? tableNamed(tables, name) : undefined
    const area = table && isLeft(table.range) ? columnsIn(table, columns) : undefined
    if (!area) return undefined
    const cells = { ...area, startRow: row, endRow: row }
    isWithin &&= within === undefined || containsArea(within, cells)
    return referenceText(cells)
  })
  return isWithin ? written : undefined
}

/** For tables that nothing is left of. `sheetName`: of their sheet, for formulas on others. */
export function withCellsOfTables(formula: string, tables: readonly SheetTable[], sheetName?: string): string {
  if (tables.length === 0) return formula
  return withTableCells(formula, (name, words, columns) => {
    const table = words.includes(OWN_ROW) ? undefined : tableNamed(tables, name)
    const area = table && columnsIn(table, columns)
    const rows = area && rowsIn(table, words)
    return rows && referenceText({ ...area, ...rows }, sheetName)
  })
}

function tableNamed(tables: readonly SheetTable[], name: string): SheetTable | undefined {
  return tables.find(table => table.name?.toLowerCase() === name.toLowerCase())
}

function columnsIn({ range, columns: all }: SheetTable, columns: readonly string[]): CellArea | undefined {
  const keys = all?.map(columnKey) ?? []
  const places = columns.map(column => keys.indexOf(columnKey(column)))
  if (places.length === 0) return range
  const [first, last] = [Math.min(...places), Math.max(...places)]
  return first < 0 ? undefined : { ...range, startColumn: range.startColumn + first, endColumn: range.startColumn + last }
}

function rowsIn(table: SheetTable, words: readonly string[]): Pick<CellArea, 'startRow' | 'endRow'> | undefined {
  const { range, headerRowCount } = table
  const totals = totalsOf(table)
  const parts: Record<string, readonly [number, number] | undefined> = {
    '#all': [range.startRow, range.endRow],
    '#headers': headerRowCount > 0 ? [range.startRow, range.startRow] : undefined,
    '#data': [range.startRow + headerRowCount, totals ? totals.startRow - 1 : range.endRow],
    '#totals': totals && [totals.startRow, totals.endRow],
  }
  const rows = (words.length === 0 ? ['#data'] : words).flatMap(word => parts[word] ?? [])
  return rows.length === 0 ? undefined : { startRow: Math.min(...rows), endRow: Math.max(...rows) }
}
