// Lengths in office files are English Metric Units: 914,400 to the inch. A pixel is 1/96 of an inch.

export const EMU_PER_PX = 9525
export const EMU_PER_PT = 12_700
export const EMU_PER_CM = 360_000
export const EMU_PER_INCH = 914_400
export const EMU_PER_TWIP = 635
