// The room that solid charts stand in: a floor, a back wall and a wall on the left, seen from an angle.

import type { ChartModel } from '../../model'
import { DEFAULT_GRID, majorGridColor } from '../looks'
import type { ChartPen, Rect } from '../pen'
import type { Legend } from '../legend'
import { shareOf, type Ticks } from '../ticks'
import { drawLabel, fitLabels, type FittedLabels } from '../cartesian/axis-labels'

export interface ViewAngles {
  rotX: number
  rotY: number
}

/** How much of the free room the chart takes, and where it stands in it; what is left over is shared out by the last two. */
export interface RoomFill {
  width: number
  height: number
  left: number
  top: number
}

export class ChartRoom {
  readonly width: number
  readonly depth: number
  readonly height: number
  readonly x0: number
  readonly #top: number
  readonly #cos: { x: number; y: number }
  readonly #sin: { x: number; y: number }

  /** `depthShare` is the depth as a share of the width. */
  constructor(free: Rect, { rotX, rotY }: ViewAngles, depthShare: number, fill: RoomFill) {
    const [a, b] = [(rotX * Math.PI) / 180, (rotY * Math.PI) / 180]
    this.#cos = { x: Math.cos(a), y: Math.cos(b) }
    this.#sin = { x: Math.sin(a), y: Math.sin(b) }
    const { x: cosA, y: cosB } = this.#cos
    const { x: sinA, y: sinB } = this.#sin
    this.width = (free.w * fill.width) / (cosB + depthShare * sinB)
    this.depth = depthShare * this.width
    const floor = this.width * sinA * sinB + this.depth * sinA * cosB
    this.height = Math.max((free.h * fill.height - floor) / cosA, SMALLEST)
    this.x0 = free.x + (free.w - this.width * cosB - this.depth * sinB) * fill.left
    this.#top = free.y + (free.h - this.height * cosA - floor) * fill.top + this.depth * sinA * cosB
  }

  /** x runs to the right, y down from the top of the walls, z from the front to the back. */
  project(x: number, y: number, z: number): [number, number] {
    const { x: cosA, y: cosB } = this.#cos
    const { x: sinA, y: sinB } = this.#sin
    return [this.x0 + x * cosB + z * sinB, this.#top + y * cosA + x * sinA * sinB - z * sinA * cosB]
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
/** A share of the free room: what the floor takes of its width. */
const FLOOR_SHARE = 0.8

export interface AxisLabels {
  texts: readonly string[]
  /** Not hidden; hidden ones may still take room. */
  isShown: boolean
  width: number
}

export function valueLabels({ valAxis }: ChartModel, pen: ChartPen, texts: readonly string[]): AxisLabels {
  const hasRoom = !valAxis?.hidden && !valAxis?.tickLblHidden
  return { texts, isShown: hasRoom && !valAxis?.tickLblGarbage, width: hasRoom ? pen.widest(texts, pen.labelSize) : 0 }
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
