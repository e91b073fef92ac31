// Elements of a slide or group by the kind of their tag, and the groups that hold further ones.

import { present } from '../../../../common'
import { at, attr, childrenOf, findChild, has, nameOf, type XNode } from '../../../office-graphics/xml'
import type { ElementAnchor, GroupElement, SlideElement } from '../../model'
import { parseFill } from '../paint/fills'
import type { ParseContext } from '../parse-context'
import { offsetOf, parseXfrm } from '../transform'
import { uid } from '../uid'
import { graphicFramePassthrough } from './frames'
import { GROUP_CHILD_TAGS } from './group-slices'
import { isHiddenElement, nonVisualOf } from './non-visual'
import { parsePicture } from './pictures'
import { parseConnector, parseSpShape } from './shapes'

/** Nothing for a tag that is no element. */
export function parseElement(element: XNode, anchor: ElementAnchor, ctx: ParseContext): SlideElement | undefined {
  // Slides and groups share this switch: parseGroup sends its children back here through
  // parseGroupChild, so groups within groups are followed down. An mc:AlternateContent, which the
  // slide scan does cut out as a span, ends in the default branch.
  switch (nameOf(element)) {
    case 'p:sp':
      return parseSpShape(element, anchor, ctx)
    case 'p:pic':
      return parsePicture(element, anchor, ctx)
    case 'p:grpSp':
      return parseGroup(element, anchor, ctx)
    case 'p:graphicFrame':
      return graphicFramePassthrough(element, anchor, ctx)
    case 'p:cxnSp':
      return parseConnector(element, anchor, ctx)
    default:
      return undefined
  }
}

function parseGroup(group: XNode, anchor: ElementAnchor, ctx: ParseContext): GroupElement {
  const properties = at(group, 'p:grpSpPr')
  const xfrm = findChild(properties, 'a:xfrm')
  const childPlace = xfrm && findChild(xfrm, 'a:chOff')
  const childSize = xfrm && findChild(xfrm, 'a:chExt')
  // With a:grpFill the group takes its fill from the group around it, so nothing is read here and
  // the groupFill already in ctx goes on to the children.
  const fill = has(properties, 'a:grpFill') ? undefined : parseFill(properties, ctx)
  // A copy, so that the fill reaches what is inside this group but not the siblings that come
  // after it.
  const childContext = fill ? { ...ctx, groupFill: fill } : ctx
  return present<GroupElement>({
    id: uid('grp'),
    type: 'group',
    anchor,
    transform: parseXfrm(xfrm),
    name: attr(nonVisualOf(group), 'name'),
    children: childrenOf(group).flatMap(child => parseGroupChild(child, childContext) ?? []),
    childOffset: childPlace || childSize ? offsetOf(childPlace, childSize) : undefined,
  })
}

function parseGroupChild(child: XNode, ctx: ParseContext): SlideElement | undefined {
  if (!GROUP_CHILD_TAGS.includes(nameOf(child)) || isHiddenElement(child)) return undefined
  // A child's anchor holds no text of its own. What a reread pairs it by is the nvId, its id in
  // the drawing.
  const element = parseElement(child, { originalXml: '' }, ctx)
  const nvId = attr(nonVisualOf(child), 'id')
  // Without such an id the child is still kept, but a reread leaves it with a fresh id.
  return element && nvId ? { ...element, nvId } : element
}
