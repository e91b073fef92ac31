export { findOcrEngine } from './find-engine'
export { engineOfTexts } from './known-texts'
export { isLegible } from './legible'
export type { OcrResult } from '../layout'
