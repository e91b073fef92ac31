// The series of a chart's plots, and the labels that they share.

import type { PositionRoom } from '../parts'
import { EMU_PER_PT } from '../../office-graphics/geometry'
import { present } from '../../../common'
import {
  at,
  attr,
  childrenOf,
  findChild,
  findChildren,
  has,
  intAttr,
  isSet,
  nameOf,
  stated,
  textOf,
  valOf,
  type XNode,
} from '../../office-graphics/xml'
import type { ChartSeriesModel, ChartModel, MarkerShape } from '../model'
import { readFill, type Fill } from '../../office-graphics/paints'
import { readErrorBars, readTrendLines } from './added-lines'
import { CLEAR, borderIn, fillColorIn, type ChartTheme } from './colors'
import { above, type Plot } from './axes'
import { formatOf, placed, readCategoryGroups, readNumPoints, readPoints, readStrPoints } from './points'
import { collectAT } from './texts'

export interface SeriesReading {
  theme: ChartTheme | undefined
  room: PositionRoom
  /** By its id, where the chart has several plots. */
  secondaryAxisId: string | undefined
  hasSeveralPlots: boolean
  withCells: boolean
  /** All series, in the order of the part. */
  inPart: readonly XNode[]
}

/** Of a plot. Other programs let a whole chart have no more. */
const MOST_SERIES = 255
const MARKERS: readonly MarkerShape[] = ['circle', 'dash', 'diamond', 'dot', 'plus', 'square', 'star', 'triangle', 'x']
const SHOWN = ['c:showVal', 'c:showPercent', 'c:showSerName', 'c:showCatName']

/** The first series that names its categories names them for all. */
export function readSeries(plots: readonly Plot[], reading: SeriesReading): Pick<ChartModel, 'series' | 'categories' | 'categoryGroups'> {
  const series: ChartSeriesModel[] = []
  let categories: string[] = []
  let categoryGroups: ChartModel['categoryGroups']
  for (const plot of plots) {
    for (const node of findChildren(plot.node, 'c:ser').slice(0, MOST_SERIES)) {
      const read = readOneSeries(node, plot, reading)
      if (!read) continue
      const partIndex = reading.inPart.indexOf(node)
      series.push(partIndex === series.length ? read : { ...read, partIndex })
      const labels = at(node, 'c:cat')
      if (categories.length === 0) categories = readStrPoints(labels, reading.room)
      const groups = categoryGroups ? [] : readCategoryGroups(labels)
      if (groups.length > 0) categoryGroups = groups
    }
  }
  // Values without a name are shown, too.
  const longest = series.reduce((count, { values }) => Math.max(count, values.length), 0)
  if (categories.length < longest) categories = [...categories, ...Array<string>(longest - categories.length).fill('')]
  return { series, categories, ...(categoryGroups && { categoryGroups }) }
}

function readOneSeries(
  node: XNode,
  plot: Plot,
  { theme, room, secondaryAxisId, hasSeveralPlots, withCells }: SeriesReading,
): ChartSeriesModel | undefined {
  const { kind } = plot
  const source = at(node, kind === 'scatter' ? 'c:yVal' : 'c:val')
  const values = readNumPoints(source, room)
  if (values.length === 0 && !withCells) return undefined
  const numbers = (name: string): (number | null)[] | undefined => {
    const read = kind === 'scatter' ? readNumPoints(at(node, name), room) : []
    return read.length > 0 ? read : undefined
  }
  const bubbleSizes = numbers('c:bubbleSize')
  const isLine = !bubbleSizes && ['line', 'scatter', 'radar'].includes(kind)
  const symbol = valOf(at(node, 'c:marker'), 'c:symbol')
  const line = at(node, 'c:spPr', 'a:ln')
  const dash = valOf(line, 'a:prstDash')
  const width = above(0, intAttr(line, 'w'))
  const isOnSecondary = findChildren(plot.node, 'c:axId').some(
    axis => secondaryAxisId !== undefined && attr(axis, 'val') === secondaryAxisId,
  )
  return present<ChartSeriesModel>({
    values,
    plotKind: hasSeveralPlots ? kind : undefined,
    ...(withCells && {
      nameRef: referenceIn(at(node, 'c:tx')),
      valuesRef: referenceIn(source),
      categoriesRef: referenceIn(at(node, kind === 'scatter' ? 'c:xVal' : 'c:cat')),
      valuesFormat: formatOf(source),
    }),
    paletteIdx: intAttr(at(node, 'c:idx'), 'val'),
    secondaryAxis: isOnSecondary || undefined,
    fromStock: plot.isStock || undefined,
    xValues: numbers('c:xVal'),
    bubbleSizes,
    name: readStrPoints(at(node, 'c:tx'), room)[0] ?? (has(at(node, 'c:tx'), 'c:v') ? textOf(at(node, 'c:tx', 'c:v')) : undefined),
    color: serColor(node, theme, isLine),
    fill: kind === 'bar' ? variedFill(at(node, 'c:spPr'), theme) : undefined,
    border: isLine ? undefined : borderIn(at(node, 'c:spPr'), theme),
    markerShape: MARKERS.find(shape => shape === symbol),
    markerSizePt: above(0, intAttr(at(node, 'c:marker', 'c:size'), 'val')),
    trendLines: readTrendLines(node, theme),
    errorBars: readErrorBars(node, values, theme, room),
    markerColor: fillColorIn(at(node, 'c:marker', 'c:spPr'), theme),
    smooth: isSet(node, 'c:smooth') || undefined,
    pointLabels: cellLabels(node, room) ?? typedLabels(node, room),
    dash: dash === 'solid' ? undefined : dash,
    lineWidthPt: width && width / EMU_PER_PT,
    lineHidden: has(line, 'a:noFill') || undefined,
    dataLabels: showsLabels(stated(node, 'c:dLbls') ?? at(plot.node, 'c:dLbls')),
    marker: hasMarker(node, plot),
    explosionPct: above(0, intAttr(at(node, 'c:explosion'), 'val')),
    ...pointLooks(node, theme, room),
  })
}

function referenceIn(source: XNode): string | undefined {
  const reference = childrenOf(source).find(child => nameOf(child)?.endsWith('Ref'))
  return (reference && textOf(at(reference, 'c:f'))) || undefined
}

/** Of line and fill the preferred one, else the other. */
function serColor(node: XNode, theme: ChartTheme | undefined, preferLine: boolean): string | undefined {
  const spPr = at(node, 'c:spPr')
  const line = fillColorIn(at(spPr, 'a:ln'), theme)
  return preferLine ? (line ?? fillColorIn(spPr, theme)) : areaColor(spPr, theme)
}

/** What has no fill is there, but not seen. */
function areaColor(spPr: XNode, theme: ChartTheme | undefined): string | undefined {
  return fillColorIn(spPr, theme) ?? (has(spPr, 'a:noFill') ? CLEAR : undefined)
}

function variedFill(spPr: XNode, theme: ChartTheme | undefined): Fill | undefined {
  const fill = readFill(spPr, { theme: theme?.colors, colorMap: theme?.clrMap })
  return fill?.type === 'gradient' || fill?.type === 'pattern' ? fill : undefined
}

/** Labels that were taken from cells of the workbook lie in an extension of the series. */
function cellLabels(node: XNode, room: PositionRoom): string[] | undefined {
  const extensions = (holder: XNode): XNode[] => findChildren(at(holder, 'c:extLst'), 'c:ext')
  const cache = extensions(node)
    .map(extension => findChild(at(extension, 'c15:datalabelsRange'), 'c15:dlblRangeCache'))
    .find(found => found)
  const areShown = extensions(at(node, 'c:dLbls')).some(extension => isSet(extension, 'c15:showDataLabelsRange'))
  const labels = cache && areShown ? readPoints(cache, room).map(text => text ?? '') : []
  return labels.some(label => label !== '') ? labels : undefined
}

/** Of single points, where somebody has written something else than the value. */
function typedLabels(node: XNode, room: PositionRoom): string[] | undefined {
  const typed = findChildren(at(node, 'c:dLbls'), 'c:dLbl').flatMap(label => {
    const index = intAttr(at(label, 'c:idx'), 'val')
    const text = isSet(label, 'c:delete') ? '' : collectAT(at(label, 'c:tx', 'c:rich'))
    return index === undefined || text.trim() === '' ? [] : [[index, text] as const]
  })
  return typed.length > 0 ? placed(typed, room).map(text => text ?? '') : undefined
}

function showsLabels(labels: XNode): boolean {
  return !isSet(labels, 'c:delete') && SHOWN.some(name => isSet(labels, name))
}

/** Points of a stock chart are marked unless it says otherwise, those of lines where the series or else their plot says so. */
function hasMarker(node: XNode, { kind, isStock, node: plot }: Plot): boolean | undefined {
  const symbol = valOf(at(node, 'c:marker'), 'c:symbol')
  if (isStock) return symbol !== 'none'
  if (kind === 'line') return symbol === undefined ? isSet(plot, 'c:marker') : symbol !== 'none'
  return (kind === 'scatter' || kind === 'radar') && symbol !== undefined ? symbol !== 'none' : undefined
}

function pointLooks(
  node: XNode,
  theme: ChartTheme | undefined,
  room: PositionRoom,
): Pick<ChartSeriesModel, 'pointBorders' | 'pointColors' | 'pointExplosionPct'> {
  const points = findChildren(node, 'c:dPt').flatMap(point => {
    const index = intAttr(at(point, 'c:idx'), 'val')
    return index === undefined ? [] : [{ index, point }]
  })
  const listOf = <T>(valueOf: (point: XNode) => T | undefined): (T | null)[] | undefined => {
    const found = points.flatMap(({ index, point }) => {
      const value = valueOf(point)
      return value === undefined ? [] : [[index, value] as const]
    })
    const list = placed(found, room)
    return list.length > 0 ? list : undefined
  }
  return {
    pointBorders: listOf(point => borderIn(at(point, 'c:spPr'), theme)),
    pointColors: listOf(point => areaColor(at(point, 'c:spPr'), theme)),
    pointExplosionPct: listOf(point => intAttr(at(point, 'c:explosion'), 'val')),
  }
}
