// The room that solid charts stand in: a floor, a back wall and a wall on the left, seen from an angle.

import type { ChartModel } from '../../model'
import { DEFAULT_GRID, majorGridColor } from '../looks'
import type { ChartPen, Rect } from '../pen'
import type { Legend } from '../legend'
import { shareOf, type Ticks } from '../ticks'
import { drawLabel, fitLabels, type FittedLabels } from '../cartesian/axis-labels'
import { writtenTick } from '../cartesian/scales'

export interface ViewAngles {
  rotX: number
  rotY: number
  /** The front is not turned. */
  rAngAx?: boolean
}

/** What a turned chart takes of the room, and how much of the rest is on its left and above it. */
const TURNED = { width: 0.92, height: 0.95, left: 0.4, top: 0.4 }
const WHOLE = { width: 1, height: 1, left: 0, top: 0 }
/** A share of the height: more of it would leave too little for the values. */
const MOST_FLOOR = 0.5

export class ChartRoom {
  readonly width: number
  readonly depth: number
  readonly height: number
  readonly x0: number
  readonly #top: number
  /** Where a step to the right, down and to the back leads on the chart. */
  readonly #right: { x: number; y: number }
  readonly #down: number
  readonly #back: { x: number; y: number }

  /** `depthShare` is the depth as a share of the width. */
  constructor(free: Rect, { rotX, rotY, rAngAx = false }: ViewAngles, depthShare: number) {
    const [a, b] = [(rotX * Math.PI) / 180, (rotY * Math.PI) / 180]
    const [lift, aside] = [Math.sin(a), Math.sin(b)]
    this.#right = rAngAx ? { x: 1, y: 0 } : { x: Math.cos(b), y: lift * aside }
    this.#down = rAngAx ? 1 : Math.cos(a)
    this.#back = { x: aside, y: rAngAx ? -lift : -lift * Math.cos(b) }
    const taken = rAngAx ? WHOLE : TURNED
    const [right, back] = [this.#right, this.#back]
    const [across, floor] = [right.x + depthShare * back.x, right.y - depthShare * back.y]
    this.width = Math.min((free.w * taken.width) / across, (free.h * taken.height * MOST_FLOOR) / Math.max(floor, FLATTEST))
    this.depth = depthShare * this.width
    this.height = Math.max((free.h * taken.height - this.width * floor) / this.#down, SMALLEST)
    this.x0 = free.x + (free.w - this.width * across) * taken.left
    this.#top = free.y + (free.h - this.height * this.#down - this.width * floor) * taken.top - this.depth * back.y
  }

  /** x runs to the right, y down from the top of the walls, z from the front to the back. */
  project(x: number, y: number, z: number): [number, number] {
    const [right, back] = [this.#right, this.#back]
    return [this.x0 + x * right.x + z * back.x, this.#top + y * this.#down + x * right.y + z * back.y]
  }

  /** A closed face with these corners, each as x, y and z. */
  face(...corners: readonly (readonly [number, number, number])[]): string {
    const points = corners.map(corner => this.project(...corner).map(value => Math.round(value * 100) / 100 + 0))
    return `${points.map(([x, y], at) => `${at === 0 ? 'M' : 'L'} ${x} ${y}`).join(' ')} Z`
  }

  yOf(value: number, range: Ticks): number {
    return this.height * (1 - shareOf(value, range))
  }
}

const SMALLEST = 20
const FLATTEST = 1e-6
/** A share of the free room: what the floor takes of its width. */
const FLOOR_SHARE = 0.8

export interface AxisLabels {
  texts: readonly string[]
  /** Not hidden; hidden ones may still take room. */
  isShown: boolean
  width: number
}

export function valueLabels({ valAxis }: ChartModel, pen: ChartPen, { ticks }: Ticks, isPercent = false): AxisLabels {
  const texts = ticks.map(tick => writtenTick(tick, valAxis, isPercent))
  const hasRoom = !valAxis?.hidden && !valAxis?.tickLblHidden
  return { texts, isShown: hasRoom && !valAxis?.tickLblGarbage, width: hasRoom ? pen.widest(texts, pen.labelSize) : 0 }
}

/** How many ticks there is room for shows only once the walls stand. */
export function withFittingTicks<Layout extends { room: ChartRoom }>(pen: ChartPen, layout: (maxIntervals?: number) => Layout): Layout {
  const { height } = layout().room
  return layout(Math.max(2, Math.min(10, Math.floor(height / (pen.labelSize * 1.75)))))
}

export function hasCategoryLabels({ catAxis }: ChartModel): boolean {
  return !catAxis?.hidden && !catAxis?.tickLblHidden && !catAxis?.tickLblGarbage
}

/** What labels and legend leave free. */
export function freeRoom(
  pen: ChartPen,
  model: ChartModel,
  { room: legend }: Legend,
  labels: AxisLabels,
  hasSeriesAxis: boolean,
  hasCategories: boolean,
): Rect {
  const { labelSize, catLabelSize, pad, node } = pen
  const names = model.series.map(({ name = '' }) => name)
  const behind = hasSeriesAxis ? (pen.widest(names, catLabelSize) + 8) / 2 : 0
  const x = pad + legend.left + labels.width + 8
  const y = pad + legend.top + labelSize * 0.6
  const right = node.box.w - pad - legend.right - behind
  const slot = Math.max(right - x, SMALLEST) / Math.max(model.categories.length, 1)
  const below = hasCategories ? Math.max(catLabelSize * 1.6, categoryLabels(model, pen, slot * FLOOR_SHARE).height) : 0
  const bottom = node.box.h - pad - below - legend.bottom
  return { x, y, w: Math.max(right - x, SMALLEST), h: Math.max(bottom - y, SMALLEST) }
}

function categoryLabels({ categories, catAxis }: ChartModel, pen: ChartPen, slot: number): FittedLabels {
  return fitLabels(categories, catAxis, pen.catLabelSize, pen, slot)
}

/** Walls with a line at each tick, the edges of the floor, and the labels of the ticks. */
export function drawWalls(pen: ChartPen, model: ChartModel, room: ChartRoom, range: Ticks, labels: AxisLabels): void {
  const { width: w, height: h, depth: d } = room
  const color = majorGridColor(model.valAxis, model) ?? DEFAULT_GRID
  type Corner = readonly [number, number, number]
  const line = (from: Corner, to: Corner): void => {
    const [[x1, y1], [x2, y2]] = [room.project(...from), room.project(...to)]
    pen.node.gridLines.push({ x1, y1, x2, y2, color })
  }
  for (const tick of range.ticks) {
    const y = room.yOf(tick, range)
    line([0, y, d], [w, y, d])
    line([0, y, 0], [0, y, d])
  }
  line([0, h, 0], [0, h, d])
  line([w, h, 0], [w, h, d])
  line([0, h, d], [w, h, d])
  line([0, 0, d], [0, h, d])
  const [[x1, y1], [x2, y2]] = [room.project(0, h, 0), room.project(w, h, 0)]
  pen.axisLine(x1, y1, x2, y2)
  if (!labels.isShown) return
  for (const [index, text] of labels.texts.entries()) {
    const [, y] = room.project(0, room.yOf(range.ticks[index]!, range), 0)
    pen.label(text, room.x0 - 6, y - pen.labelSize * 0.55, { size: pen.labelSize, color: pen.labelColor, align: 'right' })
  }
}

/** Each category at its place on the front edge, each series beside its row. */
export function drawFloorLabels(
  pen: ChartPen,
  model: ChartModel,
  room: ChartRoom,
  categoryX: ((index: number) => number) | undefined,
  seriesZ: ((index: number) => number) | undefined,
): void {
  const { catLabelSize: size, catLabelColor: color } = pen
  const count = model.categories.length
  const labels = categoryLabels(model, pen, (room.project(room.width, 0, 0)[0] - room.x0) / Math.max(count, 1))
  for (let index = 0; categoryX && index < count; index += labels.skip) {
    const [x, y] = room.project(categoryX(index), room.height, 0)
    drawLabel(pen, labels, index, { x, y, gap: 0.4 }, { size, color })
  }
  for (const [index, { name }] of seriesZ ? model.series.entries() : []) {
    const [x, y] = room.project(room.width, room.height, seriesZ!(index))
    if (name) pen.label(name, x + 6, y - size * 0.35, { size, color })
  }
}
