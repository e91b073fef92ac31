export { buildChartSpaceXml, chartWorkbook, slideKind, slideKindOf, type ChartSpec, type ChartSpecSeries } from './chart-spec'
export { buildChartXml, textOfSize, type NewChart } from './new-chart'
