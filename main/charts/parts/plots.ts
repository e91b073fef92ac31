// What distinguishes the plots of a chart.

import { axisIdsXml, axisXml, chartSettings } from './chart-markup'

/** The types that a user can choose and that one plot shows. */
export type PlainChartType = 'column' | 'bar' | 'line' | 'area' | 'pie' | 'doughnut' | 'radar' | 'scatter'
export type ChartGrouping = 'clustered' | 'stacked' | 'percentStacked' | 'standard'

/** The plot of each type that a user can choose. */
export const PLOT_OF: Record<PlainChartType, string> = {
  column: 'c:barChart',
  bar: 'c:barChart',
  line: 'c:lineChart',
  area: 'c:areaChart',
  pie: 'c:pieChart',
  doughnut: 'c:doughnutChart',
  radar: 'c:radarChart',
  scatter: 'c:scatterChart',
}

/**
 * A reader drops the whole drawing of a sheet when one chart in it names a place for labels that its plot lacks. Plots that are
 * missing here place their labels themselves.
 */
const LABEL_POSITIONS = new Map([
  ['c:barChart', ['ctr', 'inBase', 'inEnd', 'outEnd']],
  ['c:pieChart', ['ctr', 'inEnd', 'outEnd', 'bestFit']],
  ['c:lineChart', ['ctr', 'l', 'r', 't', 'b']],
  ['c:scatterChart', ['ctr', 'l', 'r', 't', 'b']],
])

const SECOND_CATEGORY_AXIS = 100_000_003
const SECOND_VALUE_AXIS = 100_000_004

/** Of the line in a combined chart. They stand behind those of the columns. */
export const SECOND_AXES =
  axisXml({ name: 'valAx', id: SECOND_VALUE_AXIS, crossing: SECOND_CATEGORY_AXIS, side: 'r', crosses: 'max' }) +
  axisXml({ name: 'catAx', id: SECOND_CATEGORY_AXIS, crossing: SECOND_VALUE_AXIS, side: 'b', isHidden: true })

export function isStacked(grouping: string | undefined): grouping is 'stacked' | 'percentStacked' {
  return grouping === 'stacked' || grouping === 'percentStacked'
}

export function isRound(type: string): boolean {
  return type === 'pie' || type === 'doughnut'
}

/** Stacked bars leave no room at their outer ends. */
export function admitsLabelPosition(plot: string, grouping: string | undefined, position: string): boolean {
  if (position === 'outEnd' && plot === 'c:barChart' && isStacked(grouping)) return false
  return LABEL_POSITIONS.get(plot)?.includes(position) ?? false
}

export function plotStartXml(type: PlainChartType, grouping?: string, radarStyle = 'marker'): string {
  const stacked = isStacked(grouping) ? grouping : undefined
  switch (type) {
    case 'column':
    case 'bar':
      return chartSettings({ barDir: type === 'bar' ? 'bar' : 'col', grouping: stacked ?? 'clustered', varyColors: 0 })
    case 'line':
    case 'area':
      return chartSettings({ grouping: stacked ?? 'standard', varyColors: 0 })
    case 'pie':
    case 'doughnut':
      return chartSettings({ varyColors: 1 })
    case 'radar':
      return chartSettings({ radarStyle, varyColors: 0 })
    case 'scatter':
      return chartSettings({ scatterStyle: 'lineMarker' })
  }
}

/** What stands between the series of a plot and its axes. */
export function plotEndXml(
  type: PlainChartType,
  grouping?: string,
  { gapWidthPct = 150, holeSizePct = 50 }: { gapWidthPct?: number; holeSizePct?: number } = {},
): string {
  switch (type) {
    case 'column':
    case 'bar':
      return chartSettings({ gapWidth: gapWidthPct, overlap: isStacked(grouping) ? 100 : undefined })
    case 'line':
      return chartSettings({ marker: 1 })
    case 'pie':
      return chartSettings({ firstSliceAng: 0 })
    case 'doughnut':
      return chartSettings({ firstSliceAng: 0, holeSize: holeSizePct })
    default:
      return ''
  }
}

/** What a combined chart has beside its columns. */
export function secondLineXml(series: string): string {
  return `<c:lineChart>${plotStartXml('line')}${series}${plotEndXml('line')}${axisIdsXml(SECOND_CATEGORY_AXIS, SECOND_VALUE_AXIS)}</c:lineChart>`
}
