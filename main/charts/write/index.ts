export {
  CHART_OF,
  buildChartSpaceXml,
  chartWorkbook,
  specKind,
  specKindOf,
  type ChartSpec,
  type ChartSpecSeries,
  type SpecKind,
} from './chart-spec'
export { buildChartXml, textOfSize, type NewChart } from './new-chart'
