export { applyChartEdit } from './apply-chart-edit'
export { ChartEditError } from './elements'
export { buildChartXml } from './new-chart'
