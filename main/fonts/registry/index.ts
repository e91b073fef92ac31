export { SlideFonts, type SlideFontsOptions } from './slide-fonts'
export type { EmbeddedFace } from './embedded-fonts'
export type { PrivateFontFace } from './private-faces'
