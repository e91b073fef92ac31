// Where connectors hold on to other elements.

import { connectionSites } from '../../../main/office-graphics/geometry'
import type { RenderNode, RenderSlide } from '../../../main/slides/render/channels'
import { nameOf, ownNodes } from './nodes'
import { outerRect, turned, type Point } from './places'

export interface Dock {
  point: Point
  /** As operations take it. */
  site: { targetId: string; idx: number }
}

/**
 * How far from an element, and from one of its docks, a point may be. Exactly 14 pixels is already
 * too far.
 */
const REACH_PX = 14

/** The docks of the uppermost element at the point. */
export function docksAt(slide: RenderSlide, { x, y }: Point): Dock[] {
  // The last match wins, since later nodes lie above earlier ones.
  const target = ownNodes(slide).findLast(node => {
    const box = outerRect(node.box, node.box)
    const isNear = x > box.x - REACH_PX && x < box.x + box.w + REACH_PX && y > box.y - REACH_PX && y < box.y + box.h + REACH_PX
    return isNear && !node.background && !('line' in node && node.line)
  })
  // `idx` is the position in the list of sites, so nothing may be sorted or left out before it is
  // given.
  return target ? sitesOf(target).map((point, idx) => ({ point, site: { targetId: nameOf(target), idx } })) : []
}

/**
 * Nothing without docks, or when even the nearest is out of reach.
 */
export function nearestDock(docks: readonly Dock[], { x, y }: Point): Dock | undefined {
  const distance = ({ point }: Dock): number => Math.hypot(point.x - x, point.y - y)
  const [nearest] = docks.toSorted((a, b) => distance(a) - distance(b))
  return nearest && distance(nearest) < REACH_PX ? nearest : undefined
}

function sitesOf(node: RenderNode): Point[] {
  const { w: width, h: height, centerX, centerY, rotationDeg, flipH, flipV } = node.box
  return connectionSites({ ...(node.type === 'shape' && node), width, height }).map(site => {
    // Sites are measured from the centre. They are mirrored first, then turned, and only then
    // moved to where the element stands.
    const { x, y } = turned({ x: flipH ? -site.x : site.x, y: flipV ? -site.y : site.y }, rotationDeg)
    return { x: centerX + x, y: centerY + y }
  })
}
