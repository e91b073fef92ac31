// Solid columns: those of a category side by side or on each other, or a row for each series, one behind the other.

import type { DrawnChart, ChartPath } from '../channels'
import { legendOf } from '../legend'
import { DEFAULT_GAP_PCT, pointColor, readableOn, shade } from '../looks'
import { labelAt, labelsOf } from '../numbers'
import { ChartPen, type ChartInput } from '../pen'
import { ppTicks } from '../ticks'
import { ValueTable, type StackedSegment } from '../value-table'
import { ChartRoom, drawFloorLabels, drawWalls, freeRoom, hasCategoryLabels, valueLabels, withFittingTicks } from './projection'

/**
 * In the units of the chart: a column lower than this gets no faces.
 */
const LOWEST = 0.5

/**
 * A segment with its category, which is all that placeOf needs to find its place.
 */
interface Column extends StackedSegment {
  category: number
}

/**
 * Needs model.bar3D to be set. The same list of columns serves twice, for the faces and then for
 * the labels, and both ask placeOf, so that labels stay with their columns.
 */
export function buildBar3DNode(chart: ChartInput): DrawnChart | undefined {
  const { model } = chart
  const { series, valAxis, gapWidthPct = DEFAULT_GAP_PCT } = model
  const { depthPct, gapDepthPct, serAxLabels, ...angles } = model.bar3D!
  const isInRows = model.grouping === 'standard'
  const values = new ValueTable(model)
  if (!values.hasAny) return undefined

  const pen = new ChartPen(chart)
  const legend = legendOf(model, pen)
  const rows = isInRows ? series.length : 1
  const abreast = isInRows || values.isStacked ? 1 : series.length
  /** Shares of a slot: the width of a column, its depth, and that of its row. */
  const columnShare = 1 / (abreast + gapWidthPct / 100)
  // Both build on the width of a column: with two abreast and a gap of 150 that is 1 / 3.5 of a
  // slot, and a depth of 100 makes the column as deep as it is wide.
  const depthShare = (columnShare * depthPct) / 100
  const rowShare = depthShare * (1 + gapDepthPct / 100)
  const { range, labels, free, room } = withFittingTicks(pen, maxIntervals => {
    const range = ppTicks({ ...values.axisRange(valAxis), maxIntervals, hasNoHeadroom: true })
    const labels = valueLabels(model, pen, range, values.isPercent)
    const free = freeRoom(pen, model, legend, labels, serAxLabels && isInRows, true)
    // The room wants its depth as a share of its whole width, while rowShare is a share of one
    // slot, hence the division by the number of categories.
    return { range, labels, free, room: new ChartRoom(free, angles, (rowShare * rows) / values.categoryCount) }
  })
  const slot = room.width / values.categoryCount
  const [width, depth, row] = [slot * columnShare, slot * depthShare, slot * rowShare]
  drawWalls(pen, model, room, range, labels)

  // Columns start at 0, or at the lower end of the axis when that lies above 0.
  const base = Math.max(range.min, 0)
  const placeOf = ({ series: index, category, from, to }: Column) => {
    // In rows, the index of the series moves a column back; side by side, it moves it to the
    // right; in a stack, it does neither.
    const [beside, behind] = isInRows ? [0, index] : [abreast === 1 ? 0 : index, 0]
    // The group is centered in its slot: with a slot of 70 and two columns of 20, the first starts
    // 15 into it and the second 35.
    const left = category * slot + (slot - width * abreast) / 2 + beside * width
    const near = behind * row + (row - depth) / 2
    // Negative values have to below from, so the ends are sorted to keep top above bottom.
    const [top, bottom] = [room.yOf(Math.max(from, to), range), room.yOf(Math.min(from, to), range)]
    return { left, right: left + width, near, far: near + depth, top, bottom }
  }
  const columns = columnsOf(values, series.length, base, isInRows)
  const paths = columns.flatMap((column): ChartPath[] => {
    const { left, right, near, far, top, bottom } = placeOf(column)
    if (bottom - top < LOWEST) return []
    const color = pointColor(model, column.series, column.category)
    // The top, the right side and the front, in this order, so that the front is painted over the
    // edges it shares with the others. Columns have no other faces.
    return [
      { d: room.face([left, top, far], [right, top, far], [right, top, near], [left, top, near]), fill: shade(color, 0.82) },
      { d: room.face([right, top, near], [right, top, far], [right, bottom, far], [right, bottom, near]), fill: shade(color, 0.62) },
      { d: room.face([left, top, near], [right, top, near], [right, bottom, near], [left, bottom, near]), fill: color },
    ]
  })

  // There is no check of the height here, so a column too low to be drawn still gets its label.
  for (const column of columns) {
    const { series: index, category } = column
    const { left, near, far, top, bottom } = placeOf(column)
    const text = labelAt(model, index, category)
    const { dataLabelPt, dataLabelColor, dataLabelBold: bold, dataLabelFill: fill } = labelsOf(model, index, category)
    const size = dataLabelPt === undefined ? pen.labelSize * 0.9 : pen.px(dataLabelPt)
    // In a stack the label sits in the middle of the front face; otherwise it starts from the
    // middle of the top face, and is lifted above it further down.
    const [x, y] = values.isStacked
      ? room.project(left + width / 2, (top + bottom) / 2, near)
      : room.project(left + width / 2, top, (near + far) / 2)
    // A label within a stack has to stand out against its own fill or the column, one above a
    // column against the chart.
    const own = values.isStacked ? readableOn(fill ?? pointColor(model, index, category)) : (model.textColor ?? '#404040')
    const look = { size, color: dataLabelColor ?? own, bold, fill, align: 'center' as const }
    pen.label(text, x, y - size * (values.isStacked ? 0.6 : 1.3), look)
  }

  const categoryX = hasCategoryLabels(model) ? (index: number): number => (index + 0.5) * slot : undefined
  drawFloorLabels(pen, model, room, categoryX, serAxLabels && isInRows ? index => (index + 0.5) * row : undefined)
  legend.draw(free)
  return { ...pen.node, paths }
}

/** In the order in which they are painted: from the back to the front, from the left, and from below. */
function columnsOf(values: ValueTable, seriesCount: number, base: number, isInRows: boolean): Column[] {
  const categories = Array.from({ length: values.categoryCount }, (_, category) => category)
  const lowest = ({ from, to }: StackedSegment): number => Math.min(from, to)
  if (values.isStacked) {
    // Sorted by the lower end, so segments of -5 to 0, 0 to 3 and 3 to 8 are painted upwards, and
    // each front covers what the roof below it shows there.
    return categories.flatMap(category =>
      values
        .segments(category)
        .toSorted((a, b) => lowest(a) - lowest(b))
        .map(segment => ({ ...segment, category })),
    )
  }
  const columnAt = (series: number, category: number): Column[] => {
    const to = values.valueAt(series, category)
    // An empty value gives no column, while a 0 gives one without height, which can still have a
    // label.
    return to === null ? [] : [{ series, category, from: base, to }]
  }
  const all = Array.from({ length: seriesCount }, (_, series) => series)
  // Rows are painted from the last series, which stands furthest back, to the first. Side by side,
  // columns go from left to right, so that each covers the side of its neighbour where they
  // overlap.
  return isInRows
    ? all.toReversed().flatMap(series => categories.flatMap(category => columnAt(series, category)))
    : categories.flatMap(category => all.flatMap(series => columnAt(series, category)))
}
