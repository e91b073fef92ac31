// Edges and centres that a moved element holds on to, and gaps as wide as those that are there.

import type { Point, Rect } from './places'

export interface Guide {
  from: Point
  to: Point
}

export interface Snapped {
  /** What has to be added to where the pointer would put it. */
  by: Point
  guides: Guide[]
}

type Axis = 'x' | 'y'
const SIDE = { x: 'w', y: 'h' } as const
const OTHER = { x: 'y', y: 'x' } as const

export function snap(moved: Rect, others: readonly Rect[], reachPx: number): Snapped {
  const across = snapAxis(moved, others, 'x', reachPx)
  const down = snapAxis(moved, others, 'y', reachPx)
  const by = { x: across?.by ?? 0, y: down?.by ?? 0 }
  const placed = { ...moved, x: moved.x + by.x, y: moved.y + by.y }
  return { by, guides: [across && guideOf(placed, across, 'x'), down && guideOf(placed, down, 'y')].filter(guide => guide !== undefined) }
}

interface Hold {
  by: number
  at: number
  other: Rect
}

function snapAxis(moved: Rect, others: readonly Rect[], axis: Axis, reachPx: number): Hold | undefined {
  let best: Hold | undefined
  const take = (from: number, to: number, other: Rect): void => {
    const by = to - from
    if (Math.abs(by) <= reachPx && Math.abs(by) < Math.abs(best?.by ?? Infinity)) best = { by, at: to, other }
  }
  for (const other of others) for (const to of linesOf(other, axis)) for (const from of linesOf(moved, axis)) take(from, to, other)
  for (const { at, other } of evenPlaces(moved, others, axis)) take(moved[axis], at, other)
  return best
}

function linesOf(rect: Rect, axis: Axis): number[] {
  const size = rect[SIDE[axis]]
  return [rect[axis], rect[axis] + size / 2, rect[axis] + size]
}

/** As far behind or before two neighbours as these stand apart. */
function evenPlaces(moved: Rect, others: readonly Rect[], axis: Axis): { at: number; other: Rect }[] {
  const side = SIDE[axis]
  const [start, length] = [OTHER[axis], SIDE[OTHER[axis]]]
  const row = others.filter(other => other[start] < moved[start] + moved[length] && other[start] + other[length] > moved[start])
  const sorted = row.toSorted((a, b) => a[axis] - b[axis])
  return sorted.slice(1).flatMap((right, index) => {
    const left = sorted[index]!
    const gap = right[axis] - left[axis] - left[side]
    if (gap <= 0) return []
    return [
      { at: right[axis] + right[side] + gap, other: right },
      { at: left[axis] - gap - moved[side], other: left },
    ]
  })
}

/** From the one to the other, along the line that both touch. */
function guideOf(moved: Rect, { at, other }: Hold, axis: Axis): Guide {
  const along = OTHER[axis]
  const side = SIDE[along]
  const [from, to] = [Math.min(moved[along], other[along]), Math.max(moved[along] + moved[side], other[along] + other[side])]
  return axis === 'x' ? { from: { x: at, y: from }, to: { x: at, y: to } } : { from: { x: from, y: at }, to: { x: to, y: at } }
}
