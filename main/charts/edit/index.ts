export { applyChartEdit } from './apply-chart-edit'
export type { ChartEdit, EditableType, SeriesChange, SeriesDefinition } from './chart-edit'
export { ChartEditError } from './elements'
