// Every feature that a save can change. A new editor is a new entry here.

import type { WorkbookFeatures } from '../package'
import { applyChartEdit } from './charts'
import { applySheetNotes } from './notes'
import { applyVisualAdditions, applyVisualEdits } from './drawings'

export const WORKBOOK_FEATURES: Partial<WorkbookFeatures> = {
  applyChartEdit,
  applySheetNotes,
  applyVisualAdditions,
  applyVisualEdits,
}
