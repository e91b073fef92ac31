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

export function enterFormula(engine: Engine, { sheet, row, column, formula, array, spills }: FormulaCell): void {
  if (!array || spills) return engine.setInput(sheet, row, column, formula)
  const { startRow, endRow, startColumn, endColumn } = array.area
  engine.setArray(sheet, row, column, endRow - startRow + 1, endColumn - startColumn + 1, formula)
}
