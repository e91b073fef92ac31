// Lengths and angles of drawings as a page shows them.

import { EMU_PER_PX } from '../../../office-graphics/geometry'

const ROTATION_PER_DEGREE = 60_000

export function emuToPx(emu: number): number {
  return Math.round(emu / EMU_PER_PX)
}

/** Nothing for sizes that show nothing, be it for rounding. */
export function sizePx(emu: number | undefined): number | undefined {
  const pixels = emuToPx(emu ?? 0)
  return pixels > 0 ? pixels : undefined
}

/** Line widths and insets keep two decimals. */
export function finePx(emu: number): number {
  return Math.round((emu / EMU_PER_PX) * 100) / 100
}

/** Whole degrees as the file has them; nothing when the shape stands upright. */
export function rotationDeg(rot: number | undefined): number | undefined {
  return rot ? Math.round(rot / ROTATION_PER_DEGREE) : undefined
}
