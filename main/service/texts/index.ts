export { DocumentTexts, type DocumentTextOptions } from './document-texts'
export { readScanMode, writeScanMode } from './scan-mode'
