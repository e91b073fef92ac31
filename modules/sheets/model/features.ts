// All features of a sheet. Each has a folder of its own in `features`.

import { CONDITIONAL_FORMATS } from './features/conditional-formats'
import { DRAWINGS } from './features/drawings'
import { FILTER } from './features/filters'
import { MERGED_CELLS } from './features/merged-cells'
import { NOTES } from './features/notes'
import { PAGE_SETUP } from './features/page-setup'
import { PIVOT_TABLES } from './features/pivot-tables'
import { EDITABLE_RANGES, PROTECTION } from './features/protection'
import { SHEET_VIEW } from './features/sheet-view'
import { SPARKLINES } from './features/sparklines'
import { TABLES } from './features/tables'
import { VALIDATION } from './features/validation'
import type { Feature, FileSheet } from './feature'
import { copyFollower } from './steps'

const FEATURES = {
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

/** Before all steps. A copied sheet has what the file has of the original, but shows cells of its own. */
export function featureInFile(name: FeatureName, file: FileSheet, copyId: string | undefined): unknown {
  const feature = featureOf(name)
  const value = feature.inFile(file, copyId)
  return copyId === undefined ? value : feature.follow(value, copyFollower(file.record.name, copyId))
}

export const FEATURE_NAMES = Object.keys(FEATURES) as FeatureName[]
