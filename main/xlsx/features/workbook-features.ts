// Every feature that a save can change. A new editor is a new entry here.

import type { WorkbookFeatures } from '../package'
import { applyChartEdit } from '../../charts/edit'
import { applyCfRules } from './conditional-formats'
import { applyVisualAdditions, applyVisualEdits } from './drawings'
import { applyFilterNames, applyFilterState, applyTableFilter } from './filters'
import { applyHyperlinkEdits } from './links'
import { applyDefinedNamesState } from './names'
import { applySheetNotes } from './notes'
import { applyPageSetupState, applyPrintAreas } from './page-setup'
import { applyPivotAdditions, applyPivotLayoutExpansions, setPivotRefreshOnLoad } from './pivots'
import { applyProtectedRanges, applySheetProtection, applyWorkbookProtection } from './protection'
import { applySparklineAdditions, removeSparklines } from './sparklines'
import { applyTableAdditions, applyTableRange, placeTable, refuseTableNames, takeOutTables } from './tables'
import { applyThemeState } from './theme'
import { applyDvRules } from './validation'

/**
 * Each key is the name of the imported function itself, so renaming a function here also renames
 * the entry that callers look up. The annotation lets the compiler hold the entries against
 * `WorkbookFeatures`. The alphabetical order says nothing about the order in which a save applies
 * them, as the object only holds the functions and calls none. `WorkbookFeatures` is imported as a
 * type alone, so this table adds no import of the package module at run time.
 */
export const WORKBOOK_FEATURES: WorkbookFeatures = {
  applyCfRules,
  applyChartEdit,
  applyDefinedNamesState,
  applyDvRules,
  applyFilterNames,
  applyFilterState,
  applyHyperlinkEdits,
  applyPageSetupState,
  applyPivotAdditions,
  applyPivotLayoutExpansions,
  applyPrintAreas,
  applyProtectedRanges,
  applySheetNotes,
  applySheetProtection,
  applySparklineAdditions,
  applyTableAdditions,
  applyTableFilter,
  applyTableRange,
  applyThemeState,
  applyVisualAdditions,
  applyVisualEdits,
  applyWorkbookProtection,
  placeTable,
  refuseTableNames,
  removeSparklines,
  setPivotRefreshOnLoad,
  takeOutTables,
}
