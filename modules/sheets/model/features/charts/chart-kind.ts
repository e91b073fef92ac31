// The kinds of charts that users choose from, and what becomes of a chart that gets another.

import { CHART_TYPES, isBars, isRound, type ChartType, type EditableType } from '../../../../../main/charts/kinds'
import type { ChartInfo } from '../../../../../main/xlsx/contract'

/** Undefined for what only other programs make. */
export function kindOf({ chartTypes, barDirection }: ChartInfo): ChartType | undefined {
  if (chartTypes.length === 2 && chartTypes[0] === 'bar' && chartTypes[1] === 'line') return 'combo'
  const [type, ...others] = chartTypes
  if (others.length > 0) return undefined
  if (type === 'bar') return barDirection === 'bar' ? 'bar' : 'column'
  return CHART_TYPES.find(kind => kind === type)
}

/** As a save leaves it: each plot keeps of the series what it can show. */
export function withKind(chart: ChartInfo, kind: EditableType): ChartInfo {
  const { barDirection: _, grouping, gapWidthPct = 150, holeSizePct = 50, gridlines = true, axisTitles, valueAxis, ...rest } = chart
  const [before, isSlices] = [kindOf(chart), isRound(kind)]
  const stacking = grouping === 'stacked' || grouping === 'percentStacked' ? grouping : undefined
  const labels = { ...rest, ...(!isSlices && { dataLabels: chart.dataLabels === 'none' ? 'none' : chart.dataLabels && 'value' }) }
  const line = kind === 'combo' ? chart.series.length - 1 : undefined
  const series = chart.series.map(({ color, explosionPct, pointExplosions, plot: _plot, isOnSecondAxis: _axis, ...one }, at) => ({
    ...one,
    ...(at === line && { plot: 1, isOnSecondAxis: true }),
    ...(isSlices ? { ...(explosionPct && { explosionPct }), ...(pointExplosions && { pointExplosions }) } : color && { color }),
  }))
  const common = {
    ...(isSlices ? rest : labels),
    chartTypes: [isBars(kind) ? 'bar' : kind, ...(line === undefined ? [] : ['line'])],
    series,
  } as ChartInfo
  if (isSlices) return { ...common, ...(kind === 'doughnut' && { holeSizePct }) }
  return {
    ...common,
    grouping: stacking ?? (isBars(kind) ? 'clustered' : 'standard'),
    gridlines,
    axisTitles: axisTitles ?? {},
    ...(valueAxis && { valueAxis }),
    ...(isBars(kind) && { barDirection: kind === 'bar' ? 'bar' : 'col', gapWidthPct: isBars(before) ? gapWidthPct : 150 }),
    ...(kind === 'line' && { lineMarkers: false }),
  }
}
