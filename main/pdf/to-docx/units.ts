// Points, in which the analysis counts, as the units of the file. All of those are whole numbers.

import { EMU_PER_PT } from '../../office-graphics/geometry'

export const TWIPS_PER_PT = 20
/** More than sizes are off by their rounding. */
const LESS_THAN_HALF = 0.05

export function emu(pt: number): number {
  return Math.round(pt * EMU_PER_PT)
}

export function twips(pt: number): number {
  return Math.round(pt * TWIPS_PER_PT)
}

/** Sizes of letters. Web pages are printed in quarters of a point: those become smaller, since the next size up would wrap lines that fit. */
export function halfPoints(pt: number): number {
  return Math.round(2 * pt - LESS_THAN_HALF)
}
