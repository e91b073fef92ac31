export { recogniseScan, type OcrEngine, type OcrResult } from './recognise-scan'
export type { OcrLine } from './letters'
