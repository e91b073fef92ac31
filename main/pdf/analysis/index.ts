export { analyzePdf, drawPdfPages } from './analyze-pdf'
