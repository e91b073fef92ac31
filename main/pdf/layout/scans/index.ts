export { recogniseScan, type OcrEngine, type RecognisedScan, type OcrResult } from './recognise-scan'
export type { OcrLine } from './letters'
