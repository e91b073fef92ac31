// The state of a drawing in EMF+, and where its coordinates lie on the surface.

import { MAX_SAVED, NO_CLIP, type Clip } from '../clip'
import type { Device } from '../gdi/device-context'
import { IDENTITY, multiply, scaled, type Matrix } from '../matrix'
import type { DrawInner } from '../metafile'
import type { Surface } from '../surface'
import type { PlusObject } from './objects'

/** What is saved and restored together. Its values are replaced, never changed. */
export interface PlusState {
  world: Matrix
  unit: number
  unitScale: number
  /** From the coordinates of a page to units of the device, when the page lies inside another. */
  outer: Matrix
  clip: Clip
}

const PIXELS = 2
const FIRST_STATE: PlusState = { world: IDENTITY, unit: PIXELS, unitScale: 1, outer: IDENTITY, clip: NO_CLIP }

/** Parts of an inch, by the number of the unit. */
const INCHES = new Map([
  [3, 1 / 72],
  [4, 1],
  [5, 1 / 300],
  [6, 1 / 25.4],
])

export class PlusContext {
  readonly objects = new Map<number, PlusObject>()
  dotsPerInch = 96
  state = FIRST_STATE
  readonly #saved = new Map<number, PlusState>()

  constructor(
    readonly surface: Surface,
    readonly device: Device,
    readonly drawInner: DrawInner,
  ) {}

  /** Nothing when the number names an object of another kind. */
  object<Kind extends PlusObject['kind']>(kind: Kind, number: number): Extract<PlusObject, { kind: Kind }> | undefined {
    const object = this.objects.get(number & 255)
    return object?.kind === kind ? (object as Extract<PlusObject, { kind: Kind }>) : undefined
  }

  change(change: Partial<PlusState>): void {
    this.state = { ...this.state, ...change }
  }

  save(id: number): void {
    this.#saved.set(id, this.state)
    if (this.#saved.size > MAX_SAVED) this.#saved.delete(this.#saved.keys().next().value!)
  }

  /** What was saved later is gone with it. */
  restore(id: number): void {
    const state = this.#saved.get(id)
    if (!state) return
    this.state = state
    const ids = [...this.#saved.keys()]
    for (const later of ids.slice(ids.indexOf(id))) this.#saved.delete(later)
  }

  /** What is drawn from now on lies on a page of its own, placed on the present one. */
  beginContainer(id: number, place: Matrix = IDENTITY): void {
    this.save(id)
    const outer = multiply(place, multiply(multiply(this.state.world, this.#pageScale()), this.state.outer))
    this.change({ world: IDENTITY, unit: PIXELS, unitScale: 1, outer })
  }

  /** From the coordinates of records to pixels. */
  get matrix(): Matrix {
    return multiply(this.state.world, this.pageMatrix)
  }

  get pageMatrix(): Matrix {
    return multiply(multiply(this.#pageScale(), this.state.outer), this.device.toPixels)
  }

  /** How many units of the page a length has that is given in a unit of its own. */
  inPageUnits(length: number, unit: number): number {
    return unit === 0 ? length : (length * this.#dotsIn(unit)) / (this.#dotsIn(this.state.unit) * this.state.unitScale || 1)
  }

  #pageScale(): Matrix {
    const scale = this.#dotsIn(this.state.unit) * this.state.unitScale
    return scaled(scale, scale)
  }

  #dotsIn(unit: number): number {
    return (INCHES.get(unit) ?? 1 / this.dotsPerInch) * this.dotsPerInch
  }
}
