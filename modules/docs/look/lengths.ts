// Documents hold twips; people think in centimetres and points, and screens in pixels.

export const TWIPS_PER_CM = 1440 / 2.54
export const TWIPS_PER_POINT = 20
/** At 96 pixels an inch. */
export const TWIPS_PER_PX = 15

/** Where a document does not say how far its tabs reach. */
export const DEFAULT_TAB_TWIPS = 720
