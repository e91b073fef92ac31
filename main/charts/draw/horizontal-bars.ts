// Bars that run to the right; the first category is the lowest row.

import { showsLabels } from './cartesian/layout'
import { axisTitles, drawAxisTitles, type AxisTitles } from './axis-titles'
import type { DrawnChart } from './channels'
import { majorGridColor, pointColor, readableOn } from './looks'
import { composeDataLabel, fmtDataLabel, fmtNum } from './numbers'
import { DEFAULT_GAP_PCT, groupOf } from './bar-slots'
import { ChartPen, type ChartInput, type Rect } from './pen'
import { addSeriesLegend, legendColumn, legendRowHeight } from './series-legend'
import { drawPlotRect } from './plot-rect'
import { ppTicks, shareOf } from './ticks'
import { ValueTable } from './value-table'

/**
 * Lays out a bar chart on its side and pushes its grid lines, bars and labels to the pen's node.
 * Ticks and titles are measured first, then the plot is cut out of the box and, where needed,
 * narrowed for the value labels. From there on `xOf` and `rowY` place things by the same `plot`
 * and `range`, so neither may change once drawing has begun. Stacked and grouped values are
 * positioned differently, but both end in `bar`. A model without values gives no chart.
 */
const SHORTEST = 0.5
const LABEL_GAP = 4
const DASH = [4, 4]

export function buildHBarNode(chart: ChartInput): DrawnChart | undefined {
  const { model, box } = chart
  const { valAxis, catAxis, categories, series } = model
  const values = new ValueTable(model)
  if (!values.hasAny) return undefined
  const pen = new ChartPen(chart)
  const { node, labelSize, labelColor } = pen

  // Wider charts get more ticks: with letters of 10, a box of 200 allows 4 intervals, and one of
  // 800 stops at 8.
  const range = ppTicks({
    ...values.axisRange(valAxis),
    isLegacy: true,
    maxIntervals: Math.max(2, Math.min(8, Math.floor(box.w / (labelSize * 4.5)))),
  })
  // A series whose own setting is false overrules the chart, as only null and undefined fall
  // through to it.
  const labelOf = (index: number, category: number): string | undefined =>
    (series[index]!.dataLabels ?? model.dataLabels)
      ? composeDataLabel(model, index, category, fmtDataLabel(series[index]!.values[category]!, model.dataLabelFmt))
      : undefined
  const dataLabelSize = labelSize * 0.9
  /** What stands behind the bars must not run into the legend. */
  const widthWithLabels = (whole: number): number => {
    let width = whole
    for (const [index, { values: own }] of series.entries()) {
      for (const [category, value] of own.entries()) {
        const share = value === null ? 0 : shareOf(value, range)
        const text = share > 0 ? labelOf(index, category) : undefined
        // The bar takes `share` of the final width and its label follows, so the width is solved
        // for: with 300 in all and a text of 46, a full bar allows (300 - 4 - 46) / 1 = 250.
        // Shares of 0 have no text here, which also avoids a division by zero.
        if (text) width = Math.min(width, (whole - LABEL_GAP - pen.width(text, dataLabelSize)) / share)
      }
    }
    return width
  }
  const titles = axisTitles(pen, catAxis, valAxis)
  const plot = plotRect(chart, pen, titles)
  // Stacked bars hold their labels inside, and a plot placed by hand keeps its size. Long labels
  // can take no more than half of the width.
  if (!model.plotLayout && !values.isStacked) plot.w = Math.max(plot.w / 2, widthWithLabels(plot.w))
  const xOf = (value: number): number => {
    const share = shareOf(value, range)
    return plot.x + plot.w * (valAxis?.reversed ? 1 - share : share)
  }

  drawPlotRect(model, pen, plot)
  const gridColor = majorGridColor(valAxis, model)
  for (const tick of range.ticks) {
    const x = xOf(tick)
    if (gridColor && tick !== range.ticks[0]) {
      node.gridLines.push({ x1: x, y1: plot.y, x2: x, y2: plot.y + plot.h, color: gridColor, ...(valAxis?.gridDash && { dash: DASH }) })
    }
    if (!showsLabels(valAxis)) continue
    const text = values.isPercent ? `${fmtNum(tick)}%` : valAxis?.numFmt ? fmtDataLabel(tick, valAxis.numFmt) : fmtNum(tick)
    pen.label(text, x, plot.y + plot.h + labelSize * 0.75, { size: labelSize, color: labelColor, align: 'center' })
  }
  if (!valAxis?.hidden) pen.axisLine(plot.x, plot.y + plot.h, plot.x + plot.w, plot.y + plot.h)
  pen.axisLine(plot.x, plot.y, plot.x, plot.y + plot.h)

  const rows = Math.max(categories.length, 1)
  const rowHeight = plot.h / rows
  // Of three rows, category 0 takes the third from the top, or the first if the axis is reversed.
  const rowY = (index: number): number => plot.y + (catAxis?.reversed ? index : rows - 1 - index) * rowHeight
  if (showsLabels(catAxis)) {
    const size = pen.catLabelSize
    for (const [index, text] of categories.entries()) {
      pen.label(text, plot.x - 8, rowY(index) + rowHeight / 2 - size * 0.55, { size, color: pen.catLabelColor, align: 'right' })
    }
  }

  const bar = (index: number, category: number, from: number, to: number, y: number, h: number): void => {
    // Negative values and reversed axes swap the two ends, and a rectangle needs its left one.
    const [left, right] = [Math.min(xOf(from), xOf(to)), Math.max(xOf(from), xOf(to))]
    const w = Math.max(right - left, SHORTEST)
    node.bars.push({ x: left, y, w, h, color: pointColor(model, index, category) })
    const value = series[index]!.values[category]!
    const text = labelOf(index, category)
    if (text === undefined) return
    const size = dataLabelSize
    const top = y + h / 2 - size * 0.55
    // A bar of 5 ends on the right and one of -5 on the left; a reversed axis turns both round. 0
    // counts as positive.
    const isRight = value >= 0 !== (valAxis?.reversed === true)
    const place = model.dataLabelPlace ?? (values.isStacked ? 'ctr' : 'outEnd')
    if (values.isStacked || place !== 'outEnd') {
      // The base lies opposite the end, so `inBase` of a bar that runs left is at its right. Other
      // places are centred, in a stack `outEnd` too.
      const isAtRight = (place === 'inEnd') === isRight
      const align = place === 'inEnd' || place === 'inBase' ? (isAtRight ? 'right' : 'left') : 'center'
      const x = align === 'center' ? left + w / 2 : isAtRight ? left + w - LABEL_GAP : left + LABEL_GAP
      pen.label(text, x, top, { size, color: model.dataLabelColor ?? readableOn(pointColor(model, index, category)), align })
    } else {
      const color = model.dataLabelColor ?? model.textColor ?? '#404040'
      pen.label(text, isRight ? left + w + LABEL_GAP : left - LABEL_GAP, top, { size, color, align: isRight ? 'left' : 'right' })
    }
  }

  const gap = (model.gapWidthPct ?? DEFAULT_GAP_PCT) / 100
  if (values.isStacked) {
    const height = rowHeight / (1 + gap)
    for (let category = 0; category < rows; category++) {
      for (const { series: index, from, to } of values.segments(category)) {
        bar(index, category, from, to, rowY(category) + (rowHeight - height) / 2, height)
      }
    }
  } else {
    const { size: height, step, total } = groupOf(rowHeight, series.length, model.overlapPct, gap)
    // Bars start at 0, or at the axis's lowest value where that is above 0.
    const base = Math.max(range.min, 0)
    for (const [index, { values: own }] of series.entries()) {
      // Values beyond the last category have no row and would land outside the plot.
      for (const [category, value] of own.slice(0, rows).entries()) {
        if (value === null) continue
        // The first of three series lies two steps below the third, even where the categories are
        // reversed.
        const y = rowY(category) + (rowHeight - total) / 2 + (series.length - 1 - index) * step
        bar(index, category, base, value, y, height)
      }
    }
  }
  drawAxisTitles(pen, titles, plot, model.legendPos === 'b' ? legendRowHeight(model, pen) : 0)
  addSeriesLegend(pen, model, plot, true)
  return node
}

function plotRect({ model, box }: ChartInput, pen: ChartPen, titles: AxisTitles): Rect {
  const { plotLayout: manual, legendPos, catAxis, categories } = model
  const { pad, labelSize } = pen
  const row = legendRowHeight(model, pen)
  // Hidden names need no room; others get at most 35 percent of the box below, so that long ones
  // leave space for bars.
  const names = catAxis?.hidden || catAxis?.tickLblHidden ? 0 : pen.widest(categories, pen.catLabelSize)
  const { left, right: beside } = legendColumn(model, pen)
  const x = pad + left + (titles.left?.room ?? 0) + Math.min(names, box.w * 0.35) + 8
  const y = pad + (legendPos === 't' ? row + 4 : 0) + labelSize * 0.6
  const right = box.w - pad - labelSize * 0.7 - beside
  const bottom = box.h - pad - labelSize * 2 - (titles.lower?.room ?? 0) - (legendPos === 'b' ? row : 0)
  const rect = manual
    ? { x: manual.x * box.w, y: manual.y * box.h, w: manual.w * box.w, h: manual.h * box.h }
    : { x, y, w: right - x, h: bottom - y }
  // In a tiny box the margins can exceed the size, which would make the plot negative.
  return { ...rect, w: Math.max(rect.w, 10), h: Math.max(rect.h, 10) }
}
