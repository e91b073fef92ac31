// Where connectors hold on to other elements: the middles of their sides, as the host knows them.

import type { RenderSlide } from '../../../main/slides/render/channels'
import type { RenderBox } from '../../../main/slides/render/placing/channels'
import { nameOf, ownNodes } from '../deck/nodes'
import { outerRect, turned, type Point } from '../deck/places'

export interface Dock {
  point: Point
  /** As operations take it. */
  site: { targetId: string; idx: number }
}

const REACH_PX = 14

/** Of the uppermost element at the point. */
export function docksAt(slide: RenderSlide, { x, y }: Point, except?: string): Dock[] {
  const target = ownNodes(slide).findLast(node => {
    const box = outerRect(node.box, node.box)
    const isNear = x > box.x - REACH_PX && x < box.x + box.w + REACH_PX && y > box.y - REACH_PX && y < box.y + box.h + REACH_PX
    return isNear && !node.background && !('line' in node && node.line) && nameOf(node) !== except
  })
  return target ? sitesOf(target.box).map((point, idx) => ({ point, site: { targetId: nameOf(target), idx } })) : []
}

export function nearestDock(docks: readonly Dock[], { x, y }: Point): Dock | undefined {
  return docks.find(({ point }) => Math.hypot(point.x - x, point.y - y) < REACH_PX)
}

/** From the top against the clock, as the element stands before anything turns or flips it. */
function sitesOf({ w, h, centerX, centerY, rotationDeg, flipH, flipV }: RenderBox): Point[] {
  const [across, down] = [flipH ? -w / 2 : w / 2, flipV ? -h / 2 : h / 2]
  const sides = [
    { x: 0, y: -down },
    { x: -across, y: 0 },
    { x: 0, y: down },
    { x: across, y: 0 },
  ]
  return sides.map(side => {
    const { x, y } = turned(side, rotationDeg)
    return { x: centerX + x, y: centerY + y }
  })
}
