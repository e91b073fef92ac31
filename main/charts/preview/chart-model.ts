// What a chart shows, as far as a preview needs it. Colours are six hexadecimal digits.

export type ChartKind = 'bar' | 'line' | 'pie' | 'area' | 'scatter' | 'bubble' | 'other'

export interface ChartModel {
  partPath: string
  kind: ChartKind
  /** Bars that run sideways. */
  horizontal?: true
  grouping?: 'stacked' | 'percentStacked'
  markers?: true
  title?: string
  categories: string[]
  series: ChartSeries[]
  /** For series and points without a colour of their own. */
  palette?: string[]
  widthPx?: number
  heightPx?: number
}

export interface ChartSeries {
  name?: string
  values: (number | null)[]
  color?: string
  pointColors?: (string | null)[]
  xValues?: (number | null)[]
  sizes?: (number | null)[]
  /** Joins the points of a scatter chart. */
  line?: true
}
