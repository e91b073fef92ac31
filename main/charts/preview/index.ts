export type { ChartModel, ChartSeries } from './chart-model'
export { parseChartPartXml } from './read-chart'
