// Strokes that touch belong to one drawing.

import { touchingGroups } from '../measures'
import type { ShapeStroke } from '../records'

export const CONNECT_TOL = 2.5

export function groupStrokes(strokes: readonly ShapeStroke[]): ShapeStroke[][] {
  return touchingGroups(strokes, CONNECT_TOL)
}
