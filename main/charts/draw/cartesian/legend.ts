// The legend, which may have been moved by hand.

import type { ChartModel } from '../../model'
import type { ChartPen } from '../pen'
import { hasNamedSeries, isRowLegend, itemWidth, legendEntry, seriesItems } from '../series-legend'
import type { CartesianLayout } from './layout'

const ROW = 1.5

export function drawLegend(model: ChartModel, pen: ChartPen, layout: CartesianLayout): void {
  const { legendPos } = model
  if (!legendPos || !hasNamedSeries(model)) return
  const { size } = pen.legend
  const { box } = pen.node
  const items = seriesItems(model, pen)
  if (!isRowLegend(legendPos)) {
    // The column is written from top to bottom, so reversing it puts the last series of the stack
    // first.
    if (isStack(model)) items.reverse()
    const height = items.length * size * ROW
    const { plot } = layout
    // Centred on the plot, but not above the padding, which a list longer than the plot could
    // cross.
    const y = legendPos === 'tr' ? plot.y : Math.max(plot.y + (plot.h - height) / 2, pen.pad)
    const place = placed(model, pen, columnX(model, pen, layout), y, layout.legend.column, height)
    for (const [row, item] of items.entries()) legendEntry(pen, place.x, place.y + row * size * ROW, item)
    return
  }
  const widths = items.map(item => itemWidth(pen, item))
  const total = widths.reduce((sum, width) => sum + width, 0)
  const top = legendPos === 't' ? pen.pad : box.h - pen.pad - size * 1.2
  const place = placed(model, pen, Math.max((box.w - total) / 2, pen.pad), top, total, size * 1.2)
  let { x } = place
  for (const [index, item] of items.entries()) {
    legendEntry(pen, x, place.y, item)
    x += widths[index]!
  }
}

/** Beside series that stand on each other, their names do so, too. */
function isStack({ kind, grouping = '', series }: ChartModel): boolean {
  // Holds if the grouping contains "stacked" in any case and no series is of another kind; a mixed
  // chart keeps the order of its series.
  return kind !== 'line' && /stacked/i.test(grouping) && series.every(({ plotKind = kind }) => plotKind === kind)
}

/** On the left, behind the second axis, or over the plot. */
function columnX({ legendOverlay, legendPos }: ChartModel, pen: ChartPen, { plot, second, legend }: CartesianLayout): number {
  if (legendPos === 'l') return pen.pad
  // Past the plot come 8 pixels, then the second axis with its title and 8 more: a width of 30 and
  // a title of 17 put the column 8 + 30 + 17 + 8 = 63 further right.
  if (!legendOverlay) return plot.x + plot.w + 8 + (second ? second.width + (second.title?.room ?? 0) + 8 : 0)
  const edge = pen.node.box.w - pen.pad - legend.column
  return Math.max(second ? edge + 6 : edge - pen.labelSize * 0.7 + 8, plot.x + 4)
}

/** Moved as the file says, but never out of the chart. */
function placed(
  { legendLayout = {} }: ChartModel,
  { node: { box }, pad }: ChartPen,
  autoX: number,
  autoY: number,
  w: number,
  h: number,
): { x: number; y: number } {
  const moved = (auto: number, share: number | undefined, mode: 'edge' | 'factor' | undefined, length: number, own: number): number => {
    // 'edge' measures from the chart's edge, otherwise the share is added to the automatic place:
    // 0.1 of 400 with auto 200 gives 40 or 240.
    const wanted = share === undefined ? auto : (mode === 'edge' ? 0 : auto) + share * length
    // The inner maximum lets the left or upper padding win when the legend is longer than the
    // chart.
    return Math.min(Math.max(wanted, pad), Math.max(length - own - pad, pad))
  }
  const { x, xMode, y, yMode } = legendLayout
  return { x: moved(autoX, x, xMode, box.w, w), y: moved(autoY, y, yMode, box.h, h) }
}
