// Points, in which the analysis counts, as the units of the file. All of those are whole numbers.

import { EMU_PER_PT } from '../../office-graphics/geometry'

export const TWIPS_PER_PT = 20

export function emu(pt: number): number {
  return Math.round(pt * EMU_PER_PT)
}

export function twips(pt: number): number {
  return Math.round(pt * TWIPS_PER_PT)
}
