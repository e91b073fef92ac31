export { extractIrDocument, type ExtractDocumentOptions } from './extract-ir-document'
export { areFigures, isCaption } from './figures'
export { joinParagraphs } from './stitch-pages'
