export { generateParagraphXml, type GenerationContext } from './paragraph/paragraph'
export { buildBlankDocx, type BlankSpacing } from './blank-document'
