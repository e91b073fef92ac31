// Cells on their way into the engine.

import type { CellArea, CellScalar } from '../../../main/xlsx/contract'
import type { Engine } from './engine'

export interface FormulaCell {
  sheet: number
  row: number
  column: number
  /** As the engine takes it. */
  formula: string
  stored: CellScalar
  /** What an array formula fills, with the stored results. */
  array?: { area: CellArea; results: { row: number; column: number; value: CellScalar }[] }
  spills: boolean
}

const ERRORS = ['#N/A', '#DIV/0!', '#VALUE!', '#REF!', '#NAME?', '#NUM!', '#NULL!', '#SPILL!', '#CALC!']

export function enterFormula(engine: Engine, { sheet, row, column, formula, array, spills }: FormulaCell): void {
  if (!array || spills) return engine.setInput(sheet, row, column, formula)
  const { startRow, endRow, startColumn, endColumn } = array.area
  engine.setArray(sheet, row, column, endRow - startRow + 1, endColumn - startColumn + 1, formula)
}

/** An apostrophe keeps a text from being read as a number, a date or a formula. */
export function constantInput(value: CellScalar): string {
  if (typeof value !== 'string') return typeof value === 'boolean' ? String(value).toUpperCase() : String(value)
  return ERRORS.includes(value) ? value : `'${value}`
}

export function cellAt(row: number, column: number): CellArea {
  return { startRow: row, startColumn: column, endRow: row, endColumn: column }
}

export function keyOf(sheet: number, row: number, column: number): string {
  return `${sheet},${row},${column}`
}
