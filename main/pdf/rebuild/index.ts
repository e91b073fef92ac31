export { applyOutputFontSubstitutions, textBlocksOf } from './output-fonts'
export { preflightFitBlock, systemFontMeasurer, type Measurer } from './fit-block'
export type { InstalledFonts } from './installed-fonts'
