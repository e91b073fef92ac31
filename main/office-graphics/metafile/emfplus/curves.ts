// Curves through points: each leaves a point in the direction from the one before it to the one after it.

import { Path } from '../path'

/**
 * Builds cardinal splines as Bézier segments from a flat list of x and y: both exported functions
 * choose the range and how indexes beyond the ends are resolved, and curveThrough does the rest.
 */
export function openCurve(points: readonly number[], tension: number, first: number, segments: number): Path {
  const last = Math.min(points.length / 2 - 1, first + segments)
  return curveThrough(points, tension, first, last, index => Math.min(points.length / 2 - 1, Math.max(0, index)))
}

export function closedCurve(points: readonly number[], tension: number): Path {
  const count = points.length / 2
  // Running up to `count` adds the segment from the last point back to the first; index -1 wraps
  // to the last point.
  return curveThrough(points, tension, 0, count, index => (index + count) % count).close()
}

function curveThrough(points: readonly number[], tension: number, from: number, to: number, wrap: (index: number) => number): Path {
  const at = (index: number): [number, number] => [points[wrap(index) * 2]!, points[wrap(index) * 2 + 1]!]
  const path = new Path().moveTo(...at(from))
  for (let index = from; index < to; index++) {
    const [[x0, y0], [x1, y1], [x2, y2], [x3, y3]] = [at(index - 1), at(index), at(index + 1), at(index + 2)]
    // A third, because a Bézier's control points lie a third of the tangent away from its ends.
    const reach = tension / 3
    path.curveTo(x1 + (x2 - x0) * reach, y1 + (y2 - y0) * reach, x2 - (x3 - x1) * reach, y2 - (y3 - y1) * reach, x2, y2)
  }
  return path
}
