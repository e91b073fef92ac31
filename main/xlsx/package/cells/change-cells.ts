// Every change of the cells of a worksheet goes through here.

import { CellChanges } from './cell-changes'
import { updateDimension } from './dimension'
import { withExplicitPositions } from './positions'
import { materializeEditedSharedFormulaGroups } from './shared-formulas'
import { transformWorksheetCells } from './splice-cells'
import type { StylesheetEditor } from '../styles/stylesheet'

export function changeCells(worksheetXml: string, changes: CellChanges): string {
  const whole = materializeEditedSharedFormulaGroups(worksheetXml, changes)
  return updateDimension(transformWorksheetCells(whole, changes), changes.area)
}

export interface WrittenCell {
  row: number
  column: number
  /** Missing where only the format changes. */
  value?: string | number | null
  /** Missing where it stays. */
  numberFormat?: string
}

/** Puts values into cells, which keep the rest of their formats. Number formats need the stylesheet. */
export function writeCellValues(worksheetXml: string, cells: readonly WrittenCell[], styles?: StylesheetEditor): string {
  if (cells.length === 0) return worksheetXml
  const edits = cells.map(({ row, column, value, numberFormat }) => ({
    sheetName: '',
    row,
    column,
    writeValue: value !== undefined,
    cell: { value: value ?? null },
    ...(numberFormat !== undefined && { style: { numberFormat } }),
  }))
  return changeCells(withExplicitPositions(worksheetXml), new CellChanges({ edits, fills: [], formulaValues: [] }, styles))
}
