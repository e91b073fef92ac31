export { followChart } from './follow-chart'
export { buildChartWorkbook } from './new-workbook'
