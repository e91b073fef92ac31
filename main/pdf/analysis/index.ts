export { analyzePdf } from './analyze-pdf'
export type { AnalysisOptions } from './pdf-analysis.worker'
