// "Fees[@Hours]" is the cell of a row, and says so only beside the table. A formula that is taken elsewhere names that cell as any other.

import type { CellArea } from '../../../main/xlsx/contract'
import { columnKey, withOwnRowNames } from '../../../main/xlsx/package'
import { containsArea } from '../model/selection'
import type { SheetTable } from '../model/features/tables'
import { referenceText } from './references'

/**
 * `row`: that of the formula, on the sheet of the tables. `isLeft` tells whether the formula goes where the table has no such row. Undefined
 * when it reads more than `within`.
 */
export function withCellsOfOwnRow(
  formula: string,
  tables: readonly SheetTable[],
  row: number,
  isLeft: (range: CellArea) => boolean,
  within?: CellArea,
): string | undefined {
  let isWithin = true
  const written = withOwnRowNames(formula, (name, columns) => {
    const table = tables.find(one => one.name?.toLowerCase() === name.toLowerCase())
    if (!table?.columns || !isLeft(table.range)) return undefined
    const keys = table.columns.map(columnKey)
    const places = columns.length === 0 ? [0, keys.length - 1] : columns.map(column => keys.indexOf(columnKey(column)))
    if (places.includes(-1)) return undefined
    const area = {
      startRow: row,
      endRow: row,
      startColumn: table.range.startColumn + Math.min(...places),
      endColumn: table.range.startColumn + Math.max(...places),
    }
    isWithin &&= within === undefined || containsArea(within, area)
    return referenceText(area)
  })
  return isWithin ? written : undefined
}
