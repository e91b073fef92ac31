// What a chart part shows, as far as it is drawn and edited. Values that a chart lacks are null, so that lists keep their
// positions. Percentages are whole numbers.

import type { Fill } from '../office-graphics/paints'
import type { ChartKind } from './kinds'

/** What labels show, and how. */
export interface ChartLabels {
  /** Slices show their shares instead of their values. */
  dataLabelsPct?: true
  /** Slices show both. */
  dataLabelAddsPct?: true
  dataLabelSerName?: true
  dataLabelCatName?: true
  dataLabelNoValue?: true
  /** Where the labels of bars and slices stand, when the chart says so. */
  dataLabelPlace?: LabelPlace
  /** The place of the labels at lines and points; to the right where nothing is said. */
  pointLabelPlace?: PointLabelPlace
  dataLabelPt?: number
  dataLabelBold?: true
  dataLabelColor?: string
  /** Of the boxes behind them. */
  dataLabelFill?: string
}

export interface ChartModel extends ChartLabels {
  kind: ChartKind
  categories: string[]
  series: ChartSeriesModel[]
  /** Days that the categories stand for, where the axis has room for those between them. */
  dates?: ChartDates
  /** The outer level of labels that have two, by the category where each begins. */
  categoryGroups?: { label: string; start: number }[]

  pseudo3D?: true
  rotXDeg?: number
  bar3D?: ChartView & { depthPct: number }
  area3D?: ChartView
  /** "clustered", "stacked", "percentStacked" or "standard". */
  grouping?: string
  barDir?: 'bar' | 'col'
  gapWidthPct?: number
  overlapPct?: number
  holePct?: number
  firstSliceAngDeg?: number
  /** Set only where a pie paints all slices alike. */
  varyColors?: false
  scatterStyle?: string
  bubbleScale?: number
  bubbleSizeIsWidth?: true
  radarStyle?: 'filled' | 'marker' | 'standard'
  /** What joins the prices of a day, or the lines of a chart. */
  stock?: { hiLowLines?: ChartLineLook; upDownBars: boolean; gapWidthPct?: number; upColor?: string; downColor?: string }
  sunburst?: { levels: string[][]; sizes: (number | null)[]; pointColors?: (string | null)[] }

  /** The numbers below the plot. */
  dataTable?: { hasKeys: boolean; hasLines: boolean }
  /** How lines pass over missing values. Without it they are broken there. */
  blanks?: 'zero' | 'span'

  /** Without it there is no legend. */
  legendPos?: string
  legendOverlay?: true
  legendLayout?: LegendLayout
  legendPt?: number
  legendBold?: true
  legendColor?: string
  legendRtl?: true
  legendFill?: Fill
  legendBorder?: ChartBorder
  /** Series, or slices of a pie, that somebody took out of the legend. */
  unlisted?: number[]

  /** Fractions of the chart's area. */
  plotLayout?: { x: number; y: number; w: number; h: number }
  plotFill?: Fill
  plotBorder?: ChartBorder
  bgFill?: Fill
  border?: ChartBorder
  /** The chart says that it has no border: others get one where programs draw it by themselves. */
  isBorderless?: true
  /** The six accents, where the theme has them all. */
  themePalette?: string[]
  /** What texts look like that say nothing of themselves. */
  defaultTextPt?: number
  textColor?: string
  textFont?: string

  title?: string
  /** The cell that holds it. */
  titleRef?: string
  titleOverlay?: true
  /** The upper left corner of the title, where somebody has moved it: in fractions of the chart's area. */
  titlePlace?: { x: number; y: number }
  titlePt?: number
  titleBold?: boolean
  titleItalic?: true
  titleColor?: string

  dataLabels?: true
  dataLabelFmt?: string

  catAxis?: ChartAxisModel
  valAxis?: ChartAxisModel
  valAxis2?: ChartAxisModel
  /** The axis of points beside columns, from left to right. Without one they stand at the numbers of the categories. */
  pointAxis?: ChartAxisModel

  hasStylePart?: true
  /** Cells of hidden rows and columns count, too. */
  showsHidden?: true
  /** What somebody has drawn onto the chart. */
  userShapes?: ChartUserShape[]
}

/** How a solid chart is seen. */
export interface ChartView {
  rotX: number
  rotY: number
  /** Its front is not turned: only what lies behind it runs up and to the right. */
  rAngAx: boolean
  gapDepthPct: number
  serAxLabels: boolean
}

/** In the middle, at either end inside, or behind the end. */
export type PointLabelPlace = 'ctr' | 'l' | 'r' | 't' | 'b'
export type LabelPlace = 'ctr' | 'inBase' | 'inEnd' | 'outEnd'

export interface ChartSeriesModel {
  values: (number | null)[]
  /** The place of the series among all of its part, where that is another than here. */
  partIndex?: number
  /** Only for who asks: the cells that it shows, as formulas name them, and the format that the part remembers of its values. */
  nameRef?: string
  valuesRef?: string
  categoriesRef?: string
  valuesFormat?: string
  /** Its values are written in percent. */
  areShares?: true
  /** The kind of the series' own plot, where a chart has several. */
  plotKind?: ChartKind
  paletteIdx?: number
  secondaryAxis?: true
  fromStock?: true
  xValues?: (number | null)[]
  /** Where these are dates. */
  xDateFormat?: string
  bubbleSizes?: (number | null)[]
  name?: string
  /** Transparent where the series only holds up those that are stacked on it. */
  color?: string
  /** What fills its columns, where that is more than one colour. */
  fill?: Fill
  /** Around columns, areas and slices. */
  border?: ChartBorder
  pointBorders?: (ChartBorder | null)[]
  /** Where its markers have another. */
  markerColor?: string
  markerShape?: MarkerShape
  markerSizePt?: number
  trendLines?: ChartTrendLine[]
  errorBars?: ChartErrorBars[]
  smooth?: true
  /** Where a point's label is another than those of its series. */
  pointLabels?: (PointLabel | null)[]
  /** Where its labels are others than the chart's. */
  ownLabels?: ChartLabels
  /** Where a point's label looks otherwise than those of its series. */
  pointLabelLooks?: (ChartLabels | null)[]
  /** The format of the numbers in its labels, where that is another than the chart's. */
  labelFormat?: string
  dash?: string
  lineWidthPt?: number
  /** Only markers are drawn. */
  lineHidden?: true
  /** Series of charts that are drawn from their own kind of part have none. */
  dataLabels?: boolean
  marker?: boolean
  explosionPct?: number
  pointColors?: (string | null)[]
  pointExplosionPct?: (number | null)[]
}

/** Whether there is one, or what somebody has written there, with words that the chart fills in. */
export type PointLabel = boolean | readonly (string | { field: LabelField })[]
export type LabelField = 'value' | 'category' | 'series' | 'share' | 'place' | 'size'

export type MarkerShape = 'circle' | 'dash' | 'diamond' | 'dot' | 'plus' | 'square' | 'star' | 'triangle' | 'x'

export type TrendKind = 'exp' | 'linear' | 'log' | 'movingAvg' | 'poly' | 'power'

/** What a line says of itself; transparent where somebody has made it invisible. */
export interface ChartLineLook {
  color?: string
  widthPt?: number
  dash?: string
}

export interface ChartTrendLine extends ChartLineLook {
  kind: TrendKind
  /** The order of a polynomial, or how many values an average is taken of. */
  order: number
  /** How far it goes on beyond the values, in categories. */
  forward: number
  backward: number
  /** Where it has another than that of its kind. */
  name?: string
  showsFormula?: true
  /** How close it comes to the values. */
  showsCloseness?: true
  /** The format of the numbers in both. */
  format?: string
  /** What somebody has written in their place. */
  formula?: string
}

/** Lengths on either side of each value. */
export interface ChartErrorBars extends ChartLineLook {
  isAcross: boolean
  plus: readonly (number | null)[]
  minus: readonly (number | null)[]
  hasCaps: boolean
}

export interface ChartDates {
  serials: readonly number[]
  /** What one place on the axis stands for. */
  unit: TimeUnit
  format: string
  /** Between labels. */
  step?: { by: number; unit: TimeUnit }
}

export type TimeUnit = 'days' | 'months' | 'years'

export interface ChartAxisModel {
  hidden?: true
  min?: number
  max?: number
  reversed?: true
  tickLblHidden?: true
  /** The labels keep to an edge of the plot, even where the axis crosses it elsewhere. */
  tickLblLow?: true
  tickLblHigh?: true
  /** Where it stands on the other axis: at an end or a value; at 0 otherwise. Categories count from 1. */
  crosses?: 'min' | 'max' | number
  /** Each step multiplies by so much. */
  logBase?: number
  labelColor?: string
  labelSizePt?: number
  labelBold?: true
  /** The labels have a baseline far below the chart: they are not drawn. */
  tickLblGarbage?: true
  labelRotDeg?: number
  numFmt?: string
  lineColor?: string
  lineHidden?: true
  gridColor?: string
  gridColorAuto?: true
  gridDash?: true
  gridDashVal?: string
  gridWidthEmu?: number
  minorGridColor?: string
  minorGridWidthEmu?: number
  minorGridAuto?: true
  majorUnit?: number
  minorUnit?: number
  /** The short lines at its marks, which point away from the plot where it says nothing. */
  ticks?: 'in' | 'cross' | 'none'
  /** Between those: without any where it says nothing. */
  minorTicks?: 'in' | 'out' | 'cross'
  /** What the labels count in, such as thousands. */
  unit?: number
  /** What the chart writes of that, if at all; empty where it leaves the words to the program. */
  unitLabel?: string
  tickLblSkip?: number
  tickMarkSkip?: number
  title?: string
  titleOverlay?: true
  /** The upper left corner of the title, where somebody has moved it: in fractions of the chart's area. */
  titlePlace?: { x: number; y: number }
  /** Beside an axis that stands upright it is not turned. */
  titleIsLevel?: true
  titleSizePt?: number
  /** Without it they are. */
  titleBold?: boolean
  titleItalic?: true
  titleColor?: string
  isDate?: true
  /** A value axis that stands on the first category instead of before it, as those of areas do. */
  standsOnCategory?: true
}

export interface LegendLayout {
  x?: number
  xMode?: 'edge' | 'factor'
  y?: number
  yMode?: 'edge' | 'factor'
  w?: number
  h?: number
}

export interface ChartBorder {
  color: string
  widthEmu: number
}

/** In fractions of the chart's area, and so many EMU from there. */
export interface ChartSpot {
  x: number
  y: number
  dx?: number
  dy?: number
}

export interface ChartUserShape {
  kind: 'box' | 'ellipse' | 'line'
  /** The upper left corner of the drawing, and the one opposite. Lines run from one to the other, unless they are mirrored. */
  from: ChartSpot
  to: ChartSpot
  flipX?: true
  flipY?: true
  turnDeg?: number
  fill?: string
  line?: { color: string; widthEmu: number; dash?: string; startsWithArrow?: true; endsWithArrow?: true }
  picture?: Fill
  text?: ChartWriting
}

export interface ChartWriting {
  paragraphs: {
    align?: 'ctr' | 'r'
    runs: { text: string; sizePt?: number; bold?: true; italic?: true; color?: string }[]
  }[]
  anchor?: 'ctr' | 'b'
  isOneLine?: true
  /** From the left, around the box. */
  insetsEmu: [number, number, number, number]
}
