// Lines of a page that are one rectangle, in the order in which the analysis gives the sides of one.

import { approxEq, rectCenterX, rectCenterY, type PageFrame, type Rect, type ShapeStroke } from '../layout'

/**
 * In points: how far a side may end from the middle of its neighbour and still meet it.
 */
const SAME_PLACE_PT = 0.6
const SIDES = ['h', 'h', 'v', 'v'] as const

/** Their boxes lie along the middle of their lines. */
export function takeFrames(rules: readonly ShapeStroke[]): { frames: PageFrame[]; lines: ShapeStroke[] } {
  const frames: PageFrame[] = []
  const lines: ShapeStroke[] = []
  // A frame uses up its four rules, so no side serves twice. Otherwise one rule goes to the lines
  // and the next may begin a frame, so a single line ahead of four sides does not hide them.
  for (let index = 0; index < rules.length;) {
    const frame = frameOf(rules.slice(index, index + SIDES.length))
    if (frame) frames.push(frame)
    else lines.push(rules[index]!)
    index += frame ? SIDES.length : 1
  }
  return { frames, lines }
}

function frameOf(sides: readonly ShapeStroke[]): PageFrame | undefined {
  const [top, bottom, left, right] = sides
  // Near the end fewer than four rules are left, which is no frame. Widths are not compared: the
  // frame takes that of its top.
  const isAlike = sides.length === SIDES.length && sides.every((side, at) => side.orientation === SIDES[at] && side.color === top!.color)
  if (!isAlike) return undefined
  const box = { x0: rectCenterX(left!.box), x1: rectCenterX(right!.box), y0: rectCenterY(bottom!.box), y1: rectCenterY(top!.box) }
  const isClosed =
    [top!, bottom!].every(({ box: side }) => isNear(side.x0, box.x0) && isNear(side.x1, box.x1)) &&
    [left!, right!].every(({ box: side }) => isNear(side.y0, box.y0) && isNear(side.y1, box.y1))
  // Sides that lie on each other would pass as closed, but enclose nothing.
  return isClosed && box.x1 > box.x0 && box.y1 > box.y0 ? { box, color: top!.color, widthPt: top!.widthPt } : undefined
}

export function isAround({ box }: PageFrame, area: Rect): boolean {
  return isNear(box.x0, area.x0) && isNear(box.x1, area.x1) && isNear(box.y0, area.y0) && isNear(box.y1, area.y1)
}

function isNear(a: number, b: number): boolean {
  return approxEq(a, b, SAME_PLACE_PT)
}
