// Centred bars, one below the other.

import type { DrawnChart } from './channels'
import { seriesColor } from './looks'
import { ChartPen, type ChartInput } from './pen'
import { most } from './ticks'

/**
 * Draws one bar for each positive value of the first series, as wide as its share of the largest
 * absolute value, and writes the category names in a column to the left.
 */
const DEFAULT_GAP_PCT = 6

export function buildFunnelNode(chart: ChartInput): DrawnChart | undefined {
  const { model, box } = chart
  const values = model.series[0]?.values ?? []
  // Negative values count for the scale though they get no bar: with -200 and 100, the bar of 100
  // fills half the room.
  const largest = most(values.map(value => Math.abs(value ?? 0)))
  if (largest === 0) return undefined

  const pen = new ChartPen(chart)
  const size = pen.textSize * 0.9
  const color = seriesColor({ ...model, series: [{ ...model.series[0]!, paletteIdx: 0 }] }, 0)
  const pad = Math.max(6, Math.min(box.w, box.h) * 0.03)
  const namesEnd = pad + pen.widest(model.categories, size)
  const [plotX, slot] = [namesEnd + size, (box.h - 2 * pad) / values.length]
  // With a gap of 6 percent, a slot of 106 leaves a bar of 100.
  const height = slot / (1 + (model.gapWidthPct ?? DEFAULT_GAP_PCT) / 100)
  for (const [index, value] of values.entries()) {
    const y = pad + index * slot + (slot - height) / 2
    const name = model.categories[index]
    if (name) pen.label(name, namesEnd, y + height / 2 - size * 0.6, { size, color: model.textColor ?? '#595959', align: 'right' })
    if (!value || value < 0) continue
    const room = box.w - plotX - pad
    const w = (room * value) / largest
    pen.node.bars.push({ x: plotX + (room - w) / 2, y, w, h: height, color })
  }
  return pen.node
}
