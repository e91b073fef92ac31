export { applyChartEdit } from './apply-chart-edit'
export { readChartCells, readChartData, setChartData, type ChartCell } from './chart-data'
export type { ChartEdit } from './chart-edit'
export { chartTable, type ChartData } from './chart-table'
export { chartTypeOf, convertibleType } from './convert-type'
export { copiedChartHtml, copiedChartRows, readCopiedChart, takeCopiedCharts, withoutCells, type CopiedChart } from './copied-chart'
export { ChartEditError } from './elements'
export {
  amountIn,
  isShare,
  percentIn,
  writtenAmount,
  copiedRange,
  placeIn,
  withRange,
  type DataField,
  type SampleData,
} from './pasted-range'
