// What is laid out, and the room that it has.

import type { TextMetrics } from '../../../fonts/text-metrics'
import type { Sides } from '../../../office-graphics/paints'
import type { TextBody } from '../../../pptx/model'
import { DEFAULT_BODY_INSETS } from '../../../pptx/reader'
import type { MediaResolver } from '../paints'
import type { RenderSides } from '../paints/channels'
import { emuToPx } from '../placing'
import type { Viewport } from '../placing/channels'

export interface TextLayoutInput {
  /** Insets may be missing in a body that was not read from a file. */
  body: Omit<TextBody, 'insets'> & { insets?: Partial<Sides> }
  boxWidthPx: number
  boxHeightPx: number
  metrics: TextMetrics
  media?: MediaResolver | undefined
  vp: Pick<Viewport, 'scale'>
  /** What the outline of the shape takes from each side, in pixels. */
  margins?: RenderSides
  /** Leaves out the space after the last paragraph, as table cells do. */
  trimEdgeSpacing?: boolean
  /** Shrinks the text anew, although the file tells how far it was shrunk. */
  refitAutofit?: boolean
}

/** From the sides of the box. */
export function insetsPx({ body, vp: { scale }, margins = NONE }: TextLayoutInput): RenderSides {
  const { l, t, r, b } = insetsEmu(body)
  return {
    l: margins.l + emuToPx(l, scale),
    t: margins.t + emuToPx(t, scale),
    r: margins.r + emuToPx(r, scale),
    b: margins.b + emuToPx(b, scale),
  }
}

const NONE: RenderSides = { l: 0, t: 0, r: 0, b: 0 }

export function insetsEmu({ insets }: TextLayoutInput['body']): Sides {
  return { ...DEFAULT_BODY_INSETS, ...insets }
}

/** The size of the box without its insets; small boxes keep a pixel. */
export function contentSize(input: TextLayoutInput): { width: number; height: number } {
  const { l, t, r, b } = insetsPx(input)
  return { width: Math.max(input.boxWidthPx - l - r, 1), height: Math.max(input.boxHeightPx - t - b, 1) }
}
