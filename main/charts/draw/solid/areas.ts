// Solid areas: a ribbon for each series, one behind the other, or one ribbon of bands that stand on each other.

import type { DrawnChart, ChartPath } from '../channels'
import { legendOf } from '../legend'
import { seriesColor, shade } from '../looks'
import { ChartPen, type ChartInput, type Rect } from '../pen'
import { clampTo, ppTicks, type Ticks } from '../ticks'
import { ValueTable } from '../value-table'
import {
  ChartRoom,
  drawFloorLabels,
  drawWalls,
  freeRoom,
  hasCategoryLabels,
  valueLabels,
  withFittingTicks,
  type AxisLabels,
} from './projection'

/** A share of the width: the depth of one ribbon with its gap, and of each further one. */
const FIRST_DEPTH = 0.225
const FURTHER_DEPTH = 0.135
/** A share of its row: the ribbon itself. */
const RIBBON = 0.62
/**
 * In the units of the chart: an end face lower than this is left out.
 */
const LOWEST = 0.5

/**
 * What one pass of the layout yields. The parts depend on each other, so they have to come from
 * the same pass.
 */
interface Layout {
  range: Ticks
  labels: AxisLabels
  free: Rect
  room: ChartRoom
}

/**
 * Needs model.area3D to be set. Heights are turned into places in the room first, then faces are
 * listed from the back to the front, as later paths cover earlier ones.
 */
export function buildArea3DNode(chart: ChartInput): DrawnChart | undefined {
  const { model } = chart
  const { series, categories } = model
  const { serAxLabels, ...angles } = model.area3D!
  const values = new ValueTable(model)
  if (!values.hasAny) return undefined

  const pen = new ChartPen(chart)
  const legend = legendOf(model, pen)
  const rows = values.isStacked ? 1 : series.length
  // Three ribbons behind each other take 0.225 + 2 * 0.135 = 0.495 of the width; a stack has one
  // row and takes 0.225.
  const depthShare = FIRST_DEPTH + FURTHER_DEPTH * (rows - 1)
  const hasCategories = hasCategoryLabels(model) && categories.some(category => category !== '')
  // Runs twice: first without a limit, to learn how high the walls get, then with as many
  // intervals as fit that height. Wider or narrower labels change the free room, so all of it is
  // worked out again.
  const layout = (maxIntervals?: number): Layout => {
    const range = ppTicks({ ...values.axisRange(model.valAxis), maxIntervals, hasNoHeadroom: true })
    const labels = valueLabels(model, pen, range, values.isPercent)
    const free = freeRoom(pen, model, legend, labels, serAxLabels, hasCategories)
    return { range, labels, free, room: new ChartRoom(free, angles, depthShare) }
  }
  const { range, labels, free, room } = withFittingTicks(pen, layout)
  drawWalls(pen, model, room, range, labels)

  const row = room.depth / rows
  // The first and last category lie on the edges of the room: of five, the second is at a quarter
  // of the width. A single one goes to the middle, as there would be a division by 0.
  const xOf = (category: number): number =>
    values.categoryCount === 1 ? room.width / 2 : (category / (values.categoryCount - 1)) * room.width
  const heightsOf = (heights: readonly number[]): number[] => heights.map(value => room.yOf(value, range))
  const ribbon = new Ribbon(room, xOf)
  // Zero, or the end of the range nearest to it when the axis does not reach 0.
  const baseValue = clampTo(0, range)
  const paths: ChartPath[] = []
  // Series without values are skipped, but the rest keep their own index, which decides their
  // color and row.
  const indices = series.flatMap((own, index) => (own.values.some(value => value !== null) ? [index] : []))
  const list = Array.from({ length: values.categoryCount }, (_, category) => category)
  if (values.isStacked) {
    let lower = list.map(() => 0)
    for (const index of indices) {
      // Each band stands on the total so far. Values of 3, null and 4 in one category give totals
      // of 3, 3 and 7; negative values count as 0 too, so a band cannot dip below the one under
      // it.
      const upper = lower.map((total, category) => total + Math.max(values.valueAt(index, category) ?? 0, 0))
      const [top, bottom] = [heightsOf(upper), heightsOf(lower)]
      paths.push(
        ribbon.band(top, bottom, seriesColor(model, index)),
        ...ribbon.end(top.at(-1)!, bottom.at(-1)!, 0, row * RIBBON, seriesColor(model, index)),
      )
      lower = upper
    }
    // After the loop, lower holds the full total, so the roof lies on the last band and has its
    // color.
    paths.push(...ribbon.roof(heightsOf(lower), 0, row * RIBBON, seriesColor(model, indices.at(-1)!)))
  } else {
    const base = room.yOf(baseValue, range)
    // A higher index stands further back, so the last series comes first and nearer ribbons cover
    // it.
    for (const index of indices.toReversed()) {
      const color = seriesColor(model, index)
      const [near, far] = [index * row, index * row + row * RIBBON]
      // Gaps fall to the base, and so do values below it, which keeps the top of a ribbon from
      // crossing its lower edge.
      const heights = heightsOf(list.map(category => Math.max(values.valueAt(index, category) ?? 0, baseValue)))
      paths.push(
        ...ribbon.roof(heights, near, far, color),
        ...ribbon.end(heights.at(-1)!, base, near, far, color),
        ribbon.front(heights, base, near, color),
      )
    }
  }
  drawFloorLabels(
    pen,
    model,
    room,
    hasCategories ? xOf : undefined,
    serAxLabels && !values.isStacked ? index => (index + 0.5) * row : undefined,
  )
  legend.draw(free)
  return { ...pen.node, paths }
}

/**
 * Builds the faces of ribbons. Heights are distances down from the top of the walls, not values,
 * so a smaller one is higher up.
 */
class Ribbon {
  constructor(
    private readonly room: ChartRoom,
    private readonly xOf: (category: number) => number,
  ) {}

  /**
   * One face between each two neighbours, so five heights give four faces. After slice(1), next is
   * the right end and heights[at] the left one; a single category gives no roof.
   */
  roof(heights: readonly number[], near: number, far: number, color: string): ChartPath[] {
    return heights.slice(1).map((next, at) => {
      const [left, right, height] = [this.xOf(at), this.xOf(at + 1), heights[at]!]
      const d = this.room.face([left, height, near], [right, next, near], [right, next, far], [left, height, far])
      return { d, fill: shade(color, 0.82), stroke: shade(color, 0.62) }
    })
  }

  /** On the right, where the ribbon is cut off. */
  end(top: number, bottom: number, near: number, far: number, color: string): ChartPath[] {
    const { width } = this.room
    if (bottom - top < LOWEST) return []
    const d = this.room.face([width, top, near], [width, top, far], [width, bottom, far], [width, bottom, near])
    return [{ d, fill: shade(color, 0.72), stroke: shade(color, 0.62) }]
  }

  /**
   * Goes along the top from left to right, then back along the base. The base spans the whole
   * width, so a single category becomes a triangle with its tip in the middle.
   */
  front(heights: readonly number[], base: number, near: number, color: string): ChartPath {
    const top = heights.map((height, category) => [this.xOf(category), height, near] as const)
    return { d: this.room.face(...top, [this.room.width, base, near], [0, base, near]), fill: color, stroke: shade(color, 0.62) }
  }

  /**
   * The lower edge is walked backwards, so that the outline goes round the band instead of
   * crossing itself.
   */
  band(top: readonly number[], bottom: readonly number[], color: string): ChartPath {
    const edge = (heights: readonly number[]) => heights.map((height, category) => [this.xOf(category), height, 0] as const)
    return { d: this.room.face(...edge(top), ...edge(bottom).toReversed()), fill: color, stroke: shade(color, 0.62) }
  }
}
