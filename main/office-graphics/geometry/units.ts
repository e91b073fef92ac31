// Lengths in office files are English Metric Units: 914,400 to the inch. A pixel is 1/96 of an inch.

export const EMU_PER_PX = 9525
export const EMU_PER_PT = 12_700
export const EMU_PER_CM = 360_000
export const EMU_PER_INCH = 914_400
export const EMU_PER_TWIP = 635

const UNITS_PER_DEGREE = 60_000

/** `scale` is that of what is shown. */
export function emuToPx(emu: number, scale = 1): number {
  return (emu / EMU_PER_PX) * scale
}

export function ptToPx(pt: number, scale = 1): number {
  return ((pt * EMU_PER_PT) / EMU_PER_PX) * scale
}

export function rotToDeg(rot: number): number {
  return rot / UNITS_PER_DEGREE
}
