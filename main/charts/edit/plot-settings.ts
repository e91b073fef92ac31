// How the bars, lines, areas and rings of an existing plot lie: grouping, gaps and the hole of a doughnut.

import { editFirstOf, putSetting } from './elements'
import { withoutUnfitPositions } from './plots'
import type { ChartEdit } from './chart-edit'
import { isStacked } from '../parts'
import { CHART_ORDER, PLOT_ORDER } from './schema-orders'

export function setGrouping(chartXml: string, grouping: NonNullable<ChartEdit['grouping']>): string {
  const refusal = 'Only bar, line, and area charts support stacking.'
  return editFirstOf(chartXml, ['c:barChart', 'c:lineChart', 'c:areaChart'], refusal, (plotXml, plot) => {
    const isBar = plot === 'c:barChart'
    const grouped = putSetting(plotXml, PLOT_ORDER, 'grouping', isBar || grouping !== 'clustered' ? grouping : 'standard')
    // Without a full overlap, stacked bars stand side by side.
    const lapped = isBar ? putSetting(grouped, PLOT_ORDER, 'overlap', isStacked(grouping) ? 100 : -27) : grouped
    return withoutUnfitPositions(lapped, plot, grouping)
  })
}

export function setGapWidth(chartXml: string, percent: number): string {
  return editFirstOf(chartXml, ['c:barChart', 'c:bar3DChart'], 'Only bar charts have a gap width.', plot =>
    putSetting(plot, PLOT_ORDER, 'gapWidth', percent),
  )
}

export function setHoleSize(chartXml: string, percent: number): string {
  return editFirstOf(chartXml, ['c:doughnutChart'], 'Only doughnut charts have a hole size.', plot =>
    putSetting(plot, PLOT_ORDER, 'holeSize', percent),
  )
}

/** Whether cells of hidden rows and columns are drawn too. */
export function setShowsHidden(chartXml: string, showsHidden: boolean): string {
  return editFirstOf(chartXml, ['c:chart'], 'The part holds no chart.', chart =>
    putSetting(chart, CHART_ORDER, 'plotVisOnly', showsHidden ? 0 : 1),
  )
}
