// The legend of charts that list their series: beside the plot, or in a row above or below.

import type { ChartModel } from '../model'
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

export function hasNamedSeries({ series }: ChartModel): boolean {
  return series.some(({ name }) => name)
}

export function seriesNames({ series }: ChartModel): string[] {
  return series.map(({ name = '' }) => name)
}

/** What a legend above or below takes of the height. */
export function legendRowHeight({ legendPos }: ChartModel, { legend }: ChartPen): number {
  return isRowLegend(legendPos) ? legend.size * 1.6 : 0
}

/** The width of a legend beside the plot, and what it takes from the plot on either side. */
export function legendColumn(model: ChartModel, pen: ChartPen): { width: number; left: number; right: number } {
  const { legendPos, legendOverlay } = model
  if (!isSideLegend(legendPos) || !hasNamedSeries(model)) return { width: 0, left: 0, right: 0 }
  const { size } = pen.legend
  const width = size * SWATCH + BESIDE_SWATCH + pen.widest(seriesNames(model), size, pen.legend) + 8
  const taken = legendOverlay ? 0 : width
  return legendPos === 'l' ? { width, left: taken, right: 0 } : { width, left: 0, right: taken }
}

export interface LegendItem {
  text: string
  color: string
}

export function seriesItems(model: ChartModel): LegendItem[] {
  return model.series.map(({ name = '' }, index) => ({ text: name, color: seriesColor(model, index) }))
}

export function itemWidth(pen: ChartPen, text: string): number {
  const { size } = pen.legend
  return size * SWATCH + BESIDE_SWATCH + pen.width(text, size, pen.legend) + size * 0.5
}

export function legendEntry(pen: ChartPen, x: number, y: number, { text, color }: LegendItem): void {
  const { size } = pen.legend
  pen.node.swatches.push({ x, y: y + size * 0.3, w: size * SWATCH, h: size * 0.5, color })
  pen.label(text, x + size * SWATCH + BESIDE_SWATCH, y, pen.legend)
}

export function addSeriesLegend(pen: ChartPen, model: ChartModel, plot: Omit<Rect, 'h'>, isReversed = false): void {
  const { legendPos } = model
  if (!legendPos || !hasNamedSeries(model)) return
  const { box } = pen.node
  const { size } = pen.legend
  const items = isReversed ? seriesItems(model).toReversed() : seriesItems(model)
  if (!isRowLegend(legendPos)) {
    // Over the plot, the legend keeps to its edge.
    const edge = Math.min(plot.x + plot.w + 8, box.w - pen.pad - legendColumn(model, pen).width)
    const x = legendPos === 'l' ? pen.pad : edge
    for (const [row, item] of items.entries()) legendEntry(pen, x, plot.y + row * size * ROW, item)
    return
  }
  const widths = items.map(({ text }) => itemWidth(pen, text))
  const total = widths.reduce((sum, width) => sum + width, 0)
  let x = Math.max((box.w - total) / 2, pen.pad)
  const y = legendPos === 't' ? pen.pad : box.h - pen.pad - size * 1.2
  for (const [index, item] of items.entries()) {
    legendEntry(pen, x, y, item)
    x += widths[index]!
  }
}
