// Single cells, as areas and as keys.

import type { CellArea } from '../../../main/xlsx/contract'

export function cellAt(row: number, column: number): CellArea {
  return { startRow: row, startColumn: column, endRow: row, endColumn: column }
}

export function keyOf(sheet: number, row: number, column: number): string {
  return `${sheet},${row},${column}`
}
