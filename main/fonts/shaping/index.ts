export { MEASURED_PX, ShapedWidths, type MeasureInPage, type PreferredFace, type TextToMeasure } from './shaped-widths'
export { complexScriptOf } from './scripts'
