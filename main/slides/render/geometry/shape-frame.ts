// The box that an outline is drawn in, and the handles that change it. Lengths are pixels from the box's upper left corner.

import type { AdjustValues } from '../../../pptx/model'

export interface ShapeFrame {
  w: number
  h: number
  /** The shorter side. */
  ss: number
  cx: number
  cy: number
  adjust?: AdjustValues
}

export function shapeFrame(w: number, h: number, adjust?: AdjustValues): ShapeFrame {
  return { w, h, ss: Math.min(w, h), cx: w / 2, cy: h / 2, adjust }
}

/** A handle that gives a share of a length. Files count in 100,000ths. */
export function frac(frame: ShapeFrame, name: string, usual: number): number {
  return held(share(frame, name, usual), 0, 1)
}

/** A handle that may lie outside the box, such as the tip of a callout. */
export function adjRaw(frame: ShapeFrame, name: string, usual: number): number {
  return held(share(frame, name, usual), -2, 2)
}

export function share({ adjust }: Pick<ShapeFrame, 'adjust'>, name: string, usual: number): number {
  return (adjust?.[name] ?? usual) / 100_000
}

/** In degrees, clockwise from the right. */
export function ang({ adjust }: ShapeFrame, name: string, usual: number): number {
  return (adjust?.[name] ?? usual) / 60_000
}

/** The height of a cylinder's lid: a share of its shorter side, so that tall ones keep flat lids. */
export function lidHeight({ adjust, h, ss }: ShapeFrame): number {
  return held(ss * share({ adjust }, 'adj', 25_000), 0, h / 2)
}

export function held(value: number, least: number, most: number): number {
  return Math.min(Math.max(value, least), most)
}

/** Where the tip of a callout lies, and the side and place of the tail's foot: on the half of the side that is nearer. */
export function calloutTail(frame: ShapeFrame): { tipX: number; tipY: number; side: 't' | 'b' | 'l' | 'r'; from: number; to: number } {
  const { w, h, cx, cy } = frame
  const tipX = cx + w * adjRaw(frame, 'adj1', -20_833)
  const tipY = cy + h * adjRaw(frame, 'adj2', 62_500)
  const isUpright = Math.abs((tipY - cy) / h) >= Math.abs((tipX - cx) / w)
  const side = isUpright ? (tipY >= cy ? 'b' : 't') : tipX >= cx ? 'r' : 'l'
  const [length, isBeyond] = isUpright ? [w, tipX > cx] : [h, tipY > cy]
  const [from, to] = isBeyond ? [7 / 12, 10 / 12] : [2 / 12, 5 / 12]
  return { tipX, tipY, side, from: from * length, to: to * length }
}
