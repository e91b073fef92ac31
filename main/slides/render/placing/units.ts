// From the lengths of files to pixels.

import { emuToPx, rotToDeg } from '../../../office-graphics/geometry'
import type { ElementTransform, Offset, SlideSize } from '../../../pptx/model'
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

function rectToPx({ x, y, cx, cy }: Offset, { scale }: Viewport): { x: number; y: number; w: number; h: number } {
  return { x: emuToPx(x, scale), y: emuToPx(y, scale), w: emuToPx(cx, scale), h: emuToPx(cy, scale) }
}

export function placeTransform(
  { offset, rot, flipH, flipV }: ElementTransform,
  vp: Viewport,
  parent: ParentOffset = { x: 0, y: 0 },
): RenderBox {
  const { scaleX = 1, scaleY = 1 } = parent
  const rect = rectToPx(offset, vp)
  const [x, y, w, h] = [rect.x * scaleX + parent.x, rect.y * scaleY + parent.y, rect.w * scaleX, rect.h * scaleY]
  return { x, y, w, h, rotationDeg: rotToDeg(rot), flipH, flipV, centerX: x + w / 2, centerY: y + h / 2 }
}
