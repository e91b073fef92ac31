// Where an element stands, written into its XML.

import { editChild, element, hasTag, setAttrs } from '../../../office-graphics/markup'
import type { ElementTransform, SlideElement } from '../../model'
import { editShapePart, editShapeProperty } from './shape-parts'

const XFRM_ORDER = ['a:off', 'a:ext', 'a:chOff', 'a:chExt']

/** Frames keep their place beside their content, all other elements among their properties. A frame without a place stays. */
export function patchElementXfrm({ transform }: Pick<SlideElement, 'transform'>, xml: string): string {
  const placed = editShapePart(xml, 'p:xfrm', old => old && xfrmXml(transform, old))
  return editShapeProperty(placed, 'a:xfrm', old => xfrmXml(transform, old))
}

/** Placeholders may leave their place to the layout. */
export function hasOwnPlace(xml: string): boolean {
  return hasTag(xml, 'a:xfrm') || hasTag(xml, 'p:xfrm')
}

/** What `old` says of the space inside a group stays. */
export function xfrmXml({ offset, rot, flipH, flipV }: ElementTransform, old = '<a:xfrm/>'): string {
  const tag = setAttrs(old, { rot: Math.round(rot) || null, flipH: flipH ? 1 : null, flipV: flipV ? 1 : null })
  const place = element('a:off', { x: Math.round(offset.x), y: Math.round(offset.y) })
  const size = element('a:ext', { cx: Math.round(offset.cx), cy: Math.round(offset.cy) })
  return editChild(
    editChild(tag, XFRM_ORDER, 'a:off', () => place),
    XFRM_ORDER,
    'a:ext',
    () => size,
  )
}
