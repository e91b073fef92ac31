// What belongs to a sheet beside its cells, rows and columns. Each feature has one folder in `features`; here is the list of them all.

import type { CellStyle, VisualObject, WorkbookRangeResult, WorkbookSaveRequest, WorksheetMetadata } from '../../../main/xlsx/contract'
import { CONDITIONAL_FORMATS } from '../features/conditional-formats/state'
import { DRAWINGS } from '../features/drawings/state'
import { FILTER } from '../features/filters/state'
import { MERGED_CELLS } from '../features/merged-cells/state'
import { NOTES } from '../features/notes/state'
import { PAGE_SETUP } from '../features/page-setup/state'
import { PIVOT_TABLES } from '../features/pivot-tables/state'
import { EDITABLE_RANGES, PROTECTION } from '../features/protection/state'
import { SHEET_VIEW } from '../features/sheet-view/state'
import { SPARKLINES } from '../features/sparklines/state'
import { TABLES } from '../features/tables/state'
import { VALIDATION } from '../features/validation/state'
import type { Follower } from './steps'

/** A sheet as the file has it, without its cells. */
export interface FileSheet extends OfWholeSheet {
  record: WorksheetMetadata
  visuals: readonly VisualObject[]
  /** What conditional formats give to their cells, for the whole workbook. */
  highlightStyles: readonly CellStyle[]
}

/** What is read once for the whole sheet. */
export type OfWholeSheet = Pick<
  WorkbookRangeResult,
  | 'merges'
  | 'conditionalRules'
  | 'dataValidations'
  | 'autoFilter'
  | 'sheetProtection'
  | 'protectedRanges'
  | 'rowBreaks'
  | 'colBreaks'
  | 'pageSetup'
>

/** How one feature is read, follows its cells, and is saved. */
export interface Feature<Value> {
  inFile: (file: FileSheet) => Value
  /** After rows or columns were inserted, removed or moved, or a sheet renamed. */
  follow: (value: Value, follower: Follower) => Value
  /** Adds what has changed to the request. `was` is what the file has, in present places. */
  save: (value: Value, was: Value, sheetId: string, request: WorkbookSaveRequest) => void
}

export const FEATURES = {
  merges: MERGED_CELLS,
  notes: NOTES,
  conditionalFormats: CONDITIONAL_FORMATS,
  validation: VALIDATION,
  filter: FILTER,
  isProtected: PROTECTION,
  editableRanges: EDITABLE_RANGES,
  view: SHEET_VIEW,
  page: PAGE_SETUP,
  tables: TABLES,
  sparklines: SPARKLINES,
  pivotTables: PIVOT_TABLES,
  drawings: DRAWINGS,
}

export type FeatureName = keyof typeof FEATURES
export type FeatureValues = { [Name in FeatureName]: ReturnType<(typeof FEATURES)[Name]['inFile']> }

/** Values of one name go with functions of the same name, which the compiler cannot see in a loop. */
export function featureOf(name: FeatureName): Feature<unknown> {
  return FEATURES[name] as unknown as Feature<unknown>
}

export const FEATURE_NAMES = Object.keys(FEATURES) as FeatureName[]
