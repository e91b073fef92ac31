// Where the rows or columns of a sheet begin and how large they are, in pixels at full size. Equal neighbours are one stretch, so a
// million rows of one height take no more than one.

import { countBelow } from '../../../main/xlsx/package'

export interface Stretch {
  /** The place of the first. */
  start: number
  count: number
  /** The size of each of them; 0 when they are hidden. */
  sizePx: number
}

export class Lines {
  readonly count: number
  readonly totalPx: number
  readonly #stretches: readonly (Stretch & { fromPx: number })[]

  /** The stretches follow each other from the first line to the last. */
  constructor(stretches: readonly Stretch[]) {
    let fromPx = 0
    this.#stretches = stretches.map(stretch => {
      const placed = { ...stretch, fromPx }
      fromPx += stretch.count * stretch.sizePx
      return placed
    })
    this.totalPx = fromPx
    this.count = stretches.reduce((sum, { count }) => sum + count, 0)
  }

  sizeOf(place: number): number {
    return this.#stretchAt(place).sizePx
  }

  /** Also for the place after the last. */
  startOf(place: number): number {
    if (place >= this.count) return this.totalPx
    const { start, sizePx, fromPx } = this.#stretchAt(place)
    return fromPx + (place - start) * sizePx
  }

  /** The line that is shown there; the last one for all that lies beyond. */
  at(px: number): number {
    const index = countBelow(this.#stretches, px + 1e-6, ({ fromPx }) => fromPx) - 1
    // Hidden lines take no room: the next shown one begins at the same place.
    for (let at = Math.max(0, index); at < this.#stretches.length; at++) {
      const { start, count, sizePx, fromPx } = this.#stretches[at]!
      if (sizePx > 0 && px < fromPx + count * sizePx) return start + Math.max(0, Math.floor((px - fromPx) / sizePx))
    }
    return this.previousShown(this.count - 1)
  }

  isHidden(place: number): boolean {
    return this.sizeOf(place) === 0
  }

  /** The place itself, or the next that is shown; the last shown one when there is none after it. */
  nextShown(place: number): number {
    for (let at = place; at < this.count;) {
      const { start, count, sizePx } = this.#stretchAt(at)
      if (sizePx > 0) return at
      at = start + count
    }
    return this.previousShown(Math.min(place, this.count - 1))
  }

  previousShown(place: number): number {
    for (let at = place; at >= 0;) {
      const { start, sizePx } = this.#stretchAt(at)
      if (sizePx > 0) return at
      at = start - 1
    }
    return 0
  }

  #stretchAt(place: number): Stretch & { fromPx: number } {
    return this.#stretches[countBelow(this.#stretches, place + 1, ({ start }) => start) - 1]!
  }
}
