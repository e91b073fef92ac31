// The way of connectors. One that bends leaves each shape straight, and does not run along its edge.

import { EMU_PER_INCH, EMU_PER_PT, connectionSites } from '../../../office-graphics/geometry'
import type { AdjustValues, ElementTransform, Offset, SlideElement } from '../../model'
import { patchElementXfrm } from '../../writer'
import { bendsBetween, type Box } from './bent-route'
import { withAdjustValues, withPresetGeometry } from './geometry'

export interface Point {
  x: number
  y: number
}

export interface LineEnd extends Point {
  /** How the line leaves what it is glued to: to the right (0), downwards, to the left or upwards (3). */
  heading?: number
  /** What the line is glued to, and does not run through. */
  shape?: Offset
}

const QUARTER_TURN = 90 * 60_000
/** How far a line stays away from shapes. */
const DISTANCE_EMU = EMU_PER_INCH / 4
const WHOLE = 100_000
const HALF = WHOLE / 2

/** Where something is glued to an element. Places that its form does not have are its middle. */
export function connectionPoint(el: SlideElement, idx: number): LineEnd {
  const { offset, rot, flipH, flipV } = el.transform
  const { x, y, cx: width, cy: height } = offset
  const middle = { x: x + width / 2, y: y + height / 2 }
  const shape = boundsOf(el.transform)
  const site = connectionSites({ ...('presetGeometry' in el && el), width, height })[idx]
  if (!site) return { ...middle, shape }
  const [right, down] = [flipH ? -site.x : site.x, flipV ? -site.y : site.y]
  const isAcross = Math.abs(right) * height >= Math.abs(down) * width
  const heading = (isAcross ? (right < 0 ? 2 : 0) : down < 0 ? 3 : 1) + Math.round(rot / QUARTER_TURN)
  return { ...turned({ x: middle.x + right, y: middle.y + down }, middle, rot), heading: ((heading % 4) + 4) % 4, shape }
}

export function lineEnds({ transform: { offset, rot, flipH, flipV } }: SlideElement): [Point, Point] {
  const { x, y, cx, cy } = offset
  const middle = { x: x + cx / 2, y: y + cy / 2 }
  const corner = (isEnd: boolean): Point => ({ x: isEnd === flipH ? x : x + cx, y: isEnd === flipV ? y : y + cy })
  return [turned(corner(false), middle, rot), turned(corner(true), middle, rot)]
}

/** The XML of a line from one point to another. `rot` is how it is turned, where nothing else decides on that. */
export function withEnds(xml: string, el: SlideElement, start: LineEnd, end: LineEnd, rot = 0): string {
  const { presetGeometry = '', adjust = {} } = 'presetGeometry' in el ? el : {}
  const [, kind] = /^((?:bent|curved)Connector)\d$/.exec(presetGeometry) ?? []
  const isFree = start.heading === undefined && end.heading === undefined
  if (!kind || isFree) return patchElementXfrm({ transform: lineBetween(start, end, rot) }, xml)
  const parts = Number(presetGeometry.at(-1))
  // Somebody may have moved the bend between the shapes.
  const old = Object.values(adjust).every(share => share >= 0 && share <= WHOLE) ? { parts, adjust } : undefined
  const route = bentRoute(start, end, old)
  const placed = patchElementXfrm({ transform: route.transform }, xml)
  if (route.parts === parts && route.adjust === adjust) return placed
  const bent = withPresetGeometry(placed, kind + route.parts) ?? placed
  return route.adjust ? (withAdjustValues(bent, route.adjust) ?? bent) : bent
}

/** A line that is turned by quarters stays so, which keeps the way that it bends. */
function lineBetween(start: Point, end: Point, rot: number): ElementTransform {
  const turn = rot % QUARTER_TURN === 0 ? rot : 0
  const middle = { x: (start.x + end.x) / 2, y: (start.y + end.y) / 2 }
  const [from, to] = [turned(start, middle, -turn), turned(end, middle, -turn)]
  const offset = { x: Math.min(from.x, to.x), y: Math.min(from.y, to.y), cx: Math.abs(to.x - from.x), cy: Math.abs(to.y - from.y) }
  return { offset, rot: turn, flipH: from.x > to.x, flipV: from.y > to.y }
}

interface Preset {
  /** The number in its name. */
  parts: number
  /** Where it bends, unless halfway. */
  adjust?: AdjustValues
}

/** At least one end has a heading. The other one takes the line as it comes. */
function bentRoute(start: LineEnd, end: LineEnd, old?: Preset): Preset & { transform: ElementTransform } {
  const isUpright = (start.heading ?? end.heading)! % 2 === 1
  const { offset, ...turns } = lineBetween(start, end, isUpright ? QUARTER_TURN : 0)
  const { cx: width, cy: height } = offset
  const inBox = (heading: number): number => {
    const own = (heading + (isUpright ? 3 : 0)) % 4
    return (own % 2 === 0 ? turns.flipH : turns.flipV) ? (own + 2) % 4 : own
  }
  const ends = {
    width,
    height,
    leavesRight: start.heading === undefined || inBox(start.heading) === 0,
    arrivesAt: end.heading === undefined ? 2 : inBox(end.heading),
    shapes: [start, end].flatMap(({ shape }) => (shape ? boxInLine(shape, { offset, ...turns }) : [])),
    distance: DISTANCE_EMU,
  }
  const lengths = [width, height, width]
  const kept = old && { parts: old.parts, at: lengths.map((length, index) => ((old.adjust?.[`adj${index + 1}`] ?? HALF) / WHOLE) * length) }
  const bends = bendsBetween(ends, kept)
  if (bends === kept) return { ...old!, transform: { offset, ...turns } }
  // Bends are told as shares of the box, which needs some extent for those that lie beside it.
  const shares = bends.at.map((at, index) =>
    at * 2 === lengths[index] ? HALF : Math.round((at / Math.max(lengths[index]!, EMU_PER_PT)) * WHOLE),
  )
  const [cx, cy] = [width, height].map((length, side) =>
    shares.some((share, index) => index % 2 === side && share !== HALF) ? Math.max(length, EMU_PER_PT) : length,
  )
  const isUsual = bends.parts < 4 && shares.every(share => share === HALF)
  return {
    transform: { offset: { ...offset, cx: cx!, cy: cy! }, ...turns },
    parts: bends.parts,
    ...(!isUsual && { adjust: Object.fromEntries(shares.map((share, index) => [`adj${index + 1}`, share])) }),
  }
}

/** Where a box of the slide lies for a line that is turned and mirrored. */
function boxInLine({ x, y, cx, cy }: Offset, { offset, rot, flipH, flipV }: ElementTransform): Box {
  const middle = { x: offset.x + offset.cx / 2, y: offset.y + offset.cy / 2 }
  const corners = [
    { x, y },
    { x: x + cx, y: y + cy },
  ].map(corner => {
    const own = turned(corner, middle, -rot)
    const [right, down] = [own.x - middle.x, own.y - middle.y]
    return { x: offset.cx / 2 + (flipH ? -right : right), y: offset.cy / 2 + (flipV ? -down : down) }
  })
  const [xs, ys] = [corners.map(corner => corner.x), corners.map(corner => corner.y)]
  return { left: Math.min(...xs), right: Math.max(...xs), top: Math.min(...ys), bottom: Math.max(...ys) }
}

/** What an element takes of the slide, however it is turned. */
function boundsOf({ offset: { x, y, cx, cy }, rot }: ElementTransform): Offset {
  const radians = (rot / 60_000 / 180) * Math.PI
  const [sin, cos] = [Math.abs(Math.sin(radians)), Math.abs(Math.cos(radians))]
  const [width, height] = [cx * cos + cy * sin, cx * sin + cy * cos]
  return { x: x + (cx - width) / 2, y: y + (cy - height) / 2, cx: width, cy: height }
}

/** Clockwise, by 60000ths of a degree. */
function turned({ x, y }: Point, middle: Point, angle: number): Point {
  const radians = (angle / 60_000 / 180) * Math.PI
  const [sin, cos] = [Math.sin(radians), Math.cos(radians)]
  const [dx, dy] = [x - middle.x, y - middle.y]
  return { x: middle.x + dx * cos - dy * sin, y: middle.y + dx * sin + dy * cos }
}
