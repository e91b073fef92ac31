// The way of connectors. One that bends leaves each shape straight, and does not run along its edge.

import { EMU_PER_INCH, EMU_PER_PT, connectionSites } from '../../../office-graphics/geometry'
import type { AdjustValues, ElementTransform, SlideElement } from '../../model'
import { patchElementXfrm } from '../../writer'
import { withAdjustValues, withPresetGeometry } from './geometry'

export interface Point {
  x: number
  y: number
}

export interface LineEnd extends Point {
  /** How the line leaves what it is glued to: to the right (0), downwards, to the left or upwards (3). */
  heading?: number
}

const QUARTER_TURN = 90 * 60_000
/** How far a line goes before it turns back. */
const STUB_EMU = EMU_PER_INCH / 4
const WHOLE = 100_000

/** Where something is glued to an element. Places that its form does not have are its middle. */
export function connectionPoint(el: SlideElement, idx: number): LineEnd {
  const { offset, rot, flipH, flipV } = el.transform
  const { x, y, cx: width, cy: height } = offset
  const middle = { x: x + width / 2, y: y + height / 2 }
  const site = connectionSites({ ...('presetGeometry' in el && el), width, height })[idx]
  if (!site) return middle
  const [right, down] = [flipH ? -site.x : site.x, flipV ? -site.y : site.y]
  const isAcross = Math.abs(right) * height >= Math.abs(down) * width
  const heading = (isAcross ? (right < 0 ? 2 : 0) : down < 0 ? 3 : 1) + Math.round(rot / QUARTER_TURN)
  return { ...turned({ x: middle.x + right, y: middle.y + down }, middle, rot), heading: ((heading % 4) + 4) % 4 }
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
  const route = bentRoute(start, end)
  const preset = kind + route.parts
  const placed = patchElementXfrm({ transform: route.transform }, xml)
  // Somebody may have moved the bend between the shapes.
  const isKept = preset === presetGeometry && !route.adjust && Object.values(adjust).every(bend => bend >= 0 && bend <= WHOLE)
  const bent = isKept ? placed : (withPresetGeometry(placed, preset) ?? placed)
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

interface Route {
  transform: ElementTransform
  /** Of which the line consists. */
  parts: number
  /** Where it bends, unless halfway. */
  adjust?: AdjustValues
}

/** At least one end has a heading. The other one takes the line as it comes. */
function bentRoute(start: LineEnd, end: LineEnd): Route {
  const isUpright = (start.heading ?? end.heading)! % 2 === 1
  const { offset, ...turns } = lineBetween(start, end, isUpright ? QUARTER_TURN : 0)
  // As the preset has it: from the upper left corner of its box to the lower right one.
  const inBox = (heading: number): number => {
    const own = (heading + (isUpright ? 3 : 0)) % 4
    return (own % 2 === 0 ? turns.flipH : turns.flipV) ? (own + 2) % 4 : own
  }
  const isBack = start.heading !== undefined && inBox(start.heading) === 2
  const arrives = end.heading === undefined ? 2 : inBox(end.heading)
  // Bends outside the box are told as shares of it, so it needs some extent.
  const cx = isBack || arrives === 0 ? Math.max(offset.cx, EMU_PER_PT) : offset.cx
  const cy = arrives === 1 ? Math.max(offset.cy, EMU_PER_PT) : offset.cy
  const stubOf = (side: number): number => Math.round((STUB_EMU / side) * WHOLE)
  const [before, behind, below] = [-stubOf(cx), WHOLE + stubOf(cx), WHOLE + stubOf(cy)]
  const route = (parts: number, adjust?: AdjustValues): Route => ({
    transform: { offset: { ...offset, cx, cy }, ...turns },
    parts,
    ...(adjust && { adjust }),
  })
  const half = WHOLE / 2
  if (arrives === 3 && !isBack) return route(2)
  if (arrives % 2 === 1) return route(4, { adj1: isBack ? before : half, adj2: arrives === 1 ? below : half })
  if (arrives === 0) return isBack ? route(5, { adj1: before, adj2: half, adj3: behind }) : route(3, { adj1: behind })
  return isBack ? route(3, { adj1: before }) : route(3)
}

/** Clockwise, by 60000ths of a degree. */
function turned({ x, y }: Point, middle: Point, angle: number): Point {
  const radians = (angle / 60_000 / 180) * Math.PI
  const [sin, cos] = [Math.sin(radians), Math.cos(radians)]
  const [dx, dy] = [x - middle.x, y - middle.y]
  return { x: middle.x + dx * cos - dy * sin, y: middle.y + dx * sin + dy * cos }
}
