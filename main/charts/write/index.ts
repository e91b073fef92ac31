export { buildChartXml, type NewChart } from './new-chart'
export { buildChartPartXml } from './write-chart'
