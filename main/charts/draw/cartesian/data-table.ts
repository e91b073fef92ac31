// The numbers of a chart in a table below it: a row for each series, under the names of the categories.

import type { ChartModel } from '../../model'
import { markerColor } from '../looks'
import { fmtDataLabel } from '../numbers'
import type { ChartPen, Rect } from '../pen'
import type { Scale } from './scales'

/** In sizes of the letters. */
const ROW = 1.5
const KEY = 0.6
const BESIDE = 0.4

/** What it takes below the categories, and beside the plot for the names of the series. */
export function tableRoom({ dataTable, series }: ChartModel, pen: ChartPen): { height: number; names: number } {
  const { catLabelSize: size } = pen
  if (!dataTable) return { height: 0, names: 0 }
  const names = series.map(({ name = '' }) => name)
  return {
    height: series.length * size * ROW,
    names: pen.widest(names, size) + size * (2 * BESIDE + (dataTable.hasKeys ? KEY + BESIDE : 0)),
  }
}

/** `top` is where the names of the categories end. */
export function drawDataTable(model: ChartModel, pen: ChartPen, plot: Rect, top: number, { marks, lines }: Scale): void {
  const { dataTable, series, valAxis } = model
  if (!dataTable) return
  const { catLabelSize: size, catLabelColor: color, axisColor } = pen
  const { names, height } = tableRoom(model, pen)
  const [left, right, bottom] = [plot.x - names, plot.x + plot.w, top + height]
  for (const [index, { name = '', values }] of series.entries()) {
    const y = top + (index + 0.15) * size * ROW
    pen.label(name, plot.x - size * BESIDE, y, { size, color, align: 'right' })
    if (dataTable.hasKeys) {
      const key = { x: left + size * BESIDE, y: y + size * 0.25, w: size * KEY, h: size * KEY }
      pen.node.swatches.push({ ...key, color: markerColor(model, index), ...pen.look(series[index]!) })
    }
    for (const [category, { share }] of marks.entries()) {
      const value = values[category] ?? null
      if (value !== null) pen.label(fmtDataLabel(value, valAxis?.numFmt), plot.x + plot.w * share, y, { size, color, align: 'center' })
    }
  }
  if (!dataTable.hasLines) return
  for (let row = 0; row <= series.length; row++) pen.axisLine(left, top + row * size * ROW, right, top + row * size * ROW, axisColor)
  pen.axisLine(left, top, left, bottom, axisColor)
  for (const share of new Set([0, ...lines])) {
    const x = plot.x + plot.w * share
    pen.axisLine(x, plot.y + plot.h, x, bottom, axisColor)
  }
}
