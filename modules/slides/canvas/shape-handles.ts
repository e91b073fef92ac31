// The handles that change the proportions of preset shapes: how round a corner is, how long an arrow's head. Each sets one or two guides
// of the shape, whose values count 100000ths of a side.

import type { ShapeNode } from '../../../main/slides/render/channels'
import { turned, type Point } from '../deck/places'

/** Width and height of the box, halves of them, and its shorter side. */
type Side = 'w' | 'h' | 'w/2' | 'h/2' | 'ss'

/** How a guide places its handle across or down. */
interface Guide {
  name: string
  /** Without a value in the file. */
  usual: number
  side: Side
  /** Where it counts from: 0 is the left or upper edge, 1 the other. */
  from?: 0 | 0.5 | 1
  /** Towards that edge. */
  isBackwards?: true
  /** Shares of the side. Else the handle may go as far as the box. */
  range?: readonly [least: number, most: number]
}

/** A number stands for a fixed share of the box. */
interface ShapeHandle {
  x: Guide | number
  y: Guide | number
}

const corner = (usual: number, name = 'adj', most = 0.5): Guide => ({ name, usual, side: 'ss', range: [0, most] })
const fromEnd = (guide: Guide): Guide => ({ ...guide, from: 1, isBackwards: true })
const upwards = (name: string, usual: number, side: Side, most = 1): Guide => ({
  name,
  usual,
  side,
  from: 0.5,
  isBackwards: true,
  range: [0, most],
})
const headLength: Guide = { name: 'adj2', usual: 50_000, side: 'ss' }
const CALLOUT: ShapeHandle[] = [
  {
    x: { name: 'adj1', usual: -20_833, side: 'w', from: 0.5, range: [-20, 20] },
    y: { name: 'adj2', usual: 62_500, side: 'h', from: 0.5, range: [-20, 20] },
  },
]

const acrossTop = (guide: Guide): ShapeHandle[] => [{ x: guide, y: 0 }]
const star = (usual: number): ShapeHandle[] => [{ x: 0.5, y: upwards('adj', usual, 'h', 0.5) }]
const arrow = (headFrom: (guide: Guide) => Guide, tail: 0 | 1): ShapeHandle[] => [
  { x: tail, y: upwards('adj1', 50_000, 'h/2') },
  { x: headFrom(headLength), y: 0 },
]
const uprightArrow = (headFrom: (guide: Guide) => Guide, tail: 0 | 1): ShapeHandle[] => [
  { x: upwards('adj1', 50_000, 'w/2'), y: tail },
  { x: 0, y: headFrom(headLength) },
]
const twoCorners = (first: number, second: number): ShapeHandle[] => [
  { x: corner(first, 'adj1'), y: 0 },
  { x: fromEnd(corner(second, 'adj2')), y: 0 },
]
const same = (guide: Guide): Guide => guide

const HANDLES: Record<string, readonly ShapeHandle[]> = {
  roundRect: acrossTop(corner(16_667)),
  round1Rect: acrossTop(fromEnd(corner(16_667))),
  snip1Rect: acrossTop(fromEnd(corner(16_667))),
  round2SameRect: acrossTop(fromEnd(corner(16_667, 'adj1'))),
  snip2SameRect: acrossTop(fromEnd(corner(16_667, 'adj1'))),
  round2DiagRect: twoCorners(16_667, 0),
  snip2DiagRect: twoCorners(0, 16_667),
  snipRoundRect: twoCorners(16_667, 16_667),
  triangle: acrossTop({ name: 'adj', usual: 50_000, side: 'w' }),
  parallelogram: acrossTop({ name: 'adj', usual: 25_000, side: 'ss' }),
  trapezoid: acrossTop({ name: 'adj', usual: 25_000, side: 'ss' }),
  hexagon: acrossTop({ name: 'adj', usual: 25_000, side: 'ss' }),
  octagon: acrossTop(corner(29_289)),
  plus: acrossTop(corner(25_000)),
  plaque: acrossTop(corner(16_667)),
  bevel: acrossTop(corner(12_500)),
  frame: acrossTop(corner(12_500, 'adj1')),
  donut: [{ x: corner(25_000), y: 0.5 }],
  noSmoking: [{ x: corner(18_750), y: 0.5 }],
  foldedCorner: [{ x: fromEnd(corner(16_667)), y: 1 }],
  can: [{ x: 0.5, y: corner(25_000) }],
  cube: [{ x: 0, y: corner(25_000, 'adj', 1) }],
  homePlate: acrossTop(fromEnd({ name: 'adj', usual: 50_000, side: 'ss' })),
  chevron: acrossTop(fromEnd({ name: 'adj', usual: 50_000, side: 'ss' })),
  rightArrow: arrow(fromEnd, 0),
  stripedRightArrow: arrow(fromEnd, 0),
  notchedRightArrow: arrow(fromEnd, 1),
  leftArrow: arrow(same, 1),
  leftRightArrow: [
    { x: 0.5, y: upwards('adj1', 50_000, 'h/2') },
    { x: headLength, y: 0 },
  ],
  upArrow: uprightArrow(same, 1),
  downArrow: uprightArrow(fromEnd, 0),
  upDownArrow: [
    { x: upwards('adj1', 50_000, 'w/2'), y: 0.5 },
    { x: 0, y: headLength },
  ],
  star4: star(12_500),
  star5: star(19_098),
  star6: star(28_868),
  star7: star(34_601),
  star8: star(37_500),
  star10: star(42_533),
  star12: star(37_500),
  star16: star(37_500),
  star24: star(37_500),
  star32: star(37_500),
  leftBracket: [{ x: 0, y: corner(8_333) }],
  rightBracket: [{ x: 1, y: corner(8_333) }],
  wedgeRectCallout: CALLOUT,
  wedgeRoundRectCallout: CALLOUT,
  wedgeEllipseCallout: CALLOUT,
  cloudCallout: CALLOUT,
}

type Adjusted = Pick<ShapeNode, 'box' | 'presetGeometry' | 'adjust'>

/** In the box, before it is turned. */
export function handlePoints({ box, presetGeometry, adjust }: Adjusted): Point[] {
  const place = (guide: Guide | number, length: number): number => {
    if (typeof guide === 'number') return guide * length
    const { name, usual, from = 0, isBackwards } = guide
    const share = (adjust?.[name] ?? usual) / 100_000
    return from * length + (isBackwards ? -1 : 1) * share * sideOf(guide, box)
  }
  return (HANDLES[presetGeometry ?? ''] ?? []).map(({ x, y }) => ({
    x: box.flipH ? box.w - place(x, box.w) : place(x, box.w),
    y: box.flipV ? box.h - place(y, box.h) : place(y, box.h),
  }))
}

/** The guides of the shape once that handle has been dragged so far on the slide. */
export function adjustBy(node: Adjusted, handle: number, by: Point): Record<string, number> {
  const { box, presetGeometry, adjust } = node
  const { x, y } = HANDLES[presetGeometry!]![handle]!
  const start = handlePoints(node)[handle]!
  const local = turned(by, -box.rotationDeg)
  const set = (guide: Guide | number, at: number, length: number): object => {
    if (typeof guide === 'number') return {}
    const { name, from = 0, isBackwards, range = [0, Infinity] } = guide
    const inside = guide.range ? at : Math.min(length, Math.max(0, at))
    const share = ((isBackwards ? -1 : 1) * (inside - from * length)) / sideOf(guide, box)
    return { [name]: Math.round(Math.min(range[1], Math.max(range[0], share)) * 100_000) }
  }
  const at = { x: start.x + local.x, y: start.y + local.y }
  return {
    ...adjust,
    ...set(x, box.flipH ? box.w - at.x : at.x, box.w),
    ...set(y, box.flipV ? box.h - at.y : at.y, box.h),
  }
}

function sideOf({ side }: Guide, { w, h }: { w: number; h: number }): number {
  return Math.max(1, { w, h, 'w/2': w / 2, 'h/2': h / 2, ss: Math.min(w, h) }[side])
}
