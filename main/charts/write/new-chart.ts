// The part of a chart that the user adds.

import { XML_DECLARATION } from '../../office-graphics/package'
import {
  CHART_NAMESPACES,
  PLOT_OF,
  type PlainChartType,
  axisIdsXml,
  axisXml,
  byPosition,
  chartSettings,
  chartTitleXml,
  isRound,
  isStacked,
  labelsXml,
  legendXml,
  plotStartXml,
  pointXml,
  seriesColorXml,
  seriesDataXml,
  seriesStartXml,
  type ChartGrouping,
  type LabelMode,
  type LabelPosition,
  type LegendPlace,
  type SeriesData,
} from '../parts'

/** Colours are "#" and six digits; series and points are named by their positions. */
export interface NewChart {
  /** Of a combined chart the last series is a line with axes of its own, all others are columns. */
  chartType: PlainChartType | 'combo'
  title: string
  series: readonly NewSeries[]
  legend?: LegendPlace
  dataLabels?: LabelMode
  dataLabelPosition?: LabelPosition
  dataLabelFormat?: string
  axisTitles?: { category?: string; value?: string }
  grouping?: ChartGrouping
  gridlines?: boolean
  showsHidden?: boolean
  valueAxis?: { min?: number; max?: number }
  gapWidthPct?: number
  holeSizePct?: number
}

export interface NewSeries extends SeriesData {
  name: string
  color?: string
  pointColors?: Readonly<Record<string, string>>
  explosionPct?: number
  pointExplosions?: Readonly<Record<string, number>>
}

const CATEGORY_AXIS = 100_000_001
const VALUE_AXIS = 100_000_002
const SECOND_CATEGORY_AXIS = 100_000_003
const SECOND_VALUE_AXIS = 100_000_004

const SECOND_AXES =
  axisXml({ name: 'valAx', id: SECOND_VALUE_AXIS, crossing: SECOND_CATEGORY_AXIS, side: 'r', crosses: 'max' }) +
  axisXml({ name: 'catAx', id: SECOND_CATEGORY_AXIS, crossing: SECOND_VALUE_AXIS, side: 'b', isHidden: true })

/** For series and slices without a colour of their own. */
const PALETTE = ['#4472C4', '#ED7D31', '#A5A5A5', '#FFC000', '#5B9BD5', '#70AD47', '#264478', '#9E480E', '#636363', '#997300']

/** Of a combined chart the last series is a line with axes of its own, all others are columns. */
export function buildChartXml(chart: NewChart): string {
  const { title, series } = chart
  const isCombined = chart.chartType === 'combo'
  const type = chart.chartType === 'combo' ? 'column' : chart.chartType
  const line = isCombined && series.length > 1 ? series.at(-1) : undefined
  const plots = plotXml({ ...chart, ...(isCombined && { grouping: undefined }) }, type, line ? series.slice(0, -1) : series)
  const axes = isRound(type) ? '' : axesXml(chart)
  const area = line ? `${plots}${linePlotXml(line, series.length - 1)}${axes}${SECOND_AXES}` : plots + axes
  const legend = chart.legend ?? (series.length > 1 || isRound(type) ? 'bottom' : 'none')
  return (
    `${XML_DECLARATION}\n<c:chartSpace ${CHART_NAMESPACES}><c:chart>${chartTitleXml(title)}${chartSettings({ autoTitleDeleted: 0 })}` +
    `<c:plotArea><c:layout/>${area}</c:plotArea>${legendXml(legend)}${chartSettings({ plotVisOnly: chart.showsHidden ? 0 : 1 })}</c:chart></c:chartSpace>`
  )
}

function plotXml(chart: NewChart, type: PlainChartType, series: readonly NewSeries[]): string {
  const { grouping, dataLabels, dataLabelPosition: position, dataLabelFormat: format, holeSizePct = 50 } = chart
  const plot = PLOT_OF[type]
  const hasLabels = dataLabels !== undefined || position !== undefined || format !== undefined
  const labels = hasLabels ? labelsXml(plot, grouping, dataLabels ?? 'value', { format, position }) : ''
  const bars = { gapWidth: chart.gapWidthPct, overlap: isStacked(grouping) ? 100 : undefined }
  const end = plot === 'c:barChart' ? bars : type === 'doughnut' ? { holeSize: holeSizePct } : {}
  const axes = isRound(type) ? '' : axisIdsXml(CATEGORY_AXIS, VALUE_AXIS)
  const all = series.map((one, index) => seriesXml(one, index, type)).join('')
  return `<${plot}>${plotStartXml(type, grouping)}${all}${labels}${chartSettings(end)}${axes}</${plot}>`
}

function linePlotXml(series: NewSeries, index: number): string {
  const axes = axisIdsXml(SECOND_CATEGORY_AXIS, SECOND_VALUE_AXIS)
  return `<c:lineChart>${plotStartXml('line')}${seriesXml(series, index, 'line')}${chartSettings({ marker: 1 })}${axes}</c:lineChart>`
}

/** A scatter chart has two axes of values. */
function axesXml({ chartType, axisTitles = {}, gridlines, valueAxis }: NewChart): string {
  const [category, value] = [axisTitles.category, axisTitles.value].map(title => (title === undefined ? '' : chartTitleXml(title)))
  const name = chartType === 'scatter' ? 'valAx' : 'catAx'
  return (
    axisXml({ name, id: CATEGORY_AXIS, crossing: VALUE_AXIS, side: 'b', look: category }) +
    axisXml({
      ...valueAxis,
      name: 'valAx',
      id: VALUE_AXIS,
      crossing: CATEGORY_AXIS,
      side: 'l',
      look: `${gridlines ? '<c:majorGridlines/>' : ''}${value}`,
    })
  )
}

function seriesXml(series: NewSeries, index: number, type: PlainChartType): string {
  const { name, color, explosionPct, pointColors, pointExplosions } = series
  const plot = PLOT_OF[type]
  const isSliced = isRound(type)
  const look = isSliced && !color ? '' : seriesColorXml(color ?? paletteColor(index), plot)
  const explosion = isSliced ? chartSettings({ explosion: explosionPct }) : ''
  const marker = type === 'line' ? 'none' : type === 'radar' ? 'circle' : undefined
  const markers = marker ? `<c:marker>${chartSettings({ symbol: marker })}</c:marker>` : ''
  const points = pointsXml(new Map(isSliced ? sliceColors(series) : byPosition(pointColors)), new Map(byPosition(pointExplosions)))
  return `<c:ser>${seriesStartXml(index, name)}${look}${explosion}${markers}${points}${seriesDataXml(series, plot)}</c:ser>`
}

function sliceColors({ values, pointColors }: NewSeries): [number, string][] {
  const own = new Map(byPosition(pointColors))
  return values.map((_, index) => [index, own.get(index) ?? paletteColor(index)])
}

function pointsXml(colors: ReadonlyMap<number, string>, explosions: ReadonlyMap<number, number>): string {
  const indexes = [...new Set([...colors.keys(), ...explosions.keys()])].toSorted((a, b) => a - b)
  return indexes.map(index => pointXml(index, colors.get(index), explosions.get(index))).join('')
}

function paletteColor(index: number): string {
  return PALETTE[index % PALETTE.length]!
}
