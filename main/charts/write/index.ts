export { buildChartSpaceXml, chartWorkbook, specKind, specKindOf, type ChartSpec, type ChartSpecSeries, type SpecKind } from './chart-space'
export { buildChartXml, type NewChart } from './new-chart'
