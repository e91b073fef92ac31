// Changes that one save cannot plan together, because each counts in positions or names that the other changes.

import type { WorkbookChanges } from './workbook-changes'
import { RefusedError } from '../refused-error'

/** Refuses a change of defined names. */
export class DefinedNameError extends RefusedError {}

export function refuseConflicts(changes: WorkbookChanges): void {
  const { pivotAdditions = [], tableAdditions = [], sheetPlan, definedNamesState } = changes
  const changedSheets = new Set((changes.structuralOps ?? []).flatMap(({ sheetName, ops }) => (ops.length > 0 ? [sheetName] : [])))
  if (pivotAdditions.length > 0 && sheetPlan) {
    throw new Error('A new pivot cannot be saved together with sheet management changes — save the pivot first.')
  }
  if (pivotAdditions.some(({ sheetName, sourceSheetName }) => changedSheets.has(sheetName) || changedSheets.has(sourceSheetName))) {
    throw new Error('A new pivot cannot be saved together with row/column changes on its sheets — save the pivot first.')
  }
  if (tableAdditions.some(({ sheetName }) => changedSheets.has(sheetName))) {
    throw new Error('A new table cannot be saved together with row/column changes on its sheet — save the table first.')
  }
  if (definedNamesState && (changedSheets.size > 0 || sheetPlan)) {
    throw new DefinedNameError('Defined-name edits cannot be saved together with row/column or sheet changes — save one of them first.')
  }
}
