// Boxes of elements.

import { findChild, flagAttr, intAttr, type XNode } from '../../office-graphics/xml'
import type { ElementTransform, Offset } from '../model'

/** An element without a box of its own gets an empty one. */
export function parseXfrm(xfrm: XNode | undefined): ElementTransform {
  return {
    offset: offsetOf(xfrm && findChild(xfrm, 'a:off'), xfrm && findChild(xfrm, 'a:ext')),
    rot: (xfrm && intAttr(xfrm, 'rot')) ?? 0,
    flipH: (xfrm && flagAttr(xfrm, 'flipH')) ?? false,
    flipV: (xfrm && flagAttr(xfrm, 'flipV')) ?? false,
  }
}

/** Nothing where neither place nor size is stated, so that they can be inherited. */
export function parseXfrmNode(xfrm: XNode | undefined): ElementTransform | undefined {
  return xfrm && (findChild(xfrm, 'a:off') ?? findChild(xfrm, 'a:ext')) ? parseXfrm(xfrm) : undefined
}

export function offsetOf(place: XNode | undefined, size: XNode | undefined): Offset {
  return {
    x: (place && intAttr(place, 'x')) ?? 0,
    y: (place && intAttr(place, 'y')) ?? 0,
    cx: (size && intAttr(size, 'cx')) ?? 0,
    cy: (size && intAttr(size, 'cy')) ?? 0,
  }
}
