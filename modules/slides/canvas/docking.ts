// Where connectors hold on to other elements: the middles of their sides, as the host knows them.

import type { RenderSlide } from '../../../main/slides/render/channels'
import { nameOf, ownNodes, type Rect } from '../deck/nodes'
import type { Point } from './handles'

export interface Dock {
  point: Point
  /** As operations take it. */
  site: { targetId: string; idx: number }
}

const REACH_PX = 14

/** Of the uppermost element at the point. Turned ones have none, because the host would let the connector's end go when they move. */
export function docksAt(slide: RenderSlide, { x, y }: Point, except?: string): Dock[] {
  const target = ownNodes(slide).findLast(node => {
    const { box } = node
    const isNear = x > box.x - REACH_PX && x < box.x + box.w + REACH_PX && y > box.y - REACH_PX && y < box.y + box.h + REACH_PX
    return isNear && box.rotationDeg === 0 && !node.background && !('line' in node && node.line) && nameOf(node) !== except
  })
  return target ? sitesOf(target.box).map((point, idx) => ({ point, site: { targetId: nameOf(target), idx } })) : []
}

export function nearestDock(docks: readonly Dock[], { x, y }: Point): Dock | undefined {
  return docks.find(({ point }) => Math.hypot(point.x - x, point.y - y) < REACH_PX)
}

function sitesOf({ x, y, w, h }: Rect): Point[] {
  const middle = { x: x + w / 2, y: y + h / 2 }
  return [
    { ...middle, y },
    { ...middle, x },
    { ...middle, y: y + h },
    { ...middle, x: x + w },
  ]
}
