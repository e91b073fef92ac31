export { findOcrEngine } from './find-engine'
export { engineOfTexts } from './known-texts'
