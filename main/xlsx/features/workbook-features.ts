// Every feature that a save can change. A new editor is a new entry here.

import type { WorkbookFeatures } from '../package'
import { applyChartEdit } from './charts'

export const WORKBOOK_FEATURES: Partial<WorkbookFeatures> = {
  applyChartEdit,
}
