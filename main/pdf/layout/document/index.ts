export { extractIrDocument, type ExtractDocumentOptions } from './extract-ir-document'
export type { OcrEngine, OcrLine, OcrResult } from './recognise-scan'
