// Where the plot of a chart with categories stands, and which pixels its values mean.

import type { ChartAxisModel, ChartModel } from '../../model'
import { axisTitle, type AxisTitle } from '../axis-titles'
import { fmtDataLabel, fmtNum } from '../numbers'
import type { ChartPen, Rect } from '../pen'
import { legendColumn, legendRowHeight } from '../series-legend'
import { clampTo, least, most, ppTicks, shareOf, type Ticks } from '../ticks'
import { DEFAULT_GAP_PCT } from '../bar-slots'
import { fitCategoryLabels, type CategoryLabels } from './category-labels'
import type { PlottedSeries } from './plotted-series'

/** What an axis shows, and the room that it takes. */
export interface AxisLook {
  range: Ticks
  texts: readonly string[]
  size: number
  color: string
  /**
   * What the texts take, 0 for hidden labels of the first axis; the title's room and the gap come
   * on top.
   */
  width: number
  title: AxisTitle | undefined
}

export interface CartesianLayout {
  plot: Rect
  first: AxisLook
  second: AxisLook | undefined
  categories: CategoryLabels
  categoryTitle: AxisTitle | undefined
  /** How far columns reach back, in charts with depth but no angles of view. */
  depth: number
  slot: number
  /** Labels hang at the zero line instead of the lower edge. */
  hangsAtZero: boolean
  legend: { column: number; /** What it takes below the plot. */ below: number }
  /** The left edge of a category's slot. */
  slotX: (category: number) => number
  yOf: (value: number, isSecond?: boolean) => number
  /** Of the line that columns stand on. */
  zeroY: number
}

const GAP = 0.95

/**
 * Settles the columns beside the plot first, then fits the category labels provisionally to learn
 * the height below, and at last fits them again to the final plot, whose width depth or a place by
 * hand may have changed.
 */
export function layoutCartesian(model: ChartModel, pen: ChartPen, series: PlottedSeries): CartesianLayout {
  const { legendPos, legendOverlay, valAxis, valAxis2, catAxis, categoryGroups, plotLayout: manual, pseudo3D } = model
  const { labelSize, catLabelSize, pad, node } = pen
  const { box } = node
  // An interval gets at least 1.75 label sizes of height: 210 pixels at size 12 allow 10, 84 allow
  // 4. The limit stays between 3 and 10, however low or high the chart is.
  const maxIntervals = Math.max(3, Math.min(10, Math.floor(box.h / (labelSize * 1.75))))
  const first = firstAxis(model, pen, ppTicks({ ...series.firstRange(), maxIntervals, majorUnit: valAxis?.majorUnit }), series.isPercent)
  const second = series.secondValues.length > 0 ? secondAxis(model, pen, series.secondValues, maxIntervals) : undefined

  const legendRow = legendOverlay ? 0 : legendRowHeight(model, pen)
  const column = legendColumn(model, pen)
  const legend = { below: legendPos === 'b' ? legendRow : 0, column: column.width }
  const hasValueRoom = hasRoom(valAxis)
  const hasCategoryRoom = hasRoom(catAxis)
  const left = pad + column.left + (first.title?.room ?? 0) + first.width + (hasValueRoom ? labelSize * GAP : 6)
  const top = pad + (legendPos === 't' && legendRow > 0 ? legendRow + 4 : 0) + (hasValueRoom ? labelSize * 0.6 : 0)
  // The second axis brings its labels, its title and 10 pixels of gap; without one, 0.7 label
  // sizes stay free on the right.
  const beside = second ? second.width + (second.title?.room ?? 0) + 10 : labelSize * 0.7
  const right = box.w - pad - beside - column.right

  const count = Math.max(model.categories.length, 1)
  const roomOf = (width: number): number => Math.max(width, 10) / count
  const provisional = fitCategoryLabels(model, pen, roomOf(right - left))
  const crossesZero = first.range.min < 0 && first.range.max > 0
  // Names hang at zero only if they are level and nothing holds them at the lower edge. The list
  // below then reserves 0.6 label sizes instead of their height.
  const hangsAtZero =
    crossesZero && hasCategoryRoom && !catAxis?.tickLblLow && provisional.angleDeg === 0 && !categoryGroups && !manual && !pseudo3D
  const categoryTitle = axisTitle(catAxis, pen, catLabelSize, pen.catLabelColor, 0.4)
  const below = [
    hasCategoryRoom && !hangsAtZero ? provisional.height : 0,
    hangsAtZero ? labelSize * 0.6 : 0,
    categoryGroups && hasCategoryRoom ? catLabelSize * 1.5 : 0,
    categoryTitle?.room ?? 0,
    legend.below,
  ]
  const bottom = box.h - pad - below.reduce((sum, height) => sum + height, 0)
  const whole = manual
    ? { x: manual.x * box.w, y: manual.y * box.h, w: manual.w * box.w, h: manual.h * box.h }
    : { x: left, y: top, w: right - left, h: bottom - top }
  const outer = { ...whole, w: Math.max(whole.w, 10), h: Math.max(whole.h, 10) }
  const depth = depthOf(model, series, outer)
  // Depth is taken off once at the left and at the top and twice at the right: a depth of 10 turns
  // 300 by 200 into 270 by 190, starting 10 further right and down.
  const plot = { x: outer.x + depth, y: outer.y + depth, w: outer.w - 3 * depth, h: outer.h - depth }

  // The first and the last category stand at the edges of the plot.
  const isEdged = valAxis?.standsOnCategory === true && count > 1 && series.ofKind('bar').length === 0
  // With 5 categories on 400 pixels a slot is 100 wide when edged and 80 otherwise. isEdged asks
  // for more than one category, which keeps the divisor above zero.
  const slot = plot.w / (isEdged ? count - 1 : count)
  const yOf = (value: number, isSecond = false): number => {
    const axis = isSecond ? valAxis2 : valAxis
    // The second range exists only if the series have second values, so isSecond must not be
    // passed without them.
    const share = shareOf(value, isSecond ? second!.range : first.range)
    return plot.y + plot.h * (axis?.reversed ? share : 1 - share)
  }
  return {
    plot,
    first,
    second,
    categories: fitCategoryLabels(model, pen, roomOf(plot.w)),
    categoryTitle,
    depth,
    slot,
    hangsAtZero,
    legend,
    // When edged, half a slot to the left puts the middle of the first slot on the plot's edge;
    // reversed categories count from the right.
    slotX: category => plot.x + ((catAxis?.reversed ? count - 1 - category : category) - (isEdged ? 0.5 : 0)) * slot,
    yOf,
    zeroY: depth > 0 ? plot.y + plot.h : yOf(clampTo(0, first.range)),
  }
}

/** Hidden labels take no room; those that cannot be drawn do. */
function hasRoom(axis: ChartAxisModel | undefined): boolean {
  return !axis?.hidden && !axis?.tickLblHidden
}

export function showsLabels(axis: ChartAxisModel | undefined): boolean {
  return hasRoom(axis) && !axis?.tickLblGarbage
}

function firstAxis({ valAxis }: ChartModel, pen: ChartPen, range: Ticks, isPercent: boolean): AxisLook {
  const { labelSize: size, labelColor: color } = pen
  const text = (tick: number): string =>
    isPercent ? `${fmtNum(tick)}%` : valAxis?.numFmt ? fmtDataLabel(tick, valAxis.numFmt) : fmtNum(tick)
  const texts = range.ticks.map(text)
  // Labels that cannot be drawn get the width of a formatted 0 with a fifth on top, in place of
  // their own texts.
  const width = !hasRoom(valAxis)
    ? 0
    : valAxis?.tickLblGarbage
      ? 1.2 * pen.width(fmtDataLabel(0, valAxis.numFmt), size)
      : pen.widest(texts, size)
  return { range, texts, size, color, width, title: axisTitle(valAxis, pen, size, color, 0.7) }
}

function secondAxis({ valAxis2 }: ChartModel, pen: ChartPen, values: readonly number[], maxIntervals: number): AxisLook {
  const { min, max, majorUnit, labelSizePt } = valAxis2 ?? {}
  // Bounds set on the axis win over those of the data, and ppTicks() is told which ends are fixed.
  const bounds = { from: min ?? least(values), to: max ?? most(values), isFromFixed: min !== undefined, isToFixed: max !== undefined }
  const range = ppTicks({ ...bounds, maxIntervals, majorUnit })
  const size = labelSizePt === undefined ? pen.labelSize : pen.px(labelSizePt)
  const color = valAxis2?.labelColor ?? pen.labelColor
  const texts = range.ticks.map(tick => (valAxis2?.numFmt ? fmtDataLabel(tick, valAxis2.numFmt) : fmtNum(tick)))
  return { range, texts, size, color, width: pen.widest(texts, size), title: axisTitle(valAxis2, pen, size, color, 0.7) }
}

function depthOf({ kind, pseudo3D, gapWidthPct = DEFAULT_GAP_PCT, categories }: ChartModel, series: PlottedSeries, { w, h }: Rect): number {
  const bars = series.ofKind('bar').length
  if (kind !== 'bar' || !pseudo3D || bars === 0) return 0
  // Stacked series count as one bar. 480 pixels with 4 categories, 2 bars and a gap of 100% give
  // 480 / 4 / 3 = 40 for a bar; its depth would be 32, but 6% of the width caps it at 28.8.
  const bar = w / Math.max(categories.length, 1) / ((series.isStacked ? 1 : bars) + gapWidthPct / 100)
  return Math.min(bar * 0.8, w * 0.06, h * 0.15)
}
