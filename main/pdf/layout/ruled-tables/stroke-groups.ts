// Strokes that touch belong to one drawing.

import type { Rect } from '../measures'
import type { ShapeStroke } from '../records'

export const CONNECT_TOL = 2.5
/** Only strokes that reach one square of this size are compared: a page may hold thousands. */
const GROUP_CELL_PT = 24

export function touches(a: Rect, b: Rect, tolerance: number): boolean {
  return a.x0 <= b.x1 + tolerance && b.x0 <= a.x1 + tolerance && a.y0 <= b.y1 + tolerance && b.y0 <= a.y1 + tolerance
}

/** Strokes that touch, directly or through others; in the order of their first strokes. */
export function groupStrokes(strokes: readonly ShapeStroke[]): ShapeStroke[][] {
  const parents = strokes.map((_, index) => index)
  const rootOf = (index: number): number => {
    while (parents[index] !== index) index = parents[index] = parents[parents[index]!]!
    return index
  }
  for (const cell of cellsOf(strokes)) {
    for (const [place, a] of cell.entries()) {
      for (const b of cell.slice(0, place)) {
        const [first, second] = [rootOf(a), rootOf(b)]
        if (first === second || !touches(strokes[a]!.box, strokes[b]!.box, CONNECT_TOL)) continue
        parents[Math.max(first, second)] = Math.min(first, second)
      }
    }
  }
  const groups = new Map<number, ShapeStroke[]>()
  for (const [index, stroke] of strokes.entries()) {
    const root = rootOf(index)
    const group = groups.get(root)
    if (group) group.push(stroke)
    else groups.set(root, [stroke])
  }
  return [...groups.values()]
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
