export { DocumentTexts, type DocumentTextOptions, type DocumentTextsParts } from './document-texts'
export { readScanMode, writeScanMode } from './scan-mode'
