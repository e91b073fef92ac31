export { allFontDirs, fontDirs } from './folders'
export { SystemFonts, isTruetype, type SystemFontsOptions, type VerticalMetrics } from './system'
