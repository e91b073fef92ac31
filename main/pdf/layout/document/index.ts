export { extractIrDocument, type ExtractDocumentOptions } from './extract-ir-document'
export { areFigures } from './figures'
export { joinParagraphs } from './stitch-pages'
