export { ShapedWidths, type MeasureInPage, type PossibleFace, type ShapedStyle } from './shaped-widths'
export { SCRIPT_FAMILIES, complexScriptOf, type ComplexScript } from './scripts'
export type { ShapingFont } from './shaper'
