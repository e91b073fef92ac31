// Units that people think in; documents hold twips.

export const TWIPS_PER_CM = 1440 / 2.54
export const TWIPS_PER_POINT = 20
