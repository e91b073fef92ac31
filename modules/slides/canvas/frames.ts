// Where elements stand for the pointer. Children of a group turn and are mirrored with it.

import type { RenderNode, RenderSlide, TableNode } from '../../../main/slides/render/channels'
import { boxOnSlide, findNode, groupsAround, hasText, isEmpty, nameOf, ownNodes, type FoundNode } from '../deck/nodes'
import { outerRect, turned, type Point, type Rect } from '../deck/places'
import type { Cell } from '../text/text-editing'

/** A movement on the slide as the element's group sees it. */
export function inGroup(by: Point, found: FoundNode): Point {
  return groupsAround(found).reduce((moved, { box: { rotationDeg, flipH, flipV } }) => {
    const local = turned(moved, -rotationDeg)
    return { x: flipH ? -local.x : local.x, y: flipV ? -local.y : local.y }
  }, by)
}

/** For what is drawn over the element, in the same units as its box on the slide. */
export function groupTransform(found: FoundNode): string | undefined {
  const around = groupsAround(found)
  const transforms = around.map(({ box: { rotationDeg, flipH, flipV } }, at) => {
    const { x, y, w, h } = boxOnSlide({ node: around[at]!, ...(at > 0 && { group: around[0]!, between: around.slice(1, at) }) })
    const centre = `${x + w / 2} ${y + h / 2}`
    return `translate(${centre}) rotate(${rotationDeg}) scale(${flipH ? -1 : 1} ${flipV ? -1 : 1}) translate(${-x - w / 2} ${-y - h / 2})`
  })
  return transforms.length > 0 ? transforms.join(' ') : undefined
}

export function isInside(found: FoundNode, point: Point, reachPx = 0): boolean {
  const { x, y, w, h } = boxOnSlide(found)
  const { rotationDeg } = found.node.box
  const centre = { x: x + w / 2, y: y + h / 2 }
  const local = turned({ x: point.x - centre.x, y: point.y - centre.y }, -rotationDeg)
  return Math.abs(local.x) <= w / 2 + reachPx && Math.abs(local.y) <= h / 2 + reachPx
}

/** What was painted there, or else the uppermost box around the point. Charts and tables can be hit between what they show. */
export function nodeAt(slide: RenderSlide, painted: readonly Element[], point: Point, reachPx: number): RenderNode | undefined {
  const nodes = ownNodes(slide)
  const hit = painted
    .map(element => idsAround(element))
    .map(ids => nodes.findIndex(({ id }) => ids.includes(id)))
    .find(at => at >= 0)
  const whole = nodes.findLastIndex(node => (node.type === 'chart' || node.type === 'table') && isInside({ node }, point))
  if (hit !== undefined || whole >= 0) return nodes[Math.max(hit ?? -1, whole)]
  const isNear = (node: RenderNode): boolean => isInside({ node }, point, Math.min(node.box.w, node.box.h) < 2 * reachPx ? reachPx : 0)
  // Empty boxes can be found anywhere in them; others would hide what lies behind them.
  return (
    nodes.findLast(node => isNear(node) && !(hasText(node) && node.fill.kind === 'none' && !isEmpty(node) && node.box.w > 2 * reachPx)) ??
    nodes.findLast(isNear)
  )
}

/** What was painted there in a group, from the element that stands in the group itself to those inside of that. */
export function childrenAt(slide: RenderSlide, group: RenderNode, painted: readonly Element[]): FoundNode[] {
  if (group.type !== 'group') return []
  for (const element of painted) {
    const ids = idsAround(element)
    const child = group.children.find(({ id }) => ids.includes(id))
    if (child) return [findNode(slide, nameOf(child)) ?? [], childrenAt(slide, child, [element])].flat()
  }
  return []
}

export function cellAt({ cells, box }: TableNode, point: Point): Cell | undefined {
  const [x, y] = [point.x - box.x, point.y - box.y]
  const cell = cells.find(one => x >= one.x && x < one.x + one.w && y >= one.y && y < one.y + one.h)
  return cell && { row: cell.row, col: cell.col }
}

/** What a frame must cover. */
export function outerBox(node: RenderNode): Rect {
  return outerRect(node.box, node.box)
}

function idsAround(element: Element): string[] {
  const ids: string[] = []
  for (let at = element.closest('[data-node]'); at; at = at.parentElement?.closest('[data-node]') ?? null)
    ids.push(at.getAttribute('data-node')!)
  return ids
}
