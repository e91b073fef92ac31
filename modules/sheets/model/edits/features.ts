// Changes of what belongs to a sheet beside its cells: a new value, told in present places.

import type { FeatureName, FeatureValues } from '../features'
import { sheetOf, withSheet, type Workbook } from '../workbook'

export function withFeature<Name extends FeatureName>(
  workbook: Workbook,
  sheetId: string,
  name: Name,
  value: FeatureValues[Name],
): Workbook {
  return withSheet(workbook, sheetId, { features: { ...sheetOf(workbook, sheetId).features, [name]: value } })
}
