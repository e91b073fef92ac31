// The legend of charts that list their series: beside the plot, or in a row above or below.

import type { ChartModel, ChartSeriesModel } from '../model'
import { markerColor, seriesColor, seriesLine } from './looks'
import type { ChartPen, Rect } from './pen'

const SWATCH = 0.5
/** A piece of its line. */
const LINE = 1.6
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
  const names = seriesItems(model, pen).map(({ text }) => text)
  const width = size * keyWidth(model) + BESIDE_SWATCH + pen.widest(names, size, pen.legend) + 8
  const taken = legendOverlay ? 0 : width
  return legendPos === 'l' ? { width, left: taken, right: 0 } : { width, left: 0, right: taken }
}

export interface LegendItem {
  text: string
  color: string
  /** Thickness of its line; without one it is a box. */
  linePx?: number
  /** What the names stand behind, in heights of the letters. */
  key?: number
}

/** In the order of the part, whatever is drawn first. */
export function seriesItems(model: ChartModel, pen: ChartPen): LegendItem[] {
  const key = keyWidth(model)
  const inOrder = model.series.map((one, index) => ({ one, index, place: one.partIndex ?? index })).toSorted((a, b) => a.place - b.place)
  return inOrder.flatMap(({ one, index, place }): LegendItem | [] => {
    if (model.unlisted?.includes(place)) return []
    const item = { text: one.name ?? '', key }
    return isLine(model, one)
      ? { ...item, color: seriesColor(model, index), linePx: seriesLine(one, pt => pen.px(pt)).widthPx }
      : { ...item, color: markerColor(model, index) }
  })
}

function keyWidth(model: ChartModel): number {
  return model.series.some(one => isLine(model, one)) ? LINE : SWATCH
}

function isLine(
  { kind, radarStyle, scatterStyle = '' }: ChartModel,
  { plotKind = kind, lineHidden, fromStock }: ChartSeriesModel,
): boolean {
  if (lineHidden || fromStock) return false
  return (
    plotKind === 'line' ||
    (plotKind === 'radar' && radarStyle !== 'filled') ||
    (plotKind === 'scatter' && /^(?:line|smooth)/.test(scatterStyle))
  )
}

export function itemWidth(pen: ChartPen, { text, key = SWATCH }: LegendItem): number {
  const { size } = pen.legend
  return size * key + BESIDE_SWATCH + pen.width(text, size, pen.legend) + size * 0.5
}

export function legendEntry(pen: ChartPen, x: number, y: number, { text, color, linePx, key = SWATCH }: LegendItem): void {
  const { size } = pen.legend
  const box = linePx
    ? { x, y: y + size * 0.55 - linePx / 2, w: size * key, h: linePx }
    : { x: x + (size * (key - SWATCH)) / 2, y: y + size * 0.3, w: size * SWATCH, h: size * 0.5 }
  pen.node.swatches.push({ ...box, color })
  pen.label(text, x + size * key + BESIDE_SWATCH, y, pen.legend)
}

export function addSeriesLegend(pen: ChartPen, model: ChartModel, plot: Omit<Rect, 'h'>, isReversed = false): void {
  const { legendPos } = model
  if (!legendPos || !hasNamedSeries(model)) return
  const { box } = pen.node
  const { size } = pen.legend
  const items = isReversed ? seriesItems(model, pen).toReversed() : seriesItems(model, pen)
  if (!isRowLegend(legendPos)) {
    // Over the plot, the legend keeps to its edge.
    const edge = Math.min(plot.x + plot.w + 8, box.w - pen.pad - legendColumn(model, pen).width)
    const x = legendPos === 'l' ? pen.pad : edge
    for (const [row, item] of items.entries()) legendEntry(pen, x, plot.y + row * size * ROW, item)
    return
  }
  const widths = items.map(item => itemWidth(pen, item))
  const total = widths.reduce((sum, width) => sum + width, 0)
  let x = Math.max((box.w - total) / 2, pen.pad)
  const y = legendPos === 't' ? pen.pad : box.h - pen.pad - size * 1.2
  for (const [index, item] of items.entries()) {
    legendEntry(pen, x, y, item)
    x += widths[index]!
  }
}
