// The legend of charts that list their series: beside the plot, or in a row above or below.

import type { SlideChartModel } from '../../../pptx/model'
import { seriesColor } from './looks'
import type { ChartPen, Rect } from './pen'

const SWATCH = 0.5
const BESIDE_SWATCH = 4
const ROW = 1.5

export function isRowLegend(position: string | undefined): boolean {
  return position === 't' || position === 'b'
}

export function isSideLegend(position: string | undefined): boolean {
  return position === 'r' || position === 'l' || position === 'tr'
}

export function hasNamedSeries({ series }: SlideChartModel): boolean {
  return series.some(({ name }) => name)
}

export function seriesNames({ series }: SlideChartModel): string[] {
  return series.map(({ name = '' }) => name)
}

/** What a legend above or below takes of the height. */
export function legendRowHeight({ legendPos }: SlideChartModel, size: number): number {
  return isRowLegend(legendPos) ? size * 1.6 : 0
}

/** What a legend beside the plot takes of the width. */
export function legendColumnWidth(model: SlideChartModel, pen: ChartPen, size = pen.labelSize, bold = false): number {
  if (!isSideLegend(model.legendPos) || !hasNamedSeries(model)) return 0
  return size * SWATCH + BESIDE_SWATCH + pen.widest(seriesNames(model), size, { bold }) + 8
}

export interface LegendItem {
  text: string
  color: string
}

export function seriesItems(model: SlideChartModel): LegendItem[] {
  return model.series.map(({ name = '' }, index) => ({ text: name, color: seriesColor(model, index) }))
}

export function itemWidth(pen: ChartPen, text: string, size: number, bold = false): number {
  return size * SWATCH + BESIDE_SWATCH + pen.width(text, size, { bold }) + size * 0.5
}

export function legendEntry(pen: ChartPen, x: number, y: number, { text, color }: LegendItem, size: number, bold = false): void {
  pen.node.swatches.push({ x, y: y + size * 0.3, w: size * SWATCH, h: size * 0.5, color })
  pen.label(text, x + size * SWATCH + BESIDE_SWATCH, y, { size, color: pen.labelColor, bold })
}

export function addSeriesLegend(pen: ChartPen, model: SlideChartModel, plot: Omit<Rect, 'h'>, isReversed = false): void {
  const { legendPos } = model
  if (!legendPos || !hasNamedSeries(model)) return
  const { box } = pen.node
  const size = pen.labelSize
  const items = isReversed ? seriesItems(model).toReversed() : seriesItems(model)
  if (!isRowLegend(legendPos)) {
    for (const [row, item] of items.entries()) legendEntry(pen, plot.x + plot.w + 8, plot.y + row * size * ROW, item, size)
    return
  }
  const widths = items.map(({ text }) => itemWidth(pen, text, size))
  const total = widths.reduce((sum, width) => sum + width, 0)
  let x = Math.max((box.w - total) / 2, pen.pad)
  const y = legendPos === 't' ? pen.pad : box.h - pen.pad - size * 1.2
  for (const [index, item] of items.entries()) {
    legendEntry(pen, x, y, item, size)
    x += widths[index]!
  }
}
