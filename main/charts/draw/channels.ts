// A drawn chart: flat lists of what to paint. Lengths are pixels from the upper left corner of the chart's box; later entries of a
// list lie over earlier ones.

import type { MarkerShape } from '../model'
import type { RenderFill } from '../../office-graphics/paints'

export interface DrawnChart {
  box: ChartBox
  /** The font of all texts. */
  fontFamily: string
  gridLines: ChartLine[]
  axisLines: ChartLine[]
  labels: ChartLabel[]
  /** Areas and lines end there, where values lie beyond the bounds of their axis. */
  clip?: ChartPlace
  /** Behind the columns. */
  areas: ChartPolyline[]
  bars: ChartRect[]
  polylines: ChartPolyline[]
  markers: ChartMarker[]
  /** Around the legend, mostly without fill and border. */
  legendBox?: ChartRect
  /** The colours of the legend. */
  swatches: ChartRect[]
  /** The slices of pies, doughnuts and sunbursts. */
  wedges?: ChartWedge[]
  /** Faces of what is drawn with depth. */
  paths?: ChartPath[]
  /** Only where the plot has a fill or border. */
  plotRect?: ChartPlotRect
  bgFill?: RenderFill
  border?: ChartOutline
  /** Over all else, one after the other. */
  over?: DrawnChart[]
}

export interface ChartBox {
  w: number
  h: number
}

export interface ChartPlace extends ChartBox {
  x: number
  y: number
}

export interface ChartLine {
  x1: number
  y1: number
  x2: number
  y2: number
  color: string
  /** Axis lines always have one; a hairline without. */
  widthPx?: number
  dash?: number[]
}

export interface ChartLabel {
  text: string
  /** The upper left corner of the text before it is turned, and the point that it is turned about. */
  x: number
  y: number
  fontSizePx: number
  color: string
  bold?: boolean
  italic?: true
  rotationDeg?: number
}

export interface ChartRect {
  x: number
  y: number
  w: number
  h: number
  color: string
  /** In place of the colour. */
  fill?: RenderFill
  border?: ChartOutline
  /** About its middle, after it is mirrored there. */
  rotationDeg?: number
  flipX?: true
  flipY?: true
}

export interface ChartOutline {
  color: string
  widthPx: number
}

export interface ChartPolyline {
  /** x and y in turn. */
  points: number[]
  color: string
  widthPx: number
  closed?: true
  fill?: string
  smooth?: true
  dash?: number[]
}

export interface ChartMarker {
  x: number
  y: number
  r: number
  color: string
  /** A circle without one. */
  shape?: MarkerShape
  /** The outline of circles. */
  border?: ChartOutline
}

/** A sector of a ring; angles run clockwise from the right. */
export interface ChartWedge {
  cx: number
  cy: number
  outerR: number
  innerR: number
  startDeg: number
  sweepDeg: number
  color: string
  border?: ChartOutline
}

export interface ChartPath {
  d: string
  fill: string
  stroke?: string
  /** Moves the whole path down. */
  dy?: number
}

export interface ChartPlotRect {
  x: number
  y: number
  w: number
  h: number
  borderColor?: string
  borderWidthPx?: number
  fill?: RenderFill
}
