// Solid columns: those of a category side by side, or a row for each series, one behind the other.

import type { DrawnChart, ChartPath } from '../channels'
import { legendOf } from '../legend'
import { DEFAULT_GAP_PCT, pointColor, shade } from '../looks'
import { fmtNum, labelAt } from '../numbers'
import { ChartPen, type ChartInput } from '../pen'
import { ppTicks } from '../ticks'
import { ValueTable } from '../value-table'
import { ChartRoom, drawFloorLabels, drawWalls, freeRoom, hasCategoryLabels, valueLabels } from './projection'

const FILL = { width: 0.88, height: 0.84, left: 0.42, top: 0.3 }
const LOWEST = 0.5

export function buildBar3DNode(chart: ChartInput): DrawnChart | undefined {
  const { model } = chart
  const { series, valAxis, gapWidthPct = DEFAULT_GAP_PCT } = model
  const { depthPct, gapDepthPct, serAxLabels, ...angles } = model.bar3D!
  const isInRows = model.grouping === 'standard'
  const values = new ValueTable({ ...model, grouping: undefined })
  if (!values.hasAny) return undefined

  const pen = new ChartPen(chart)
  const range = ppTicks({ ...values.axisRange(valAxis), hasNoHeadroom: true })
  const legend = legendOf(model, pen)
  const labels = valueLabels(model, pen, range.ticks.map(fmtNum))
  const free = freeRoom(pen, model, legend, labels, serAxLabels && isInRows, true)
  const rows = isInRows ? series.length : 1
  /** Shares of a slot: the width of a column, its depth, and that of its row. */
  const columnShare = 1 / (series.length / rows + gapWidthPct / 100)
  const depthShare = (columnShare * depthPct) / 100
  const rowShare = depthShare * (1 + gapDepthPct / 100)
  const room = new ChartRoom(free, angles, (rowShare * rows) / values.categoryCount, FILL)
  const slot = room.width / values.categoryCount
  const [width, depth, row] = [slot * columnShare, slot * depthShare, slot * rowShare]
  drawWalls(pen, model, room, range, labels)

  const base = Math.max(range.min, 0)
  const column = (index: number, category: number, value: number): ChartPath[] => {
    const [top, bottom] = [room.yOf(Math.max(value, base), range), room.yOf(Math.min(value, base), range)]
    if (bottom - top < LOWEST) return []
    const [beside, behind] = isInRows ? [0, index] : [index, 0]
    const [left, near] = [category * slot + (slot - (width * series.length) / rows) / 2 + beside * width, behind * row + (row - depth) / 2]
    const [right, far] = [left + width, near + depth]
    const color = pointColor(model, index, category)
    return [
      { d: room.face([left, top, far], [right, top, far], [right, top, near], [left, top, near]), fill: shade(color, 0.82) },
      { d: room.face([right, top, near], [right, top, far], [right, bottom, far], [right, bottom, near]), fill: shade(color, 0.62) },
      { d: room.face([left, top, near], [right, top, near], [right, bottom, near], [left, bottom, near]), fill: color },
    ]
  }
  // From the back to the front, and from the left, where columns stand beside each other.
  const order = isInRows ? [...series.entries()].toReversed() : [...series.entries()]
  const paths = order.flatMap(([index, own]) =>
    own.values.flatMap((value, category) => (value === null ? [] : column(index, category, value))),
  )

  const size = model.dataLabelPt === undefined ? pen.labelSize * 0.9 : pen.px(model.dataLabelPt)
  const color = model.dataLabelColor ?? model.textColor ?? '#404040'
  for (const [index, own] of series.entries()) {
    for (const [category, value] of own.values.entries()) {
      if (value === null) continue
      const [beside, behind] = isInRows ? [0, index] : [index, 0]
      const left = category * slot + (slot - (width * series.length) / rows) / 2 + beside * width
      const [x, y] = room.project(left + width / 2, room.yOf(Math.max(value, base), range), behind * row + row / 2)
      pen.label(labelAt(model, index, category), x, y - size * 1.3, { size, color, bold: model.dataLabelBold, align: 'center' })
    }
  }

  const categoryX = hasCategoryLabels(model) ? (index: number): number => (index + 0.5) * slot : undefined
  drawFloorLabels(pen, model, room, categoryX, serAxLabels && isInRows ? index => (index + 0.5) * row : undefined)
  legend.draw(free)
  return { ...pen.node, paths }
}
