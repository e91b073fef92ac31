export { followChart } from './follow-chart'
export { buildChartWorkbook, withWorkbook, workbookOfChart } from './new-workbook'
