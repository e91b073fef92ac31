// Everything that one save changes in a workbook. Sheets go by the names that they have in the saved file; cells count after the
// save's own changes of rows and columns.

import type {
  WorkbookCfState,
  WorkbookChartEdit,
  WorkbookDefinedNamesState,
  WorkbookDvState,
  WorkbookFilterState,
  WorkbookHyperlinkEdit,
  WorkbookNoteState,
  WorkbookPageSetupState,
  WorkbookPivotAdd,
  WorkbookProtectedRangeState,
  WorkbookSheetProtection,
  WorkbookSparklineAdd,
  WorkbookTableAdd,
  WorkbookTableMove,
  WorkbookTableRange,
  WorkbookThemeState,
  WorkbookVisualAdd,
  WorkbookVisualEdit,
} from '../../contract'
import type { BulkConstantFill, FormulaValue, ValueRow } from '../cells/cell-changes'
import type { CellEdit } from '../cells/cell-text'
import type { StructuralOp } from '../grid/operations'
import type { SheetPlan } from '../sheets/sheet-plan'

/** A record of the save request with the sheet's name in place of its id. */
export type OfSheet<T> = Omit<T, 'sheetId'> & { sheetName: string }

export type PivotAddition = Omit<WorkbookPivotAdd, 'sheetId' | 'sourceSheetId'> & { sheetName: string; sourceSheetName: string }

export interface PivotRefreshUpdate {
  cachePath: string
  sheetName: string
  newOutputRef: string
  relayout?: PivotAddition
}

/** The path is that of the original's part, where a copied sheet is named. */
type OfCopy<T> = Omit<T, 'copyId'> & { copyName?: string }

export interface WorkbookChanges {
  edits: readonly CellEdit[]
  /** No cell of these stands in `edits` too. */
  valueRows?: readonly OfSheet<ValueRow>[]
  bulkConstantFills?: readonly BulkConstantFill[]
  formulaValues?: readonly { sheetName: string; cells: readonly FormulaValue[] }[]
  /** Afterwards the file has the right results of all formulas. */
  hasAllResults?: boolean
  structuralOps?: readonly { sheetName: string; ops: readonly StructuralOp[] }[]
  sheetPlan?: SheetPlan
  hyperlinkEdits?: readonly { sheetName: string; edits: readonly Omit<WorkbookHyperlinkEdit, 'sheetId'>[] }[]
  cfStates?: readonly OfSheet<WorkbookCfState>[]
  dvStates?: readonly OfSheet<WorkbookDvState>[]
  sheetProtections?: readonly OfSheet<WorkbookSheetProtection>[]
  protectedRangeStates?: readonly OfSheet<WorkbookProtectedRangeState>[]
  pageSetupStates?: readonly OfSheet<WorkbookPageSetupState>[]
  filterStates?: readonly OfSheet<WorkbookFilterState>[]
  noteStates?: readonly OfSheet<WorkbookNoteState>[]
  chartEdits?: readonly OfCopy<WorkbookChartEdit>[]
  visualEdits?: readonly OfCopy<WorkbookVisualEdit>[]
  visualAdditions?: readonly OfSheet<WorkbookVisualAdd>[]
  tableAdditions?: readonly OfSheet<WorkbookTableAdd>[]
  tableRanges?: readonly WorkbookTableRange[]
  tableMoves?: readonly OfSheet<WorkbookTableMove>[]
  tableRemovals?: readonly string[]
  sparklineRemovals?: readonly { sheetName: string; cells: readonly string[] }[]
  sparklineAdditions?: readonly OfSheet<WorkbookSparklineAdd>[]
  pivotAdditions?: readonly PivotAddition[]
  pivotCacheRefreshPaths?: readonly string[]
  pivotRefreshUpdates?: readonly PivotRefreshUpdate[]
  pivotRemovals?: readonly { sheetName: string; path: string }[]
  definedNamesState?: WorkbookDefinedNamesState | null
  themeState?: WorkbookThemeState | null
  workbookProtectionState?: { lockStructure: boolean } | null
  /** The short date of the system, to which two built-in number formats belong. */
  shortDateFormat?: string
}
