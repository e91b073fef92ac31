// The part of a chart that is not there yet.

import { element } from '../../office-graphics/markup'
import { XML_DECLARATION } from '../../office-graphics/package'
import { withAxisFormats } from '../edit'
import { CHARTS, isRound, type ChartGrouping, type ChartType } from '../kinds'
import {
  CHART_NAMESPACES,
  SECOND_AXES,
  axisIdsXml,
  axisXml,
  byPosition,
  chartSettings,
  chartTitleXml,
  labelsXml,
  legendXml,
  plotXml,
  pointXml,
  secondLineXml,
  seriesColorXml,
  seriesDataXml,
  seriesStartXml,
  type LabelMode,
  type LabelPosition,
  type LegendPlace,
  type SeriesData,
} from '../parts'

/** Colours are "#" and six digits; series and points are named by their positions. */
export interface NewChart {
  chartType: ChartType
  /** Columns, bars and pies may have depth. */
  isSolid?: boolean
  /**
   * An empty title counts as none: no title element is written and `autoTitleDeleted` becomes 1.
   */
  title?: string
  /** The cell that holds the title. */
  titleRef?: string
  /**
   * Order matters: the last series becomes the line in types that have one, and positions choose
   * the palette colours.
   */
  series: readonly NewSeries[]
  /**
   * Left out, it stands at the bottom for round charts and for more than one series; a single
   * series elsewhere gets none.
   */
  legend?: LegendPlace
  /**
   * Left out while a position or a format is given, labels show the value.
   */
  dataLabels?: LabelMode
  dataLabelPosition?: LabelPosition
  dataLabelFormat?: string
  axisTitles?: { category?: string; value?: string }
  /**
   * Dropped by `firstPlotXml` for types with a line.
   */
  grouping?: ChartGrouping
  gridlines?: boolean
  showsHidden?: boolean
  valueAxis?: { min?: number; max?: number }
  gapWidthPct?: number
  holeSizePct?: number
  /** How texts look that say nothing of themselves: a `c:txPr`. */
  textXml?: string
  /** The relationship to the workbook of the chart. Those on sheets show the cells around them. */
  workbookId?: string
}

export interface NewSeries extends SeriesData {
  name: string
  nameRef?: string
  /** Null leaves it, and that of slices, to the theme. */
  color?: string | null
  /**
   * In round charts, slices that are missing here take a palette colour, unless `color` is null.
   */
  pointColors?: Readonly<Record<string, string>>
  explosionPct?: number
  pointExplosions?: Readonly<Record<string, number>>
}

/**
 * The plot lists these ids and each axis names the one it crosses, so both have to use the same
 * constants.
 */
const CATEGORY_AXIS = 100_000_001
const VALUE_AXIS = 100_000_002
const DEPTH_AXIS = 100_000_005

const VIEW_OF_BARS = { rotX: 15, rotY: 20, rAngAx: 1, perspective: 30 }
const VIEW_OF_PIE = { rotX: 30, rotY: 0, rAngAx: 0, perspective: 30 }
/** Left to themselves, programs make titles of very different sizes. */
const TEXT_PT = 10

/** For series and slices without a colour of their own. */
const PALETTE = ['#4472C4', '#ED7D31', '#A5A5A5', '#FFC000', '#5B9BD5', '#70AD47', '#264478', '#9E480E', '#636363', '#997300']

/** The size of all texts that say nothing of themselves. A title is a fifth larger. */
export function textOfSize(pt: number): string {
  // `sz` counts hundredths of a point: 10 pt is written as 1000.
  const text = `<a:p><a:pPr><a:defRPr sz="${100 * pt}"/></a:pPr><a:endParaRPr lang="en-US"/></a:p>`
  return `<c:txPr><a:bodyPr/><a:lstStyle/>${text}</c:txPr>`
}

export function buildChartXml(chart: NewChart): string {
  const { chartType: type, title, titleRef, series, isSolid = false, textXml = textOfSize(TEXT_PT), workbookId } = chart
  // The last of several series is drawn as a line over the others. Of three series, 0 and 1 go to
  // the first plot and 2 to the line. A single series stays in the first plot, which would
  // otherwise be empty.
  const line = CHARTS[type].hasLine && series.length > 1 ? series.at(-1) : undefined
  // The line keeps its position in the whole list, so that its index and its palette colour do not
  // repeat those of the first plot.
  const plots =
    firstPlotXml(chart, line ? series.slice(0, -1) : series) + (line ? secondLineXml(seriesXml(line, series.length - 1, 'line')) : '')
  const axes = isRound(type) ? '' : axesXml(chart) + (line ? SECOND_AXES : '')
  // The schema of `c:chart` is a sequence, so these pieces have to stay in this order. The same
  // holds for the text properties and the external data after `c:chart`.
  const content = [
    title ? chartTitleXml(title, { reference: titleRef }) : '',
    chartSettings({ autoTitleDeleted: title ? 0 : 1 }),
    isSolid ? element('c:view3D', {}, chartSettings(isRound(type) ? VIEW_OF_PIE : VIEW_OF_BARS)) : '',
    element('c:plotArea', {}, `<c:layout/>${plots}${axes}`),
    legendXml(chart.legend ?? (series.length > 1 || isRound(type) ? 'bottom' : 'none')),
    chartSettings({ plotVisOnly: chart.showsHidden ? 0 : 1, dispBlanksAs: 'gap' }),
  ]
  const data = workbookId === undefined ? '' : element('c:externalData', { 'r:id': workbookId }, chartSettings({ autoUpdate: 0 }))
  const chartXml = `<c:chartSpace ${CHART_NAMESPACES}><c:chart>${content.join('')}</c:chart>${textXml}${data}</c:chartSpace>`
  // The axis formats are worked out on the finished chart, since they need its series and axes
  // together; the declaration is put before it afterwards.
  return `${XML_DECLARATION}\n${withAxisFormats(chartXml)}`
}

function firstPlotXml(chart: NewChart, series: readonly NewSeries[]): string {
  const { chartType: type, dataLabels, dataLabelPosition: position, dataLabelFormat: format, isSolid = false } = chart
  const { gapWidthPct, holeSizePct } = chart
  const grouping = CHARTS[type].hasLine ? undefined : chart.grouping
  // Solid plots place their labels themselves.
  const plot = isSolid ? '' : CHARTS[type].plots[0]
  // Any one of the three settings asks for labels. Without them no label element is written at
  // all.
  const hasLabels = dataLabels !== undefined || position !== undefined || format !== undefined
  const labels = hasLabels ? labelsXml(plot, grouping, dataLabels ?? 'value', { format, position }) : ''
  return plotXml({
    type,
    isSolid,
    grouping,
    gapWidthPct,
    holeSizePct,
    series: series.map((one, index) => seriesXml(one, index, type)).join('') + labels,
    axes: isRound(type) ? '' : axisIdsXml(CATEGORY_AXIS, VALUE_AXIS, ...(isSolid ? [DEPTH_AXIS] : [])),
  })
}

/**
 * The horizontal axis of a 'bar' chart is its value axis: both axes change sides there, and the
 * title that runs upwards is then that of the categories.
 */
function axesXml({ chartType, isSolid, axisTitles = {}, gridlines, valueAxis }: NewChart): string {
  const { standsOn, reachesEdges } = CHARTS[chartType]
  const isSideways = chartType === 'bar'
  const titleOf = (title: string | undefined, isUpright: boolean): string => (title ? chartTitleXml(title, { runsUpwards: isUpright }) : '')
  return (
    axisXml({
      name: standsOn === 'numbers' ? 'valAx' : 'catAx',
      id: CATEGORY_AXIS,
      crossing: VALUE_AXIS,
      side: isSideways ? 'l' : 'b',
      look: titleOf(axisTitles.category, isSideways),
    }) +
    axisXml({
      ...valueAxis,
      name: 'valAx',
      id: VALUE_AXIS,
      crossing: CATEGORY_AXIS,
      side: isSideways ? 'b' : 'l',
      look: (gridlines ? '<c:majorGridlines/>' : '') + titleOf(axisTitles.value, !isSideways),
      crossBetween: reachesEdges ? 'midCat' : 'between',
    }) +
    (isSolid ? axisXml({ name: 'serAx', id: DEPTH_AXIS, crossing: VALUE_AXIS, side: 'b' }) : '')
  )
}

function seriesXml(series: NewSeries, index: number, type: ChartType): string {
  const { name, nameRef, explosionPct, pointColors, pointExplosions } = series
  const { plots, series: own } = CHARTS[type]
  const isSliced = isRound(type)
  // Undefined and null differ: undefined takes the palette colour of the position, null writes no
  // colour. Round charts have no colour for the series as a whole unless one is given, because
  // their slices are coloured one by one.
  const color = series.color === undefined && !isSliced ? paletteColor(index) : series.color
  const look = color ? seriesColorXml(color, plots[0]) : ''
  const explosion = isSliced ? chartSettings({ explosion: explosionPct }) : ''
  const markers = own.marker ? `<c:marker>${chartSettings({ symbol: own.marker })}</c:marker>` : ''
  const colors = isSliced && series.color !== null ? sliceColors(series) : byPosition(pointColors)
  const points = pointsXml(new Map(colors), new Map(byPosition(pointExplosions)))
  return `<c:ser>${seriesStartXml(index, name, nameRef)}${look}${explosion}${markers}${points}${seriesDataXml(series, plots[0])}</c:ser>`
}

/**
 * Gives an entry for each value, null ones included, so that slices keep their colours whichever
 * values are missing.
 */
function sliceColors({ values, pointColors }: NewSeries): [number, string][] {
  const own = new Map(byPosition(pointColors))
  return values.map((_, index) => [index, own.get(index) ?? paletteColor(index)])
}

function pointsXml(colors: ReadonlyMap<number, string>, explosions: ReadonlyMap<number, number>): string {
  // A point may have a colour, an explosion or both, but gets one element. Colours at 0 and 2 with
  // explosions at 2 and 1 give points 0, 1 and 2, in rising order.
  const indexes = [...new Set([...colors.keys(), ...explosions.keys()])].toSorted((a, b) => a - b)
  return indexes.map(index => pointXml(index, colors.get(index), explosions.get(index))).join('')
}

function paletteColor(index: number): string {
  // Starts again after the tenth colour: index 10 has the colour of index 0.
  return PALETTE[index % PALETTE.length]!
}
