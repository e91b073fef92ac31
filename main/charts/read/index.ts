export type { ChartTheme } from './colors'
export { parseChartXml } from './chart'
export { parseChartExXml, readAnyChart } from './extended-chart'
