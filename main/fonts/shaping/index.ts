export { ShapedWidths, type MeasureInPage, type PreferredFace } from './shaped-widths'
export { complexScriptOf } from './scripts'
export type { ShapingFont } from './shaper'
