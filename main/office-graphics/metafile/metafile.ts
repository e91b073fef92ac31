// What an opened metafile offers, of whichever kind it is.

import type { Canvas, Surface } from './surface'

export interface Size {
  width: number
  height: number
}

/** Draws a metafile that lies inside another, in pixels; nothing when it is none, or lies too deep. */
export type DrawInner = (bytes: Uint8Array, size: Size) => Promise<Canvas | undefined>

/** As large as it was meant to be shown, in pixels of 1/96 inch. */
export interface Metafile extends Size {
  /** Spreads the picture over the whole surface. `thinnest` is the width of a line that can just be seen. */
  play(surface: Surface, thinnest: number, drawInner: DrawInner): Promise<void>
}

export const PX_PER_MM = 96 / 25.4

/** More than any picture that people drew. */
export const MAX_RECORDS = 500_000
