// The lines of a grid, each drawn in one piece or in many.

import { mergeIntervals, type Interval } from '../measures'

/** A share of a span, for its border to count as drawn. */
const BORDER_COVER_MIN = 0.5

export interface GridLine {
  /** Across the line. */
  pos: number
  /** Along it. */
  segments: Interval[]
  /** Supplied because the table shows it without drawing it. */
  virtual: boolean
}

export function virtualLine(pos: number, lo: number, hi: number): GridLine {
  return { pos, segments: [{ lo, hi }], virtual: true }
}

/** How much of the span is drawn, in points. */
export function coverage({ segments }: GridLine, lo: number, hi: number): number {
  const drawn = segments.map(segment => ({ lo: Math.max(lo, segment.lo), hi: Math.min(hi, segment.hi) }))
  return mergeIntervals(drawn.filter(segment => segment.hi > segment.lo)).reduce((sum, segment) => sum + segment.hi - segment.lo, 0)
}

export function borderPresent(line: GridLine, lo: number, hi: number): boolean {
  return line.virtual || coverage(line, lo, hi) >= BORDER_COVER_MIN * (hi - lo)
}

/** Positions that lie within `tolerance` of each other become one, in ascending order. */
export function clusterPositions<Item>(
  items: readonly Item[],
  positionOf: (item: Item) => number,
  tolerance: number,
): { pos: number; items: Item[] }[] {
  const clusters: { pos: number; items: Item[] }[] = []
  for (const item of items.toSorted((a, b) => positionOf(a) - positionOf(b))) {
    const last = clusters.at(-1)
    const position = positionOf(item)
    if (last && position - last.pos <= tolerance) {
      last.items.push(item)
      last.pos = (last.pos + position) / 2
    } else clusters.push({ pos: position, items: [item] })
  }
  return clusters
}
