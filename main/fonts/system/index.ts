export { SystemFonts, isTruetype, type SystemFontsOptions } from './system-fonts'
export type { FaceReference, FontIndex } from './font-index'
export type { VerticalMetrics } from './vertical-metrics'
