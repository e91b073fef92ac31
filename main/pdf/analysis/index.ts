export { analyzePdf, type AnalysisOptions } from './analyze-pdf'
