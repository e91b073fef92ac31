export { analyzePdf, drawPdfPages } from './analyze-pdf'
export type { AnalysisOptions } from './pdf-analysis.worker'
