// Places on a slide, in its pixels and in the units of files.

import { EMU_PER_PX } from '../../../main/office-graphics/geometry'
import type { RenderSlide } from '../../../main/slides/render/channels'
import type { RenderBox } from '../../../main/slides/render/placing/channels'

export interface Point {
  x: number
  y: number
}

export interface Rect {
  x: number
  y: number
  w: number
  h: number
}

export interface EmuRect {
  x: number
  y: number
  cx: number
  cy: number
}

/** Slides are asked for in this width by every page, and each scales them itself. */
export const SLIDE_WIDTH_PX = 1280

export function toEmu(px: number, { scale }: RenderSlide): number {
  return Math.round((px / scale) * EMU_PER_PX)
}

export function toPx(emu: number, { scale }: RenderSlide): number {
  return (emu / EMU_PER_PX) * scale
}

export function emuRect({ x, y, w, h }: Rect, slide: RenderSlide): EmuRect {
  return { x: toEmu(x, slide), y: toEmu(y, slide), cx: toEmu(w, slide), cy: toEmu(h, slide) }
}

export function turned({ x, y }: Point, degrees: number): Point {
  const angle = (degrees * Math.PI) / 180
  return { x: x * Math.cos(angle) - y * Math.sin(angle), y: x * Math.sin(angle) + y * Math.cos(angle) }
}

/** The end of a line that runs across or down, whichever the pointer is nearer to. */
export function straightFrom(start: Point, { x, y }: Point): Point {
  return Math.abs(x - start.x) > Math.abs(y - start.y) ? { x, y: start.y } : { x: start.x, y }
}

export function rectBetween(a: Point, b: Point): Rect {
  return { x: Math.min(a.x, b.x), y: Math.min(a.y, b.y), w: Math.abs(a.x - b.x), h: Math.abs(a.y - b.y) }
}

/** The corners of what the box covers on the slide, turned. */
export function outerRect({ rotationDeg }: Pick<RenderBox, 'rotationDeg'>, { x, y, w, h }: Rect): Rect {
  const angle = (rotationDeg * Math.PI) / 180
  const [cos, sin] = [Math.abs(Math.cos(angle)), Math.abs(Math.sin(angle))]
  const [width, height] = [w * cos + h * sin, w * sin + h * cos]
  return { x: x + (w - width) / 2, y: y + (h - height) / 2, w: width, h: height }
}
