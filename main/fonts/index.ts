export { SlideFonts, type EmbeddedFace, type PrivateFontFace, type SlideFontsOptions } from './registry'
export type { MeasureInPage, TextToMeasure } from './shaping'
