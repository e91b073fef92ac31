export { buildPrintableHtml, printHtmlToPdf } from './printable-html'
