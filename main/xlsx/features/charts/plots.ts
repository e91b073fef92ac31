// What distinguishes the plots of a chart.

import { chartSettings } from '../../../office-graphics/charts'
import { firstElement, rawAttr, readRoot, withoutElements } from '../../../office-graphics/markup'
import type { NewChart } from '../../contract'
import { ChartEditError, editFirstOf } from './elements'

export type PlainChartType = Exclude<NewChart['chartType'], 'combo'>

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

/** All others are too special to be told from each other: no change of the plot reaches them. */
const KNOWN_PLOTS = new Set([...Object.values(PLOT_OF), 'c:bar3DChart', 'c:line3DChart', 'c:area3DChart', 'c:pie3DChart'])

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

export function plotStartXml(type: PlainChartType, grouping?: string): string {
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
      return chartSettings({ radarStyle: 'marker', varyColors: 0 })
    case 'scatter':
      return chartSettings({ scatterStyle: 'lineMarker' })
  }
}

/** Takes the places of labels that the plot lacks out of it, those of single series and points too. */
export function withoutUnfitPositions(plotXml: string, plot: string, grouping: string | undefined): string {
  return withoutElements(plotXml, ['c:dLblPos'], label => !admitsLabelPosition(plot, grouping, rawAttr(label, 'val') ?? ''))
}

interface PlotRefusals {
  none: string
  several: string
  other: (plot: string) => string
}

/** Changes the plot of a chart that has no other, if it is one of `supported`. Its new text may go on with other elements. */
export function editOnlyPlot(
  chartXml: string,
  supported: readonly string[],
  refusals: PlotRefusals,
  edit: (plotXml: string, plot: string) => string,
): string {
  const area = firstElement(chartXml, 'c:plotArea') ?? ''
  const plots = (readRoot(area)?.children ?? []).map(({ name }) => name).filter(name => name.endsWith('Chart'))
  const known = plots.filter(name => KNOWN_PLOTS.has(name))
  if (known.length === 0) throw new ChartEditError(refusals.none)
  if (plots.length > 1) throw new ChartEditError(refusals.several)
  if (!supported.includes(known[0]!)) throw new ChartEditError(refusals.other(known[0]!.slice('c:'.length)))
  return editFirstOf(chartXml, known, refusals.none, edit)
}
