// Where elements stand, and the connectors that follow them.

import type { ElementTransform, Offset, OpenedDeck, Slide, SlideElement } from '../../model'
import { elementSpid, patchElementXfrm } from '../../writer'
import { editElement, type ElementPlace } from './edit-element'

export interface Point {
  x: number
  y: number
}

/** An element and where it is to stand. */
export interface Move extends Omit<ElementPlace, 'slide'> {
  transform: ElementTransform
}

const QUARTER_TURN = 90 * 60_000

/** Connectors that are glued to the elements follow. False, and the rest stays, for a child that its group's XML does not show. */
export function moveElements(opened: OpenedDeck, slide: Slide, moves: readonly Move[]): boolean {
  const isMoved = moves.every(move => moveElement(opened, slide, move))
  followMoved(opened, slide, new Set(moves.flatMap(({ el, group }) => (group ? [] : (elementSpid(el) ?? [])))))
  return isMoved
}

function moveElement(opened: OpenedDeck, slide: Slide, { transform, ...place }: Move): boolean {
  return editElement(opened, { slide, ...place }, xml => patchElementXfrm({ transform }, xml))
}

/** The box of a line from one point to another. A line that is turned by quarters stays so, which keeps the way that it bends. */
export function lineBetween(start: Point, end: Point, rot = 0): ElementTransform {
  const turn = rot % QUARTER_TURN === 0 ? rot : 0
  const middle = { x: (start.x + end.x) / 2, y: (start.y + end.y) / 2 }
  const [from, to] = [turned(start, middle, -turn), turned(end, middle, -turn)]
  const [x, y] = [Math.min(from.x, to.x), Math.min(from.y, to.y)]
  const offset = { x, y, cx: Math.abs(to.x - from.x), cy: Math.abs(to.y - from.y) }
  return { offset: rounded(offset), rot: turn, flipH: from.x > to.x, flipV: from.y > to.y }
}

/** Where something is glued to an element: the middles of its sides, from the top against the clock, else its centre. They turn with it. */
function connectionPoint({ offset: { x, y, cx, cy }, rot, flipH, flipV }: ElementTransform, idx: number): Point {
  const middle = { x: x + cx / 2, y: y + cy / 2 }
  const [across, down] = [flipH ? -cx / 2 : cx / 2, flipV ? -cy / 2 : cy / 2]
  const sites = [
    { ...middle, y: middle.y - down },
    { ...middle, x: middle.x - across },
    { ...middle, y: middle.y + down },
    { ...middle, x: middle.x + across },
  ]
  return sites[idx] ? turned(sites[idx], middle, rot) : middle
}

function followMoved(opened: OpenedDeck, slide: Slide, moved: ReadonlySet<number>): void {
  const elements = new Map(slide.elements.map(el => [elementSpid(el), el]))
  for (const el of slide.elements) {
    const { start, end } = ('connection' in el && el.connection) || {}
    if (![start, end].some(ref => ref && moved.has(ref.id))) continue
    const ends = lineEnds(el)
    const [from, to] = [start, end].map((ref, index) => {
      const glued = ref && elements.get(ref.id)
      return glued ? connectionPoint(glued.transform, ref.idx) : ends[index]!
    })
    moveElement(opened, slide, { el, transform: lineBetween(from!, to!, el.transform.rot) })
  }
}

function lineEnds({ transform: { offset, rot, flipH, flipV } }: SlideElement): [Point, Point] {
  const { x, y, cx, cy } = offset
  const middle = { x: x + cx / 2, y: y + cy / 2 }
  const corner = (isEnd: boolean): Point => ({ x: isEnd === flipH ? x : x + cx, y: isEnd === flipV ? y : y + cy })
  return [turned(corner(false), middle, rot), turned(corner(true), middle, rot)]
}

/** Clockwise, by 60000ths of a degree. */
function turned({ x, y }: Point, middle: Point, angle: number): Point {
  const radians = (angle / 60_000 / 180) * Math.PI
  const [sin, cos] = [Math.sin(radians), Math.cos(radians)]
  const [dx, dy] = [x - middle.x, y - middle.y]
  return { x: middle.x + dx * cos - dy * sin, y: middle.y + dx * sin + dy * cos }
}

function rounded({ x, y, cx, cy }: Offset): Offset {
  return { x: Math.round(x), y: Math.round(y), cx: Math.round(cx), cy: Math.round(cy) }
}
