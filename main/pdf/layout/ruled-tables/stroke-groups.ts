// Strokes that touch belong to one drawing.

import { connectedGroups, touches } from '../measures'
import type { ShapeStroke } from '../records'

export const CONNECT_TOL = 2.5
/** Only strokes that reach one square of this size are compared: a page may hold thousands. */
const GROUP_CELL_PT = 24

export function groupStrokes(strokes: readonly ShapeStroke[]): ShapeStroke[][] {
  return connectedGroups(strokes, touchingPairs(strokes))
}

function* touchingPairs(strokes: readonly ShapeStroke[]): Generator<[number, number]> {
  for (const cell of cellsOf(strokes)) {
    for (const [place, a] of cell.entries()) {
      for (let other = 0; other < place; other++) {
        const b = cell[other]!
        if (touches(strokes[a]!.box, strokes[b]!.box, CONNECT_TOL)) yield [a, b]
      }
    }
  }
}

/** Indices of the strokes that reach each square of the page. */
function cellsOf(strokes: readonly ShapeStroke[]): Iterable<number[]> {
  const cells = new Map<string, number[]>()
  const cellAt = (position: number) => Math.floor(position / GROUP_CELL_PT)
  for (const [index, { box }] of strokes.entries()) {
    for (let row = cellAt(box.y0 - CONNECT_TOL); row <= cellAt(box.y1 + CONNECT_TOL); row++) {
      for (let column = cellAt(box.x0 - CONNECT_TOL); column <= cellAt(box.x1 + CONNECT_TOL); column++) {
        const key = `${row} ${column}`
        const cell = cells.get(key)
        if (cell) cell.push(index)
        else cells.set(key, [index])
      }
    }
  }
  return cells.values()
}
