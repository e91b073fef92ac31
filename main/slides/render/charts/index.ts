export { buildChartNode } from './build-chart'
