// Points between two axes of numbers, with lines or as bubbles.

import type { ChartAxisModel, ChartModel } from '../model'
import { showsLabels } from './cartesian/layout'
import { axisTitles, drawAxisTitles, type AxisTitles } from './axis-titles'
import type { DrawnChart } from './channels'
import { majorGridColor, markerColor, seriesColor, seriesLine } from './looks'
import { composeDataLabel, fmtDataLabel, fmtNum } from './numbers'
import { piecesOf } from './pieces'
import { ChartPen, type ChartInput, type Rect } from './pen'
import { addSeriesLegend, legendColumn, legendRowHeight } from './series-legend'
import { drawPlotRect } from './plot-rect'
import { least, most, ppTicks, round12, shareOf, type Ticks } from './ticks'

interface Point {
  index: number
  x: number
  y: number
}

const DASH = [4, 4]
/** Of the plot's shorter side: the widest bubble. */
const LARGEST_BUBBLE = 0.25
/** Of the highest value. */
const FAR_SHARE = 1 / 6
const WITHOUT_MARKERS = new Set(['line', 'smooth', 'none'])

export function buildScatterNode(chart: ChartInput): DrawnChart | undefined {
  const { model } = chart
  const { series, catAxis, valAxis, scatterStyle = 'lineMarker', bubbleScale = 100 } = model
  const points = series.map(({ values, xValues }) =>
    values.flatMap((y, index): Point | [] => (y === null ? [] : { index, x: xValues?.[index] ?? index + 1, y })),
  )
  const all = points.flat()
  if (all.length === 0) return undefined

  const pen = new ChartPen(chart)
  const { node, labelSize: size } = pen
  const bubble = (LARGEST_BUBBLE * bubbleScale) / 100 / 2
  const hasBubbles = series.some(({ bubbleSizes }) => bubbleSizes)
  const xRange = rangeOf(
    all.map(({ x }) => x),
    catAxis,
    hasBubbles ? bubble : 0,
  )
  const yRange = rangeOf(
    all.map(({ y }) => y),
    valAxis,
    hasBubbles ? bubble : 0,
  )
  const titles = axisTitles(pen, valAxis, catAxis)
  const plot = plotRect(chart, pen, yRange, titles)
  const xOf = (value: number): number => plot.x + plot.w * shareOf(value, xRange)
  const yOf = (value: number): number => plot.y + plot.h * (1 - shareOf(value, yRange))
  drawPlotRect(model, pen, plot)
  drawAxes(pen, model, plot, xRange, yRange)

  const largest = most(series.flatMap(({ bubbleSizes = [] }) => bubbleSizes.map(bubbleSize => Math.abs(bubbleSize ?? 0))))
  const radiusOf = (bubbleSize: number): number => {
    const share = bubbleSize / largest
    return Math.min(plot.w, plot.h) * bubble * (model.bubbleSizeIsWidth ? share : Math.sqrt(share))
  }
  const markerRadius = Math.max(2, pen.px(3))
  const isSmooth = scatterStyle.startsWith('smooth')
  const hasLines = isSmooth || scatterStyle.startsWith('line')
  for (const [at, own] of series.entries()) {
    const { bubbleSizes, marker = !WITHOUT_MARKERS.has(scatterStyle), pointLabels, dataLabels = model.dataLabels } = own
    const ink = seriesColor(model, at)
    for (const point of points[at]!) {
      const [x, y] = [xOf(point.x), yOf(point.y)]
      const bubbleSize = bubbleSizes && largest > 0 ? Math.abs(bubbleSizes[point.index] ?? 0) : undefined
      const r = bubbleSize ? radiusOf(bubbleSize) : markerRadius
      if (bubbleSize === undefined ? marker : bubbleSize > 0)
        node.markers.push({ x, y, r, color: bubbleSizes ? ink : markerColor(model, at) })
      const look = { size: size * 0.9, color: model.dataLabelColor ?? model.textColor ?? '#404040' }
      const named = pointLabels?.[point.index]
      if (named) pen.label(named, x + r + 4, y - size * 0.55, look)
      else if (dataLabels)
        pen.label(composeDataLabel(model, at, point.index, fmtNum(round12(point.y))), x, y - size * 1.3, { ...look, align: 'center' })
    }
    if (bubbleSizes || !hasLines || own.lineHidden) continue
    for (const piece of piecesOf(model, points[at]!, ({ index }) => index)) {
      node.polylines.push({
        points: piece.flatMap(({ x, y }) => [xOf(x), yOf(y)]),
        color: ink,
        ...seriesLine(own, pt => pen.px(pt)),
        ...((isSmooth || own.smooth) && { smooth: true }),
      })
    }
  }
  drawAxisTitles(pen, titles, plot, model.legendPos === 'b' ? legendRowHeight(model, pen) : 0)
  addSeriesLegend(pen, model, plot)
  return node
}

function writtenTick(tick: number, axis: ChartAxisModel | undefined): string {
  return axis?.numFmt ? fmtDataLabel(tick, axis.numFmt) : fmtNum(tick)
}

/** Bubbles need room beyond the outermost values. */
function rangeOf(values: readonly number[], axis: ChartAxisModel | undefined, bubble: number): Ticks {
  const [low, high] = [least(values), most(values)]
  const room = (high - low) * bubble
  const { min, max } = axis ?? {}
  // Dates and the like stand far from 0, and would all lie at the end.
  const nearest = values.reduce((nearer, value) => Math.min(nearer, value), Infinity)
  const isFar = min === undefined && nearest > 0 && high > nearest && high - nearest < high * FAR_SHARE
  const step = isFar ? ppTicks({ from: 0, to: high - nearest, isLegacy: true }).step : 0
  return ppTicks({
    from: min ?? (isFar ? Math.floor(nearest / step) * step : low < 0 ? low - room : low),
    to: max ?? high + room,
    isFromFixed: min !== undefined || isFar,
    isToFixed: max !== undefined,
    isLegacy: true,
  })
}

function plotRect({ model, box }: ChartInput, pen: ChartPen, { ticks }: Ticks, titles: AxisTitles): Rect {
  const { pad, labelSize } = pen
  const { legendPos, valAxis } = model
  const row = legendRowHeight(model, pen)
  const { left, right: beside } = legendColumn(model, pen)
  const x =
    pad +
    left +
    (titles.left?.room ?? 0) +
    pen.widest(
      ticks.map(tick => writtenTick(tick, valAxis)),
      labelSize,
    ) +
    10
  const y = pad + (legendPos === 't' ? row + 4 : 0) + labelSize * 0.6
  const right = box.w - pad - labelSize * 0.7 - beside
  const bottom = box.h - pad - labelSize * 1.5 - (titles.lower?.room ?? 0) - (legendPos === 'b' ? row : 0)
  return { x, y, w: Math.max(right - x, 10), h: Math.max(bottom - y, 10) }
}

/** The lines at the lower ends of both axes are the axes themselves. */
function drawAxes(pen: ChartPen, model: ChartModel, plot: Rect, xRange: Ticks, yRange: Ticks): void {
  const { labelSize: size, labelColor: color, node } = pen
  const { catAxis, valAxis } = model
  const [right, bottom] = [plot.x + plot.w, plot.y + plot.h]
  const grid = (axis: ChartAxisModel | undefined, isFirst: boolean, x1: number, y1: number, x2: number, y2: number): void => {
    const lineColor = majorGridColor(axis, model)
    if (lineColor && !isFirst) node.gridLines.push({ x1, y1, x2, y2, color: lineColor, ...(axis?.gridDash && { dash: DASH }) })
  }
  for (const [index, tick] of yRange.ticks.entries()) {
    const y = plot.y + plot.h * (1 - shareOf(tick, yRange))
    grid(valAxis, index === 0, plot.x, y, right, y)
    if (showsLabels(valAxis)) pen.label(writtenTick(tick, valAxis), plot.x - 6, y - size * 0.55, { size, color, align: 'right' })
  }
  for (const [index, tick] of xRange.ticks.entries()) {
    const x = plot.x + plot.w * shareOf(tick, xRange)
    grid(catAxis, index === 0, x, plot.y, x, bottom)
    if (showsLabels(catAxis))
      pen.label(writtenTick(tick, catAxis), x, bottom + size * 0.35, { size, color: catAxis?.labelColor ?? color, align: 'center' })
  }
  pen.axisLine(plot.x, bottom, right, bottom)
  pen.axisLine(plot.x, plot.y, plot.x, bottom)
}
