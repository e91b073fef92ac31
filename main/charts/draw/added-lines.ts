// Trend lines and error bars.

import type { ChartModel, ChartTrendLine } from '../model'
import { dashArray, seriesColor } from './looks'
import type { ChartPen, Rect } from './pen'

export interface Point {
  x: number
  y: number
}

const SAMPLES = 48
const HIGHEST_ORDER = 6
const TREND_PT = 1.5
/** Of a bar's cap, to either side. */
const CAP_PT = 3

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
    const { color = seriesColor(model, index), widthPt = TREND_PT, dash } = line
    const widthPx = Math.max(1, pen.px(widthPt))
    const trend = trendOf(line, points).flatMap(toPixels)
    if (trend.length < 4 || !trend.every(Number.isFinite)) continue
    pen.node.polylines.push({ points: trend, color, widthPx, ...(dash && { dash: dashArray(dash, widthPx) }) })
  }
}

export function trendOf({ kind, order, forward, backward }: ChartTrendLine, points: readonly Point[]): Point[] {
  if (kind === 'movingAvg') {
    return points.slice(order - 1).map(({ x }, at) => ({ x, y: points.slice(at, at + order).reduce((sum, { y }) => sum + y, 0) / order }))
  }
  const degree = kind === 'poly' ? Math.min(Math.max(order, 1), HIGHEST_ORDER) : 1
  const [hasLogX, hasLogY] = [kind === 'log' || kind === 'power', kind === 'exp' || kind === 'power']
  const powersOf = (x: number): number[] => Array.from({ length: degree + 1 }, (_, power) => (hasLogX ? Math.log(x) : x) ** power)
  const used = points.filter(({ x, y }) => (!hasLogX || x > 0) && (!hasLogY || y > 0))
  const factors = leastSquares(
    used.map(({ x }) => powersOf(x)),
    used.map(({ y }) => (hasLogY ? Math.log(y) : y)),
  )
  if (!factors) return []
  const valueAt = (x: number): number => {
    const sum = powersOf(x).reduce((total, power, at) => total + power * factors[at]!, 0)
    return hasLogY ? Math.exp(sum) : sum
  }
  const [from, to] = [Math.min(...used.map(({ x }) => x)) - backward, Math.max(...used.map(({ x }) => x)) + forward]
  const count = kind === 'linear' ? 1 : SAMPLES
  return Array.from({ length: count + 1 }, (_, at) => {
    const x = from + ((to - from) * at) / count
    return { x, y: valueAt(x) }
  })
}

/** The factors of each column that come closest to the values. Nothing where there are too few of them. */
function leastSquares(rows: readonly (readonly number[])[], values: readonly number[]): number[] | undefined {
  const size = rows[0]?.length ?? 0
  if (rows.length < size || size === 0) return undefined
  const sumOf = (product: (row: readonly number[], at: number) => number): number =>
    rows.reduce((sum, row, at) => sum + product(row, at), 0)
  const matrix = Array.from({ length: size }, (_, i) => [
    ...Array.from({ length: size }, (__, j) => sumOf(row => row[i]! * row[j]!)),
    sumOf((row, at) => row[i]! * values[at]!),
  ])
  for (let column = 0; column < size; column++) {
    const rest = matrix.slice(column).toSorted((a, b) => Math.abs(b[column]!) - Math.abs(a[column]!))
    matrix.splice(column, rest.length, ...rest)
    const pivot = matrix[column]!
    if (Math.abs(pivot[column]!) < Number.EPSILON) return undefined
    for (const [at, row] of matrix.entries()) {
      if (at === column) continue
      const factor = row[column]! / pivot[column]!
      for (let cell = column; cell <= size; cell++) row[cell]! -= factor * pivot[cell]!
    }
  }
  return matrix.map((row, at) => row[size]! / row[at]!)
}
