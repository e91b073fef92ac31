// Which paths are rectangles, however they were drawn.

import { rectAround, type Point, type Rect } from '../measures'
import type { Subpath } from '../records'

/** Coordinates this near count as equal. */
export const AXIS_TOL = 0.5

/** Nothing when the path is no upright rectangle. It need not be closed. */
export function rectOfSubpath({ points }: Pick<Subpath, 'points'>): Rect | undefined {
  const corners = cornersOf(points)
  if (corners.length !== 4) return undefined
  const sides = corners.map((corner, index) => directionOf(corner, corners[(index + 1) & 3]!))
  const [first, second] = sides
  const alternates = sides[2] === first && sides[3] === second && first !== second
  return alternates && first !== undefined && second !== undefined ? rectAround(corners) : undefined
}

/** Nothing for a slanted side, and for one without length. */
function directionOf(a: Point, b: Point): 'h' | 'v' | undefined {
  const isHorizontal = isNear(a.y, b.y)
  const isVertical = isNear(a.x, b.x)
  if (isHorizontal === isVertical) return undefined
  return isHorizontal ? 'h' : 'v'
}

/** The points without those that lie on each other or in the middle of a side. */
function cornersOf(points: readonly Point[]): Point[] {
  const corners: Point[] = []
  for (const point of points) if (corners.length === 0 || !isSamePoint(corners.at(-1)!, point)) corners.push(point)
  if (corners.length > 1 && isSamePoint(corners[0]!, corners.at(-1)!)) corners.pop()
  for (let index = 0; index < corners.length && corners.length > 4;) {
    const point = corners[index]!
    const around = [corners.at(index - 1)!, corners[(index + 1) % corners.length]!]
    const isOnSide = around.every(({ x }) => isNear(x, point.x)) || around.every(({ y }) => isNear(y, point.y))
    if (isOnSide) corners.splice(index, 1)
    index = isOnSide ? 0 : index + 1
  }
  return corners
}

function isSamePoint(a: Point, b: Point): boolean {
  return isNear(a.x, b.x) && isNear(a.y, b.y)
}

export function isNear(a: number, b: number): boolean {
  return Math.abs(a - b) <= AXIS_TOL
}
