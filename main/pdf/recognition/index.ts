export { findOcrEngine } from './find-engine'
export type { OcrResult } from '../layout'
