// What becomes of a chart that gets another kind.

import { isBars, isRound, type EditableType } from '../../../../../main/charts/kinds'
import type { ChartInfo } from '../../../../../main/xlsx/contract'

/** As a save leaves it: each plot keeps of the series what it can show. */
export function withKind(chart: ChartInfo, type: EditableType): ChartInfo {
  const { grouping, gapWidthPct = 150, holeSizePct = 50, gridlines = true, axisTitles, valueAxis, ...rest } = chart
  const isSlices = isRound(type)
  const stacking = grouping === 'stacked' || grouping === 'percentStacked' ? grouping : undefined
  const series = chart.series.map(({ color, explosionPct, pointExplosions, ...one }) => ({
    ...one,
    ...(isSlices ? { ...(explosionPct && { explosionPct }), ...(pointExplosions && { pointExplosions }) } : color && { color }),
  }))
  if (isSlices) {
    // Bars are named below. Nothing else tells what a slice stands for.
    const isUntold = !isRound(chart.type) && (chart.legend ?? 'none') === 'none' && !chart.dataLabels?.includes('category')
    return { ...rest, type, series, ...(isUntold && { legend: 'bottom' }), ...(type === 'doughnut' && { holeSizePct }) }
  }
  return {
    ...rest,
    type,
    series,
    dataLabels: chart.dataLabels === 'none' ? 'none' : chart.dataLabels && 'value',
    grouping: stacking ?? (isBars(type) ? 'clustered' : 'standard'),
    gridlines,
    axisTitles: axisTitles ?? {},
    ...(valueAxis && { valueAxis }),
    ...(isBars(type) && { gapWidthPct: isBars(chart.type) ? gapWidthPct : 150 }),
  }
}
