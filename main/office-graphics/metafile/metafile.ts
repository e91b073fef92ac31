// What an opened metafile offers, of whichever kind it is.

import type { Canvas, Surface } from './surface'

/** Draws a metafile that lies inside another, in pixels; nothing when it is none, or lies too deep. */
export type DrawInner = (bytes: Uint8Array, size: { width: number; height: number }) => Promise<Canvas | undefined>

export interface Metafile {
  /** As large as it was meant to be shown, in pixels of 1/96 inch. */
  width: number
  height: number
  /** Spreads the picture over the whole surface. `thinnest` is the width of a line that can just be seen. */
  play(surface: Surface, thinnest: number, drawInner: DrawInner): Promise<void>
}

export const PX_PER_MM = 96 / 25.4

/** More than any picture that people drew. */
export const MAX_RECORDS = 500_000
