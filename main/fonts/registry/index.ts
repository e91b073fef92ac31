export { SlideFonts, type SlideFontsOptions } from './slide-fonts'
export { readFaceDir, type FaceRecord } from './face-records'
export type { EmbeddedFace } from './embedded-fonts'
export type { PrivateFontFace } from './private-faces'
