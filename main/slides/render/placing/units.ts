// From the lengths of files to pixels.

import { emuToPx, rotToDeg, stretchedBox } from '../../../office-graphics/geometry'
import type { ElementTransform, SlideSize } from '../../../pptx/model'
import type { RenderBox, Viewport } from './channels'

/** The space that a node is placed in: that of the slide, or of a group. */
export interface ParentOffset {
  x: number
  y: number
  scaleX?: number
  scaleY?: number
}

export function makeViewport(size: SlideSize, fitWidthPx: number): Viewport {
  const scale = fitWidthPx / emuToPx(size.cx)
  return { widthPx: fitWidthPx, heightPx: emuToPx(size.cy, scale), scale }
}

export function placeTransform(
  { offset, rot, flipH, flipV }: ElementTransform,
  vp: Viewport,
  parent: ParentOffset = { x: 0, y: 0 },
): RenderBox {
  const { scaleX = 1, scaleY = 1 } = parent
  const rotationDeg = rotToDeg(rot)
  const placed = stretchedBox(offset, rotationDeg, { x: scaleX, y: scaleY })
  const px = (emu: number): number => emuToPx(emu, vp.scale)
  const [x, y, w, h] = [px(placed.x) + parent.x, px(placed.y) + parent.y, px(placed.cx), px(placed.cy)]
  return { x, y, w, h, rotationDeg, flipH, flipV, centerX: x + w / 2, centerY: y + h / 2 }
}
