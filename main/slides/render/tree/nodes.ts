// One node for each element; groups build those that they hold.

import type { GroupElement, PassthroughElement, SlideElement } from '../../../pptx/model'
import { elementDurableId, groupChildDurableId } from '../../../pptx/writer'
import type { ChipNode, GroupNode, RenderNode } from '../channels'
import { emuToPx, placeTransform, rotToDeg, type ParentOffset } from '../placing'
import type { RenderBox } from '../placing/channels'
import { buildChart } from './charts'
import { buildPicture } from './pictures'
import { tSlides, type SlidesTextKey } from '../../texts'
import type { RenderContext } from './render-context'
import { buildShape } from './shapes'
import { buildTable } from './tables'

/** What stands where something cannot be drawn. */
const CHIP_LABEL: Record<Exclude<PassthroughElement['kind'], 'smartart'>, SlidesTextKey> = {
  chart: 'objectChart',
  table: 'objectTable',
  ole: 'objectEmbedded',
  unknown: 'objectUnknown',
}
const SAME_SCALE = 1e-6
/** A diagram may reach beyond its frame by so much before it is drawn smaller. */
const PREVIEW_ROOM = 1.2

/** Nothing for elements that show nothing. `group` is the one that the element stands in. */
export function buildNode(
  element: SlideElement,
  context: RenderContext,
  parent?: ParentOffset,
  group?: GroupElement,
): RenderNode | undefined {
  const node = buildNodeInner(element, placeTransform(element.transform, context.vp, parent), context)
  const durableId = group ? groupChildDurableId(group, element) : elementDurableId(element)
  return node && durableId ? { ...node, durableId } : node
}

function buildNodeInner(element: SlideElement, box: RenderBox, context: RenderContext): RenderNode | undefined {
  switch (element.type) {
    case 'text':
    case 'shape':
      return buildShape(element, box, context)
    case 'picture':
      return buildPicture(element, box, context)
    case 'group':
      return buildGroup(element, box, context)
    case 'table':
      return buildTable(element, box, context)
    case 'chart':
      return buildChart(element, box, context) ?? chipNode(element.id, box, 'chart')
    case 'passthrough':
      return buildPassthrough(element, box, context)
  }
}

function buildGroup(group: GroupElement, box: RenderBox, context: RenderContext): GroupNode {
  const { scale } = context.vp
  const { offset } = group.transform
  const space = group.childOffset ?? offset
  const [width, height] = [emuToPx(space.cx || offset.cx, scale), emuToPx(space.cy || offset.cy, scale)]
  const [scaleX, scaleY] = [width > 0 ? box.w / width : 1, height > 0 ? box.h / height : 1]
  const parent = { x: -emuToPx(space.x, scale) * scaleX, y: -emuToPx(space.y, scale) * scaleY, scaleX, scaleY }
  return {
    id: `r_${group.id}`,
    type: 'group',
    box,
    sourceId: group.id,
    children: group.children.flatMap(child => buildNode(child, context, parent, group) ?? []),
    ...(Math.abs(scaleX - 1) > SAME_SCALE && { childScaleX: scaleX }),
    ...(Math.abs(scaleY - 1) > SAME_SCALE && { childScaleY: scaleY }),
  }
}

function buildPassthrough(element: PassthroughElement, box: RenderBox, context: RenderContext): RenderNode | undefined {
  const { id, kind, anchor, transform, previewShapes, previewPicture, noChip } = element
  if (previewShapes) {
    const { cx, cy } = transform.offset
    const reach = reachOf(previewShapes)
    const childOffset = { x: 0, y: 0, cx: reach.x > PREVIEW_ROOM * cx ? reach.x : cx, cy: reach.y > PREVIEW_ROOM * cy ? reach.y : cy }
    return buildGroup({ type: 'group', id, anchor, transform, children: previewShapes, childOffset }, box, context)
  }
  if (previewPicture) return buildPicture({ ...previewPicture, id }, box, context)
  return noChip ? undefined : chipNode(id, box, kind)
}

/** How far the turned shapes reach to the right and down. */
function reachOf(shapes: readonly SlideElement[]): { x: number; y: number } {
  const reach = { x: 0, y: 0 }
  for (const { transform } of shapes) {
    const { x, y, cx, cy } = transform.offset
    const turn = (rotToDeg(transform.rot) * Math.PI) / 180
    const [cos, sin] = [Math.abs(Math.cos(turn)), Math.abs(Math.sin(turn))]
    reach.x = Math.max(reach.x, x + cx / 2 + (cx * cos + cy * sin) / 2)
    reach.y = Math.max(reach.y, y + cy / 2 + (cx * sin + cy * cos) / 2)
  }
  return reach
}

function chipNode(sourceId: string, box: RenderBox, kind: PassthroughElement['kind']): ChipNode {
  const label = kind === 'smartart' ? 'SmartArt' : tSlides(CHIP_LABEL[kind])
  return { id: `r_${sourceId}`, type: 'placeholder-chip', box, sourceId, kind, label }
}
