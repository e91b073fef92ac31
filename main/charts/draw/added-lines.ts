// Trend lines and error bars.

import type { ChartModel, ChartTrendLine } from '../model'
import { dashArray, seriesColor } from './looks'
import type { ChartPen, Rect } from './pen'
import { trendOf, type Point } from './trends'

const TREND_PT = 1.5
/** The length of a bar's cap, to either side. */
const CAP_PT = 3
/** Between a trend and what is written of it, in sizes of the letters. */
const ABOVE_TREND = 0.4
const LINE = 1.25

/** `points` are those of the series as it measures them, and `toPixels` places them. Bars end with the plot. */
export function drawAddedLines(
  pen: ChartPen,
  model: ChartModel,
  index: number,
  points: readonly (Point & { index: number })[],
  toPixels: (point: Point) => [x: number, y: number],
  plot: Rect,
): void {
  const { trendLines = [], errorBars = [] } = model.series[index]!
  for (const { isAcross, plus, minus, hasCaps, color = '#000000', widthPt = 0.75 } of errorBars) {
    const cap = hasCaps ? pen.px(CAP_PT) : 0
    for (const { index: at, x, y } of points) {
      for (const length of [plus[at] ?? 0, -(minus[at] ?? 0)]) {
        if (length === 0) continue
        const [x1, y1] = toPixels({ x, y })
        const [endX, endY] = toPixels(isAcross ? { x: x + length, y } : { x, y: y + length })
        const x2 = Math.min(Math.max(endX, plot.x), plot.x + plot.w)
        const y2 = Math.min(Math.max(endY, plot.y), plot.y + plot.h)
        pen.axisLine(x1, y1, x2, y2, color, pen.px(widthPt))
        if (cap === 0) continue
        const [dx, dy] = Math.abs(x2 - x1) > Math.abs(y2 - y1) ? [0, cap] : [cap, 0]
        pen.axisLine(x2 - dx, y2 - dy, x2 + dx, y2 + dy, color, pen.px(widthPt))
      }
    }
  }
  for (const line of trendLines) {
    const { points: found, formulas } = trendOf(line, points)
    const trend = found.flatMap(toPixels)
    if (trend.length < 4 || !trend.every(Number.isFinite)) continue
    pen.node.polylines.push({ points: trend, ...trendLook(model, index, line, pen) })
    writeFormulas(pen, model, formulas, trend, plot)
  }
}

export function trendLook(model: ChartModel, index: number, { color, widthPt = TREND_PT, dash }: ChartTrendLine, pen: ChartPen) {
  const widthPx = Math.max(1, pen.px(widthPt))
  return { color: color ?? seriesColor(model, index), widthPx, ...(dash && { dash: dashArray(dash, widthPx) }) }
}

/** Over the end of their line, within the plot. */
function writeFormulas(pen: ChartPen, model: ChartModel, formulas: readonly string[], trend: readonly number[], plot: Rect): void {
  const size = pen.labelSize * 0.9
  const [x, y] = trend.slice(-2) as [number, number]
  const [width, height] = [pen.widest(formulas, size), formulas.length * size * LINE]
  const left = Math.max(Math.min(x, plot.x + plot.w) - width, plot.x)
  const top = Math.max(Math.min(y, plot.y + plot.h) - height - size * ABOVE_TREND, plot.y)
  for (const [at, text] of formulas.entries()) {
    pen.label(text, left, top + at * size * LINE, { size, color: model.dataLabelColor ?? model.textColor ?? '#404040' })
  }
}
