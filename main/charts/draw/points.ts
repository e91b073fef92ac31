// Points at places of their own, with what joins and names them.

import type { ChartModel, ChartSeriesModel } from '../model'
import { drawAddedLines } from './added-lines'
import { addMarker, besidePoint, hasMarkers } from './markers'
import { seriesColor, seriesLine } from './looks'
import { labelAt, labelsOf } from './numbers'
import { piecesOf } from './pieces'
import type { ChartPen, Rect } from './pen'
import type { Point } from './trends'

export interface SeriesPoint extends Point {
  /** Among the values of its series. */
  index: number
}

/** Those without a place stand one after the other. */
export function pointsOf({ values, xValues }: ChartSeriesModel): SeriesPoint[] {
  // `[4, null, 6]` gives x 1 and 3: places count the missing values, too, and `index` keeps the
  // gap that later breaks the line.
  return values.flatMap((y, index): SeriesPoint | [] => (y === null ? [] : { index, x: xValues?.[index] ?? index + 1, y }))
}

/** Bubbles have a radius for each point. */
export function drawPoints(
  pen: ChartPen,
  model: ChartModel,
  at: number,
  points: readonly SeriesPoint[],
  placeOf: (point: Point) => [x: number, y: number],
  plot: Rect,
  radiusOf?: (point: SeriesPoint) => number,
): void {
  const own = model.series[at]!
  const { node, labelSize: size } = pen
  const { scatterStyle = 'lineMarker' } = model
  const isSmooth = scatterStyle.startsWith('smooth')
  const color = seriesColor(model, at)
  // `isInside` also sets the clip of the chart when a point lies beyond the plot. Such points lose
  // their marker and label but stay in `points`, so lines still run towards them and end at the
  // edge.
  const seen = points.filter(point => pen.isInside(...placeOf(point), plot))
  for (const point of seen) {
    const [x, y] = placeOf(point)
    const radius = radiusOf?.(point)
    if (radius) node.markers.push({ x, y, r: radius, color, ...pen.look({ border: own.border }) })
    const { dataLabelPt, dataLabelColor, dataLabelBold: bold, dataLabelFill: fill, pointLabelPlace } = labelsOf(model, at, point.index)
    const look = {
      size: dataLabelPt === undefined ? size * 0.9 : pen.px(dataLabelPt),
      color: dataLabelColor ?? model.textColor ?? '#404040',
      bold,
      fill,
    }
    // Without a radius, or with one of 0, the label keeps a distance of 3 points, and at least 2
    // pixels.
    const label = besidePoint(pointLabelPlace, [x, y], radius || Math.max(2, pen.px(3)), size)
    pen.label(labelAt(model, at, point.index), label.x, label.y, { ...look, align: label.align })
  }
  // Bubbles are not joined; in smooth styles and those beginning with `line` the points are,
  // unless the series hides its line.
  const hasLines = !own.bubbleSizes && !own.lineHidden && (isSmooth || scatterStyle.startsWith('line'))
  // The index, not x, tells where values are missing, since x may have any spacing.
  for (const piece of hasLines ? piecesOf(model, points, ({ index }) => index) : []) {
    node.polylines.push({
      points: piece.flatMap(placeOf),
      color,
      ...seriesLine(own, pt => pen.px(pt)),
      ...((isSmooth || own.smooth) && { smooth: true }),
    })
  }
  for (const point of hasMarkers(model, own) && !own.bubbleSizes ? seen : []) addMarker(pen, model, at, ...placeOf(point))
  drawAddedLines(pen, model, at, points, placeOf, plot)
}
