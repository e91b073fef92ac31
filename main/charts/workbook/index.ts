export { followChart } from './follow-chart'
export { learnFormulas, withResults } from './formulas'
export { addChartParts, type PartsOfFile } from './new-parts'
export { buildChartWorkbook, withWorkbook, workbookOfChart } from './new-workbook'
