export type { ChartModel } from './chart-model'
export { parseChartPartXml } from './read-chart'
export { CHART_WORKBOOK_REL_TYPE, buildChartPartXml } from './write-chart'
export { buildChartWorkbookXlsxBase64 } from './write-workbook'
