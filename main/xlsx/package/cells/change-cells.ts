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

/** Puts texts into cells, which keep their formats. */
export function writeCellTexts(worksheetXml: string, texts: readonly { row: number; column: number; text: string }[]): string {
  if (texts.length === 0) return worksheetXml
  const edits = texts.map(({ row, column, text }) => ({ sheetName: '', row, column, writeValue: true, cell: { value: text } }))
  return changeCells(withExplicitPositions(worksheetXml), new CellChanges({ edits, fills: [], formulaValues: [] }))
}
