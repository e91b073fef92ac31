export type { ChartTheme } from './colors'
export { parseChartXml } from './chart'
export { isExtendedChart, parseChartExXml, readAnyChart } from './extended-chart'
