export { generateParagraphXml, type GenerationContext } from './paragraph/paragraph'
