// A chart part from a short description, and the workbook by which other programs edit its values.

import {
  CHART_NAMESPACES,
  axisIdsXml,
  axisXml,
  chartSettings,
  chartTitleXml,
  columnLetters,
  fillXml,
  numberDataXml,
  textDataXml,
} from '../parts'
import type { ChartModel } from '../model'
import { buildChartWorkbook } from '../workbook'
import { element } from '../../office-graphics/markup'
import { XML_DECLARATION } from '../../office-graphics/package'

const SPEC_KINDS = [
  'bar',
  'barStacked',
  'barPercentStacked',
  'bar3D',
  'line',
  'area',
  'pie',
  'pie3D',
  'doughnut',
  'scatter',
  'radar',
  'comboBarLine',
] as const
export type SpecKind = (typeof SPEC_KINDS)[number]

export interface ChartSpec {
  kind: SpecKind
  /** Makes bars run sideways. */
  barDir?: string
  title?: string
  categories: readonly string[]
  series: readonly ChartSpecSeries[]
  /** "none" for no legend; at the bottom by default. */
  legendPos?: string
  dataLabels?: boolean
  gridlines?: boolean
  catAxisTitle?: string
  valAxisTitle?: string
  gapWidthPct?: number
  /** By series, then by point. */
  pointColors?: readonly (readonly (string | null | undefined)[] | null | undefined)[]
  /** For the series in turn. */
  colorScheme?: readonly string[]
  /** How texts look that say nothing of themselves: a `c:txPr`, or nothing for what each program takes. */
  textXml?: string
}

export interface ChartSpecSeries {
  name: string
  /** A missing value leaves a gap. */
  values: readonly (number | null)[]
}

/** Where a series shows its colour, and whether its points are marked. */
type SeriesLook = 'area' | 'line' | 'marked line'

/** Kinds that can run sideways. */
const BARS: readonly SpecKind[] = ['bar', 'barStacked', 'barPercentStacked', 'bar3D']

const CATEGORY_AXIS = 111111111
const VALUE_AXIS = 222222222
/** Of the series in three dimensions, and of the categories of the line that goes with bars. */
const THIRD_AXIS = 333333333
const SECOND_VALUE_AXIS = 444444444

const LINE_WIDTH = 28_575
/** Large enough to be read from the back of a room. */
const TEXT = '<c:txPr><a:bodyPr/><a:lstStyle/><a:p><a:pPr><a:defRPr sz="1200"/></a:pPr><a:endParaRPr lang="en-US"/></a:p></c:txPr>'
const LABELS = `<c:dLbls>${chartSettings({ showLegendKey: 0, showVal: 1, showCatName: 0, showSerName: 0, showPercent: 0, showBubbleSize: 0 })}</c:dLbls>`
const VIEWS = new Map<SpecKind, string>([
  ['pie3D', chartSettings({ rotX: 30, rotY: 0, rAngAx: 0, perspective: 30 })],
  ['bar3D', chartSettings({ rotX: 15, rotY: 20, rAngAx: 1, perspective: 30 })],
])

/** From outside, any other text stands for columns side by side. */
export function specKind(text: string): SpecKind {
  return SPEC_KINDS.find(kind => kind === text) ?? 'bar'
}

/** What a chart would be written as. Funnels and sunbursts cannot be. */
export function specKindOf({ kind, series, grouping, pseudo3D, bar3D, holePct = 0 }: ChartModel): SpecKind | undefined {
  const isSolid = pseudo3D === true || bar3D !== undefined
  switch (kind) {
    case 'pie':
      return holePct > 0 ? 'doughnut' : isSolid ? 'pie3D' : 'pie'
    case 'bar':
      if (series.some(({ plotKind }) => plotKind === 'line')) return 'comboBarLine'
      if (grouping === 'percentStacked') return 'barPercentStacked'
      if (grouping === 'stacked') return 'barStacked'
      return isSolid ? 'bar3D' : 'bar'
    case 'funnel':
    case 'sunburst':
      return undefined
    default:
      return kind
  }
}

/** `workbookId` is the relationship to the chart's workbook. */
export function buildChartSpaceXml(spec: ChartSpec, workbookId: string): string {
  const { kind, title, legendPos = 'b', textXml = TEXT } = spec
  const view = VIEWS.get(kind)
  const legend = legendPos === 'none' ? '' : element('c:legend', {}, chartSettings({ legendPos, overlay: 0 }))
  const chart = [
    title ? chartTitleXml(title) : '',
    chartSettings({ autoTitleDeleted: title ? 0 : 1 }),
    view ? element('c:view3D', {}, view) : '',
    element('c:plotArea', {}, `<c:layout/>${plotXml(spec)}`),
    legend,
    chartSettings({ plotVisOnly: 1, dispBlanksAs: 'gap' }),
  ]
  const data = element('c:externalData', { 'r:id': workbookId }, chartSettings({ autoUpdate: 0 }))
  return `${XML_DECLARATION}\n<c:chartSpace ${CHART_NAMESPACES}><c:chart>${chart.join('')}</c:chart>${textXml}${data}</c:chartSpace>`
}

/** Its cells are those that the chart's references name. */
export function chartWorkbook({ kind, categories, series }: ChartSpec): Uint8Array {
  return buildChartWorkbook({
    categories: kind === 'scatter' ? positionsOf(categories) : categories,
    series: series.map(({ name, values }) => ({ name, values: values.map(finiteOrGap) })),
  })
}

/** The plots, and the axes that they stand on. */
function plotXml(spec: ChartSpec): string {
  const { kind, series } = spec
  const all = series.map((_, index) => index)
  const isSideways = spec.barDir === 'bar' && BARS.includes(kind)
  const labels = spec.dataLabels ? LABELS : ''
  const gap = spec.gapWidthPct === undefined ? '' : chartSettings({ gapWidth: Math.round(spec.gapWidthPct) })
  const axes = axisPairXml(spec, isSideways)
  const twoAxes = axisIdsXml(CATEGORY_AXIS, VALUE_AXIS)
  const seriesXml = (indexes: readonly number[], look: SeriesLook = 'area', ending = ''): string =>
    indexes.map(index => oneSeriesXml(spec, index, look, ending)).join('') + labels
  const plot = (name: string, settings: Record<string, string | number>, content: string): string =>
    `<c:${name}>${chartSettings(settings)}${content}</c:${name}>`
  const line = (indexes: readonly number[], axisIds: string): string => {
    // Lines are smooth unless they say that they are not.
    const lines = seriesXml(indexes, 'line', chartSettings({ smooth: 0 }))
    return plot('lineChart', { grouping: 'standard', varyColors: 0 }, lines + chartSettings({ marker: 1 }) + axisIds)
  }

  switch (kind) {
    case 'line':
      return line(all, twoAxes) + axes
    case 'area':
      return plot('areaChart', { grouping: 'standard', varyColors: 0 }, seriesXml(all) + twoAxes) + axes
    case 'radar':
      return plot('radarChart', { radarStyle: 'standard', varyColors: 0 }, seriesXml(all, 'line') + twoAxes) + axes
    case 'pie':
      return plot('pieChart', { varyColors: 1 }, seriesXml(all) + chartSettings({ firstSliceAng: 0 }))
    case 'pie3D':
      return plot('pie3DChart', { varyColors: 1 }, seriesXml(all))
    case 'doughnut':
      return plot('doughnutChart', { varyColors: 1 }, seriesXml(all) + chartSettings({ firstSliceAng: 0, holeSize: 50 }))
    case 'scatter': {
      const content = all.map(index => scatterSeriesXml(spec, index)).join('') + labels + twoAxes
      return plot('scatterChart', { scatterStyle: 'lineMarker', varyColors: 0 }, content) + axisPairXml(spec, false, 'valAx')
    }
    case 'bar3D': {
      const content = seriesXml(all) + gap + chartSettings({ shape: 'box' }) + axisIdsXml(CATEGORY_AXIS, VALUE_AXIS, THIRD_AXIS)
      const depth = axisXml({ name: 'serAx', id: THIRD_AXIS, crossing: VALUE_AXIS, side: 'b' })
      return plot('bar3DChart', { barDir: isSideways ? 'bar' : 'col', grouping: 'clustered', varyColors: 0 }, content) + axes + depth
    }
    case 'comboBarLine': {
      const bars = series.length > 1 ? all.slice(0, -1) : all
      const bar = plot('barChart', { barDir: 'col', grouping: 'clustered', varyColors: 0 }, seriesXml(bars) + gap + twoAxes)
      if (series.length < 2) return bar + axes
      return (
        bar +
        line(all.slice(-1), axisIdsXml(THIRD_AXIS, SECOND_VALUE_AXIS)) +
        axes +
        axisXml({ name: 'valAx', id: SECOND_VALUE_AXIS, crossing: THIRD_AXIS, side: 'r', crosses: 'max' }) +
        axisXml({ name: 'catAx', id: THIRD_AXIS, crossing: SECOND_VALUE_AXIS, side: 'b', isHidden: true })
      )
    }
    case 'bar':
    case 'barStacked':
    case 'barPercentStacked': {
      const grouping = kind === 'barPercentStacked' ? 'percentStacked' : kind === 'barStacked' ? 'stacked' : 'clustered'
      const overlap = grouping === 'clustered' ? '' : chartSettings({ overlap: 100 })
      return (
        plot('barChart', { barDir: isSideways ? 'bar' : 'col', grouping, varyColors: 0 }, seriesXml(all) + gap + overlap + twoAxes) + axes
      )
    }
  }
}

/** A scatter chart measures both ways, so its first axis shows values too. */
function axisPairXml(spec: ChartSpec, isSideways: boolean, first: 'catAx' | 'valAx' = 'catAx'): string {
  const { catAxisTitle, valAxisTitle, gridlines } = spec
  // Where an axis says nothing of them, some programs draw all that there can be.
  const ticks = chartSettings({ majorTickMark: 'none', minorTickMark: 'none' })
  const valueLook = (gridlines ? '<c:majorGridlines/>' : '') + (valAxisTitle ? chartTitleXml(valAxisTitle, true) : '') + ticks
  const categoryLook = (catAxisTitle ? chartTitleXml(catAxisTitle) : '') + ticks
  return (
    axisXml({ name: first, id: CATEGORY_AXIS, crossing: VALUE_AXIS, side: isSideways ? 'l' : 'b', look: categoryLook }) +
    axisXml({
      name: 'valAx',
      id: VALUE_AXIS,
      crossing: CATEGORY_AXIS,
      side: isSideways ? 'b' : 'l',
      look: valueLook,
      // Areas reach from edge to edge, and points stand where they are measured.
      crossBetween: spec.kind === 'area' || first === 'valAx' ? 'midCat' : 'between',
    })
  )
}

function oneSeriesXml(spec: ChartSpec, index: number, look: SeriesLook, ending: string): string {
  const { categories } = spec
  const labels = categories.some(category => category !== '')
    ? element('c:cat', {}, textDataXml(categories.map(emptyAsGap), rowsOf('A', categories)))
    : ''
  return element(
    'c:ser',
    {},
    seriesStart(spec, index, look) + pointColorsXml(spec, index) + labels + valuesXml(spec, index, 'c:val') + ending,
  )
}

function scatterSeriesXml(spec: ChartSpec, index: number): string {
  const { categories } = spec
  const x = element('c:xVal', {}, numberDataXml(positionsOf(categories), rowsOf('A', categories)))
  return element('c:ser', {}, seriesStart(spec, index, 'marked line') + x + valuesXml(spec, index, 'c:yVal') + chartSettings({ smooth: 0 }))
}

/** Where the points of a scatter chart stand. */
function positionsOf(categories: readonly string[]): number[] {
  return categories.map((category, place) => {
    const x = category.trim() ? Number(category) : Number.NaN
    return Number.isFinite(x) ? x : place + 1
  })
}

function seriesStart({ series, colorScheme = [] }: ChartSpec, index: number, look: SeriesLook): string {
  const { name } = series[index]!
  const color = colorScheme[index % colorScheme.length]
  const fill = color ? fillXml(color) : ''
  const paint = look === 'area' ? fill : element('a:ln', { w: LINE_WIDTH }, fill)
  return (
    chartSettings({ idx: index, order: index }) +
    (name ? element('c:tx', {}, textDataXml([name], `Sheet1!$${columnLetters(index + 1)}$1`)) : '') +
    (paint && element('c:spPr', {}, paint)) +
    // Left to themselves, other programs mark them all.
    (look === 'line' ? '<c:marker><c:symbol val="none"/></c:marker>' : '')
  )
}

function pointColorsXml({ pointColors }: ChartSpec, index: number): string {
  const colors = Array.from(pointColors?.[index] ?? [])
  return colors
    .map((color, idx) => {
      if (!color) return ''
      return element('c:dPt', {}, chartSettings({ idx, bubble3D: 0 }) + element('c:spPr', {}, fillXml(color)))
    })
    .join('')
}

/** As many values as there are categories. */
function valuesXml({ series, categories }: ChartSpec, index: number, name: string): string {
  const values = series[index]!.values.slice(0, categories.length)
  return element(name, {}, numberDataXml(values.map(finiteOrGap), rowsOf(columnLetters(index + 1), categories)))
}

/** Where the data stand in the workbook. */
function rowsOf(column: string, categories: readonly string[]): string {
  return `Sheet1!$${column}$2:$${column}$${categories.length + 1}`
}

function finiteOrGap(value: number | null): number | null {
  return value !== null && Number.isFinite(value) ? value : null
}

function emptyAsGap(text: string): string | null {
  return text === '' ? null : text
}
