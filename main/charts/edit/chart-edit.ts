// What a user can change of a chart that is there already.

import type { ChartGrouping, EditableType } from '../kinds'
import type { LabelMode, LabelPosition, LegendPlace } from '../parts'

/** What is absent stays as it is. Series and points are named by their positions, as digits; colours are "#" and six digits. */
export interface ChartEdit {
  title?: string
  /** The cell that holds the title. */
  titleRef?: string
  chartType?: EditableType
  /** Null leaves the colour to the theme. */
  seriesColors?: Readonly<Record<string, string | null>>
  legend?: LegendPlace
  dataLabels?: LabelMode
  dataLabelPosition?: LabelPosition
  dataLabelFormat?: string
  /** Null removes the title. */
  axisTitles?: { category?: string | null; value?: string | null }
  /** By series, then by point; null gives a point the colour of the others. */
  pointColors?: Readonly<Record<string, Readonly<Record<string, string | null>>>>
  grouping?: Exclude<ChartGrouping, 'standard'>
  gridlines?: boolean
  showsHidden?: boolean
  /** Null makes the bound automatic. */
  valueAxis?: { min?: number | null; max?: number | null }
  gapWidthPct?: number
  holeSizePct?: number
  explosionPct?: number
  /** Slices of the first series. */
  pointExplosions?: Readonly<Record<string, number>>
  /** These take the place of all series. */
  seriesSet?: readonly SeriesDefinition[]
  series?: readonly SeriesChange[]
}

export interface SeriesChange {
  index: number
  name?: string
  /** The cell that holds the name. */
  nameRef?: string
  valuesRef?: string
  /** Null is a gap. */
  values?: readonly (number | null)[]
  valuesFormat?: string
  categoriesRef?: string
  categories?: readonly string[]
}

export interface SeriesDefinition {
  name: string
  nameRef?: string
  values: readonly (number | null)[]
  valuesRef?: string
  categories?: readonly string[]
  categoriesRef?: string
  color?: string
}
