/*
 * Builds the list of charts to choose from: one row for each chart type, the common ones first,
 * then two stacked kinds written out here, then the rest.
 */
import type { ReactNode } from 'react'
import { CHARTS, CHART_TYPES, isRound } from '../../../main/charts/kinds'
import { CHART_ICONS } from '../../editor'
import type { SlidesKey } from '../strings'

/** A kind as users choose it. */
export interface ChartRow {
  /** As operations take them. */
  kind: string
  barDir?: 'bar' | 'col'
  text: SlidesKey
  icon: ReactNode
  isCommon?: boolean
  hasOneSeries?: boolean
}

const ROWS = CHART_TYPES.map((type): ChartRow => {
  const { onSlides, isCommon } = CHARTS[type]
  // The type's own fields for slides come first, so the ones named after them win where both have
  // the same.
  return { ...onSlides, text: `chart-${type}`, icon: CHART_ICONS[type], isCommon, hasOneSeries: isRound(type) }
})

export const CHART_KINDS: readonly ChartRow[] = [
  ...ROWS.filter(({ isCommon }) => isCommon),
  { kind: 'barStacked', barDir: 'col', text: 'stackedColumns', icon: CHART_ICONS.column },
  { kind: 'barStacked', barDir: 'bar', text: 'stackedBars', icon: CHART_ICONS.bar },
  ...ROWS.filter(({ isCommon }) => !isCommon),
]
