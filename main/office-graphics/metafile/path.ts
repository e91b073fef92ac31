// Outlines: figures of lines and Bézier curves.

import { ellipseCurves } from '../geometry'
import { mapPoint, type Box, type Matrix } from './matrix'

/** What a canvas offers to take an outline. */
export type PathTarget = Pick<CanvasPath, 'moveTo' | 'lineTo' | 'bezierCurveTo' | 'closePath'>

const FULL_TURN = 2 * Math.PI

export class Path {
  readonly #steps: ('M' | 'L' | 'C' | 'Z')[] = []
  readonly #numbers: number[] = []

  get isEmpty(): boolean {
    return this.#steps.length === 0
  }

  get pointCount(): number {
    return this.#numbers.length / 2
  }

  /** Where the open figure ends; nothing after one that was closed. */
  get end(): readonly [x: number, y: number] | undefined {
    const last = this.#steps.at(-1)
    return last && last !== 'Z' ? [this.#numbers.at(-2)!, this.#numbers.at(-1)!] : undefined
  }

  moveTo(x: number, y: number): this {
    return this.#add('M', x, y)
  }

  lineTo(x: number, y: number): this {
    return this.#add(this.end ? 'L' : 'M', x, y)
  }

  curveTo(x1: number, y1: number, x2: number, y2: number, x: number, y: number): this {
    if (!this.end) this.moveTo(x1, y1)
    return this.#add('C', x1, y1, x2, y2, x, y)
  }

  close(): this {
    return this.end ? this.#add('Z') : this
  }

  /** Lines through all points, each an x and a y, going on from where the path ends. */
  linesTo(points: readonly number[]): this {
    for (let at = 0; at + 1 < points.length; at += 2) this.lineTo(points[at]!, points[at + 1]!)
    return this
  }

  /** Each curve takes three points; what is left over is no curve. */
  curvesTo(points: readonly number[]): this {
    for (let at = 0; at + 5 < points.length; at += 6) {
      this.curveTo(points[at]!, points[at + 1]!, points[at + 2]!, points[at + 3]!, points[at + 4]!, points[at + 5]!)
    }
    return this
  }

  /** Angles are those of the circle that the ellipse was before it was stretched. */
  arcTo(box: Box, start: number, sweep: number): this {
    const [x, y] = [(box.left + box.right) / 2, (box.top + box.bottom) / 2]
    const [radiusX, radiusY] = [Math.abs(box.right - box.left) / 2, Math.abs(box.bottom - box.top) / 2]
    this.lineTo(x + radiusX * Math.cos(start), y + radiusY * Math.sin(start))
    return this.curvesTo(ellipseCurves(x, y, radiusX, radiusY, start, Math.max(-FULL_TURN, Math.min(FULL_TURN, sweep))).flat())
  }

  /** A path that is joined goes on from the end of this one, where it begins. */
  append(path: Path, isJoined = false): this {
    // Not spread into a call, which takes only some ten thousand arguments.
    for (let at = isJoined ? 1 : 0; at < path.#steps.length; at++) this.#steps.push(path.#steps[at]!)
    for (let at = isJoined ? 2 : 0; at < path.#numbers.length; at++) this.#numbers.push(path.#numbers[at]!)
    return this
  }

  mapped(matrix: Matrix): Path {
    const path = new Path()
    for (const step of this.#steps) path.#steps.push(step)
    for (let at = 0; at < this.#numbers.length; at += 2) {
      const [x, y] = mapPoint(matrix, this.#numbers[at]!, this.#numbers[at + 1]!)
      path.#numbers.push(x, y)
    }
    return path
  }

  /** Around all points, those that only pull at a curve as well. */
  box(): Box {
    const box = { left: Infinity, top: Infinity, right: -Infinity, bottom: -Infinity }
    for (let at = 0; at < this.#numbers.length; at += 2) {
      const [x, y] = [this.#numbers[at]!, this.#numbers[at + 1]!]
      box.left = Math.min(box.left, x)
      box.right = Math.max(box.right, x)
      box.top = Math.min(box.top, y)
      box.bottom = Math.max(box.bottom, y)
    }
    return box
  }

  trace(target: PathTarget): void {
    const numbers = this.#numbers
    let at = 0
    for (const step of this.#steps) {
      if (step === 'Z') target.closePath()
      else if (step === 'M') target.moveTo(numbers[at++]!, numbers[at++]!)
      else if (step === 'L') target.lineTo(numbers[at++]!, numbers[at++]!)
      else {
        target.bezierCurveTo(numbers[at]!, numbers[at + 1]!, numbers[at + 2]!, numbers[at + 3]!, numbers[at + 4]!, numbers[at + 5]!)
        at += 6
      }
    }
  }

  #add(step: 'M' | 'L' | 'C' | 'Z', ...numbers: number[]): this {
    this.#steps.push(step)
    this.#numbers.push(...numbers)
    return this
  }
}

export function polygon(points: readonly number[]): Path {
  return new Path().linesTo(points).close()
}

export function rectangle({ left, top, right, bottom }: Box): Path {
  return polygon([left, top, right, top, right, bottom, left, bottom])
}

export function ellipse(box: Box): Path {
  return new Path().arcTo(box, 0, FULL_TURN).close()
}

/** Corners as wide and as high as a box with these sides would round them. */
export function roundedRectangle(box: Box, cornerWidth: number, cornerHeight: number): Path {
  const [left, right] = [Math.min(box.left, box.right), Math.max(box.left, box.right)]
  const [top, bottom] = [Math.min(box.top, box.bottom), Math.max(box.top, box.bottom)]
  const width = Math.min(Math.abs(cornerWidth), right - left)
  const height = Math.min(Math.abs(cornerHeight), bottom - top)
  const quarter = FULL_TURN / 4
  return new Path()
    .arcTo({ left, top, right: left + width, bottom: top + height }, 2 * quarter, quarter)
    .arcTo({ left: right - width, top, right, bottom: top + height }, 3 * quarter, quarter)
    .arcTo({ left: right - width, top: bottom - height, right, bottom }, 0, quarter)
    .arcTo({ left, top: bottom - height, right: left + width, bottom }, quarter, quarter)
    .close()
}
