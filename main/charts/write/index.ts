export { buildChartXml, type NewChart } from './new-chart'
export { buildChartPartXml } from './write-chart'
export { buildChartWorkbook, buildChartWorkbookXlsxBase64 } from './write-workbook'
