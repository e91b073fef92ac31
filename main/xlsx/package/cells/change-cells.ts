// Every change of the cells of a worksheet goes through here.

import { CellChanges } from './cell-changes'
import { updateDimension } from './dimension'
import { withExplicitPositions } from './positions'
import { materializeEditedSharedFormulaGroups } from './shared-formulas'
import { transformWorksheetCells } from './splice-cells'

export function changeCells(worksheetXml: string, changes: CellChanges): string {
  const whole = materializeEditedSharedFormulaGroups(worksheetXml, changes)
  return updateDimension(transformWorksheetCells(whole, changes), changes.area)
}

/** Puts values into cells, which keep their formats. */
export function writeCellValues(
  worksheetXml: string,
  values: readonly { row: number; column: number; value: string | number | null }[],
): string {
  if (values.length === 0) return worksheetXml
  const edits = values.map(({ row, column, value }) => ({ sheetName: '', row, column, writeValue: true, cell: { value } }))
  return changeCells(withExplicitPositions(worksheetXml), new CellChanges({ edits, fills: [], formulaValues: [] }))
}
