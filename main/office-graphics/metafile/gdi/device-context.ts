// A device context: what pens, brushes, fonts and modes are selected, and where logical coordinates lie on the surface. Both kinds of
// metafiles are lists of orders to one.

import { MAX_SAVED, NO_CLIP, changeClip, type Clip, type ClipChange } from '../clip'
import { IDENTITY, mapPoint, moved, multiply, scaleOf, type Box, type Matrix } from '../matrix'
import { rectangle, type Path } from '../path'
import type { Surface } from '../surface'
import { FIRST_BRUSH, FIRST_FONT, FIRST_PEN, type Brush, type Font, type GdiObject, type Pen } from './objects'

/** What is saved and restored together. Its values are replaced, never changed, so a copy of the record is enough. */
export interface DeviceState {
  pen: Pen
  brush: Brush
  font: Font
  textColour: string
  backColour: string
  /** Gaps in dashed lines and hatches, and what is behind letters, get the colour of the background. */
  isOpaque: boolean
  /** How pens and brushes mix with what is there; 13 covers it. */
  mix: number
  fillRule: CanvasFillRule
  miterLimit: number
  textAlign: number
  position: readonly [x: number, y: number]
  isArcClockwise: boolean
  clip: Clip
  world: Matrix
  mapMode: number
  windowOrigin: readonly [x: number, y: number]
  windowExtent: readonly [x: number, y: number]
  viewportOrigin: readonly [x: number, y: number]
  viewportExtent: readonly [x: number, y: number]
}

export interface Device {
  /** From units of the device for which the picture was made to pixels. */
  toPixels: Matrix
  unitsPerMm: readonly [x: number, y: number]
  /** Width of the thinnest line, in pixels. */
  thinnest: number
}

export const FREE_SCALE = 8
const EQUAL_SCALES = 7
/** Millimetres in a logical unit of the other modes, whose y axis points up. */
const FIXED_SCALES = new Map([
  [2, 0.1],
  [3, 0.01],
  [4, 0.254],
  [5, 0.0254],
  [6, 25.4 / 1440],
])

export class DeviceContext {
  readonly surface: Surface
  readonly device: Device
  /** A number may be taken by something that cannot be seen, such as a palette. */
  readonly objects = new Map<number, GdiObject | undefined>()
  state: DeviceState
  /** While it is open, shapes are added to it in place of being painted. Its points are pixels. */
  openPath: Path | undefined
  /** The last one that was closed. */
  path: Path | undefined
  /** While others draw the same picture, this one only follows. */
  isMuted = false
  /** Those that were forgotten keep their place, since levels are counted. */
  readonly #saved: (DeviceState | undefined)[] = []

  constructor(surface: Surface, device: Device, start: Partial<DeviceState> = {}) {
    this.surface = surface
    this.device = device
    this.state = {
      pen: FIRST_PEN,
      brush: FIRST_BRUSH,
      font: FIRST_FONT,
      textColour: '#000000',
      backColour: '#ffffff',
      isOpaque: true,
      mix: 13,
      fillRule: 'evenodd',
      miterLimit: 10,
      textAlign: 0,
      position: [0, 0],
      isArcClockwise: false,
      clip: NO_CLIP,
      world: IDENTITY,
      mapMode: 1,
      windowOrigin: [0, 0],
      windowExtent: [1, 1],
      viewportOrigin: [0, 0],
      viewportExtent: [1, 1],
      ...start,
    }
  }

  save(): void {
    const level = this.#saved.push({ ...this.state })
    if (level > MAX_SAVED) this.#saved[level - 1 - MAX_SAVED] = undefined
  }

  /** A level from 1 on, or how many levels back from 0; others are passed over. */
  restore(level: number): void {
    const index = level < 0 ? this.#saved.length + level : level - 1
    const state = this.#saved[index]
    if (!state) return
    this.state = state
    this.#saved.length = index
  }

  select(object: GdiObject | undefined): void {
    if (object?.kind === 'pen') this.state.pen = object
    if (object?.kind === 'brush') this.state.brush = object
    if (object?.kind === 'font') this.state.font = object
  }

  /** From logical coordinates to units of the device. */
  get toDevice(): Matrix {
    return multiply(this.state.world, this.#pageToDevice())
  }

  /** From logical coordinates to pixels. */
  get matrix(): Matrix {
    return multiply(this.toDevice, this.device.toPixels)
  }

  /** In pixels; without a limit, never thinner than can be seen. */
  lineWidth(width: number, thinnest = this.device.thinnest): number {
    return Math.max(thinnest, width * scaleOf(this.matrix))
  }

  /** Sides lie between pixels, or neighbours that are cut out would leave a line between them. */
  changeClipBox({ left, top, right, bottom }: Box, change: ClipChange): void {
    const [x1, y1, x2, y2] = [...mapPoint(this.matrix, left, top), ...mapPoint(this.matrix, right, bottom)].map(Math.round)
    const isUpright = this.matrix[1] === 0 && this.matrix[2] === 0
    const box = rectangle(isUpright ? { left: x1!, top: y1!, right: x2!, bottom: y2! } : { left, top, right, bottom })
    this.changeClip(isUpright ? box : box.mapped(this.matrix), change)
  }

  /** Takes a path in pixels. */
  changeClip(path: Path, change: ClipChange, rule: CanvasFillRule = 'nonzero'): void {
    this.state.clip = changeClip(this.state.clip, { path, rule }, change)
  }

  #pageToDevice(): Matrix {
    const { mapMode, windowOrigin, viewportOrigin } = this.state
    const [x, y] = this.#scales(mapMode)
    return multiply(moved(-windowOrigin[0], -windowOrigin[1]), [x, 0, 0, y, ...viewportOrigin])
  }

  #scales(mapMode: number): readonly [x: number, y: number] {
    const { windowExtent, viewportExtent } = this.state
    const mm = FIXED_SCALES.get(mapMode)
    if (mm !== undefined) return [mm * this.device.unitsPerMm[0], -mm * this.device.unitsPerMm[1]]
    if (mapMode !== FREE_SCALE && mapMode !== EQUAL_SCALES) return [1, 1]
    const [x, y] = [viewportExtent[0] / (windowExtent[0] || 1), viewportExtent[1] / (windowExtent[1] || 1)]
    if (mapMode === FREE_SCALE) return [x, y]
    const least = Math.min(Math.abs(x), Math.abs(y))
    return [Math.sign(x) * least, Math.sign(y) * least]
  }
}
