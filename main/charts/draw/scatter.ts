// Points between two axes of numbers, with lines or as bubbles.

import type { ChartAxisModel } from '../model'
import { drawFrame } from './cartesian/frame'
import { valueScale } from './cartesian/scales'
import type { DrawnChart } from './channels'
import { legendOf } from './legend'
import { ChartPen, type ChartInput } from './pen'
import { drawPoints, pointsOf, type SeriesPoint } from './points'
import type { Point } from './trends'
import { boundsOf, least, most, ppTicks, type Ticks } from './ticks'

/** A share of the plot's shorter side: the widest bubble. */
const LARGEST_BUBBLE = 0.25
/** A share of the highest value. */
const FAR_SHARE = 1 / 6

/**
 * Works out both scales before the frame, since the frame needs them, and places points after it,
 * since the plot's rectangle comes from the frame. Without a single point the result is undefined.
 */
export function buildScatterNode(chart: ChartInput): DrawnChart | undefined {
  const { model } = chart
  const { series, catAxis, valAxis, bubbleScale = 100 } = model
  const points = series.map(pointsOf)
  const all = points.flat()
  if (all.length === 0) return undefined

  const pen = new ChartPen(chart)
  const { node, labelSize: size, labelColor } = pen
  // The radius of the largest bubble as a share of the plot's shorter side: at a scale of 100 it
  // is 0.25 / 2 = 0.125, at 200 it is 0.25.
  const bubble = (LARGEST_BUBBLE * bubbleScale) / 100 / 2
  const room = series.some(({ bubbleSizes }) => bubbleSizes) ? bubble : 0
  const scale = (values: readonly number[], axis: ChartAxisModel | undefined, other: ChartAxisModel | undefined) =>
    valueScale(rangeOf(values, axis, room), axis, other, { size, color: axis?.labelColor ?? labelColor, bold: axis?.labelBold })
  const across = scale(
    all.map(({ x }) => x),
    catAxis,
    valAxis,
  )
  const upright = scale(
    all.map(({ y }) => y),
    valAxis,
    catAxis,
  )
  const legend = legendOf(model, pen)
  const plot = drawFrame(model, pen, legend, { x: across, y: upright })
  // Shares grow upwards but y grows downwards, so the upright share is taken from 1.
  const placeOf = ({ x, y }: Point): [number, number] => [plot.x + plot.w * across.shareOf(x), plot.y + plot.h * (1 - upright.shareOf(y))]

  const largest = most(series.flatMap(({ bubbleSizes = [] }) => bubbleSizes.map(bubbleSize => Math.abs(bubbleSize ?? 0))))
  const radiusOf = (bubbleSize: number): number => {
    const share = bubbleSize / largest
    // By default the area follows the size, so a quarter of the largest size gets half the radius;
    // when sizes are widths it gets a quarter.
    return Math.min(plot.w, plot.h) * bubble * (model.bubbleSizeIsWidth ? share : Math.sqrt(share))
  }
  for (const [at, { bubbleSizes }] of series.entries()) {
    const sizeOf = ({ index }: SeriesPoint): number => Math.abs(bubbleSizes?.[index] ?? 0)
    // Without a positive size no radius is passed, which also keeps radiusOf from dividing by 0.
    drawPoints(pen, model, at, points[at]!, placeOf, plot, bubbleSizes && largest > 0 ? point => radiusOf(sizeOf(point)) : undefined)
  }
  legend.draw(plot)
  return node
}

/** Bubbles need room beyond the outermost values. */
function rangeOf(values: readonly number[], axis: ChartAxisModel | undefined, bubble: number): Ticks {
  const [low, high] = [least(values), most(values)]
  const room = (high - low) * bubble
  // Dates and the like stand far from 0, and would all lie at the end.
  const nearest = values.reduce((nearer, value) => Math.min(nearer, value), Infinity)
  // With values from 90 to 100 the span of 10 is below 100 / 6, so the axis starts near 90; from
  // 50 to 100 it does not. A fixed minimum or a logarithmic axis rules this out, and so do equal
  // values, which have no span to take a step from.
  const isFar = axis?.min === undefined && !axis?.logBase && nearest > 0 && high > nearest && high - nearest < high * FAR_SHARE
  const step = isFar ? ppTicks({ from: 0, to: high - nearest, isLegacy: true }).step : 0
  // Room is added above the highest value, but below the lowest one just when that is negative, so
  // bubbles near 0 do not pull the axis below it. A far start is rounded down to a whole step.
  return ppTicks({
    ...boundsOf([...values, high + room, ...(low < 0 ? [low - room] : [])], axis),
    ...(isFar && { from: Math.floor(nearest / step) * step, isFromFixed: true }),
    isLegacy: true,
  })
}
