// The legend of pies lists their categories. It may stand in a place of its own, and run from right to left.

import type { ChartModel } from '../model'
import type { ChartPen, Rect } from './pen'
import { isRowLegend, isSideLegend, itemWidth, type LegendItem } from './series-legend'

/**
 * Distance from row to row, in sizes of the letters: at size 10 the rows stand 15 apart.
 */
const ROW = 1.5

/**
 * The widest category plus 2.2 letter sizes for swatch and gaps, held to 40% of the box: at size
 * 10 a text of 60 takes 82, but only 80 in a box 200 wide. Legends that are not at a side take 0.
 */
export function sideLegendWidth(pen: ChartPen, { legendPos, categories }: ChartModel): number {
  const { size } = pen.legend
  return isSideLegend(legendPos) ? Math.min(pen.node.box.w * 0.4, pen.widest(categories, size, pen.legend) + size * 2.2) : 0
}

export function pieLegend(pen: ChartPen, model: ChartModel, items: readonly LegendItem[], pad: number, centerY: number): void {
  const { legendPos, legendRtl = false } = model
  if (!legendPos) return
  const { legend, node } = pen
  const { box } = node
  const { size } = legend
  const entry = (item: LegendItem, x: number, y: number, width: number, isMirrored: boolean): void => {
    const swatch = size * 0.5
    node.swatches.push({ x: isMirrored ? x + width - swatch : x, y: y + size * 0.25, w: swatch, h: swatch, color: item.color })
    if (isMirrored) pen.label(item.text, x + width - swatch - 4, y, { ...legend, align: 'right' })
    else pen.label(item.text, x + swatch + 4, y, legend)
  }
  if (!isRowLegend(legendPos)) {
    const x = legendPos === 'l' ? pad : box.w - sideLegendWidth(pen, model)
    // Centred on `centerY`, but not above `pad`, so a list too long for the box runs out at its
    // lower end.
    const top = Math.max(centerY - (items.length * size * ROW) / 2, pad)
    for (const [row, item] of items.entries()) entry(item, x, top + row * size * ROW, 0, false)
    return
  }

  const widths = items.map(item => itemWidth(pen, item))
  const total = widths.reduce((sum, width) => sum + width, 0)
  const place = ownPlace(model, box)
  if (place && place.w < total) {
    for (const [row, item] of items.entries()) {
      // A mirrored row ends at the right edge of the place; one wider than the place starts at its
      // left edge instead.
      const x = legendRtl ? Math.max(place.x + place.w - widths[row]!, place.x) : place.x
      entry(item, x, place.y + row * size * ROW, widths[row]!, legendRtl)
    }
    return
  }
  let x = place ? (legendRtl ? place.x + place.w - total : place.x) : Math.max((box.w - total) / 2, pad)
  const y = place?.y ?? (legendPos === 't' ? pad * 0.5 : box.h - pad * 0.5 - size * 1.2)
  const order = [...items.keys()]
  // `x` still grows from left to right, so the reversed order puts the first category at the far
  // right.
  for (const index of legendRtl ? order.toReversed() : order) {
    entry(items[index]!, x, y, widths[index]!, legendRtl)
    x += widths[index]!
  }
}

/**
 * Fractions of the box become pixels; only a layout with `w`, `x` and the mode `edge` counts.
 */
function ownPlace({ legendLayout, legendPos }: ChartModel, box: Pick<Rect, 'w' | 'h'>): Omit<Rect, 'h'> | undefined {
  const { x, xMode, y = legendPos === 't' ? 0 : 0.85, w } = legendLayout ?? {}
  return w !== undefined && x !== undefined && xMode === 'edge' ? { x: x * box.w, y: y * box.h, w: w * box.w } : undefined
}
