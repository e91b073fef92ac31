// Writes outlines as SVG path data.

import { ellipseCurves } from '../../../office-graphics/geometry'

const DEGREE = Math.PI / 180

type MapPoint = (x: number, y: number) => readonly [number, number]

/** Each command returns the builder. Coordinates are absolute. */
export class PathB {
  readonly #commands: string[] = []
  #map: MapPoint | undefined

  /** `map` mirrors or turns whatever is drawn. */
  constructor(map?: MapPoint) {
    this.#map = map
  }

  M(x: number, y: number): this {
    return this.#add('M', x, y)
  }

  L(x: number, y: number): this {
    return this.#add('L', x, y)
  }

  Q(x1: number, y1: number, x: number, y: number): this {
    return this.#add('Q', x1, y1, x, y)
  }

  C(x1: number, y1: number, x2: number, y2: number, x: number, y: number): this {
    return this.#add('C', x1, y1, x2, y2, x, y)
  }

  Z(): this {
    return this.#add('Z')
  }

  /** A closed outline with these corners, as x and y in turn. */
  polygon(...points: number[]): this {
    return this.lines(...points).Z()
  }

  lines(...points: number[]): this {
    return this.M(points[0]!, points[1]!).lineTo(...points.slice(2))
  }

  lineTo(...points: number[]): this {
    for (let at = 0; at < points.length; at += 2) this.L(points[at]!, points[at + 1]!)
    return this
  }

  /**
   * Part of an ellipse, in degrees clockwise from the right; the angles are those of the circle that it was before it was stretched.
   * `lead` goes to its start first; without it the path is there already.
   */
  arc(x: number, y: number, rx: number, ry: number, startDeg: number, sweepDeg: number, lead?: 'M' | 'L'): this {
    const start = startDeg * DEGREE
    if (lead) this[lead](x + rx * Math.cos(start), y + ry * Math.sin(start))
    if (sweepDeg === 0) return this
    for (const [x1, y1, x2, y2, endX, endY] of ellipseCurves(x, y, rx, ry, start, sweepDeg * DEGREE)) {
      this.C(x1!, y1!, x2!, y2!, endX!, endY!)
    }
    return this
  }

  /** A whole one. Holes run the other way round. */
  ellipse(x: number, y: number, rx: number, ry: number, isHole = false): this {
    return this.arc(x, y, rx, ry, 0, isHole ? -360 : 360, 'M').Z()
  }

  /** What follows is mirrored or turned. */
  through(map: MapPoint): this {
    this.#map = map
    return this
  }

  d(): string {
    return this.#commands.join(' ')
  }

  #add(command: string, ...points: number[]): this {
    const mapped = this.#map ? points.flatMap((x, at) => (at % 2 === 0 ? this.#map!(x, points[at + 1]!) : [])) : points
    this.#commands.push([command, ...mapped.map(R2)].join(' '))
    return this
  }
}

/** Rounded to hundredths, never to a negative zero. */
export function R2(value: number): number {
  return Math.round(value * 100) / 100 + 0
}
