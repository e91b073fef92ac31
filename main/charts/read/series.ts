// The series of a chart's plots, and the labels that they share.

import { isDateFormat, isShareFormat, type PositionRoom } from '../parts'
import { EMU_PER_PT } from '../../office-graphics/geometry'
import { present } from '../../../common'
import {
  at,
  attr,
  childrenOf,
  findChild,
  findChildren,
  flagAttr,
  has,
  intAttr,
  isSet,
  nameOf,
  textOf,
  valOf,
  type XNode,
} from '../../office-graphics/xml'
import type { ChartLabels, ChartSeriesModel, ChartModel, LabelField, MarkerShape, PointLabel } from '../model'
import { readDash, readFill, type Fill } from '../../office-graphics/paints'
import { readErrorBars, readTrendLines } from './added-lines'
import { CLEAR, borderIn, fillColorIn, type ChartTheme } from './colors'
import { above, type Plot } from './axes'
import { ownLabel, ownLabels, saysWhatItShows, seenLabels, showsLabels } from './labels'
import { formatOf, placed, readCategoryGroups, readNumPoints, readPoints, readStrPoints } from './points'

/**
 * What holds for all series of a chart; readSeries hands it on unchanged to each of them.
 */
export interface SeriesReading {
  theme: ChartTheme | undefined
  /** Those of the chart. */
  dataLabels: ChartLabels
  room: PositionRoom
  /** By its id, where the chart has several plots. */
  secondaryAxisId: string | undefined
  /**
   * Only then does a series note the kind of its plot.
   */
  hasSeveralPlots: boolean
  /**
   * Adds the references to the workbook's cells and keeps series without values, which are dropped
   * otherwise.
   */
  withCells: boolean
  /** Those of a line chart that say nothing of it. */
  areLinesCurved: boolean
  /** All series, in the order of the part. */
  inPart: readonly XNode[]
}

/** Series of a plot. Other programs let a whole chart have no more. */
const MOST_SERIES = 255
/**
 * Any other symbol leaves the shape open; 'none' is dealt with in hasMarker.
 */
const MARKERS: readonly MarkerShape[] = ['circle', 'dash', 'diamond', 'dot', 'plus', 'square', 'star', 'triangle', 'x']
/** What a label may be asked to fill in; other programs show it in their language while it is edited. */
const FIELDS = new Map<string, LabelField>([
  ['VALUE', 'value'],
  ['YVALUE', 'value'],
  ['XVALUE', 'place'],
  ['BUBBLESIZE', 'size'],
  ['CATEGORYNAME', 'category'],
  ['SERIESNAME', 'series'],
  ['PERCENTAGE', 'share'],
])

/** The first series that names its categories names them for all. */
export function readSeries(plots: readonly Plot[], reading: SeriesReading): Pick<ChartModel, 'series' | 'categories' | 'categoryGroups'> {
  const series: ChartSeriesModel[] = []
  let categories: string[] = []
  let categoryGroups: ChartModel['categoryGroups']
  for (const plot of plots) {
    for (const node of findChildren(plot.node, 'c:ser').slice(0, MOST_SERIES)) {
      const read = readOneSeries(node, plot, reading)
      if (!read) continue
      // Nodes are found by identity, so inPart must hold the very nodes that the plots hold;
      // copies would give -1.
      const partIndex = reading.inPart.indexOf(node)
      // Written only where the position in the list is not that in the part. If the first series
      // is dropped for want of values, the second lands at 0 and keeps a partIndex of 1.
      series.push(partIndex === series.length ? read : { ...read, partIndex })
      const labels = labelsOf(node)
      if (categories.length === 0) categories = readStrPoints(labels, reading.room)
      // The search goes on until a series has outer levels, so the groups may come from another
      // series than the categories.
      const groups = categoryGroups ? [] : readCategoryGroups(labels)
      if (groups.length > 0) categoryGroups = groups
    }
  }
  // Values without a name are shown, too.
  const longest = series.reduce((count, { values }) => Math.max(count, values.length), 0)
  // With five values and three names, two blank names are added. Surplus names stay.
  if (categories.length < longest) categories = [...categories, ...Array<string>(longest - categories.length).fill('')]
  return { series, categories, ...(categoryGroups && { categoryGroups }) }
}

/** Points that stand one after the other may have words in place of numbers. */
function labelsOf(series: XNode): XNode {
  const places = at(series, 'c:xVal')
  // Places made of numbers are not names: they go into xValues of a scatter plot, and the names
  // are then sought in c:cat.
  return has(places, 'c:strRef') || has(places, 'c:strLit') ? places : at(series, 'c:cat')
}

function readOneSeries(
  node: XNode,
  plot: Plot,
  { theme, dataLabels, room, secondaryAxisId, hasSeveralPlots, withCells, areLinesCurved }: SeriesReading,
): ChartSeriesModel | undefined {
  const { kind } = plot
  const source = at(node, kind === 'scatter' ? 'c:yVal' : 'c:val')
  const values = readNumPoints(source, room)
  if (values.length === 0 && !withCells) return undefined
  // Only scatter plots have these lists. An empty one becomes undefined, which the test for
  // bubbles below relies on.
  const numbers = (name: string): (number | null)[] | undefined => {
    const read = kind === 'scatter' ? readNumPoints(at(node, name), room) : []
    return read.length > 0 ? read : undefined
  }
  const placesFormat = formatOf(at(node, 'c:xVal'))
  const bubbleSizes = numbers('c:bubbleSize')
  // Bubbles are read as scatter plots but drawn as areas: they take their colour from the fill and
  // may have a border, which lines do not get.
  const isLine = !bubbleSizes && ['line', 'scatter', 'radar'].includes(kind)
  const symbol = valOf(at(node, 'c:marker'), 'c:symbol')
  const line = at(node, 'c:spPr', 'a:ln')
  const dash = readDash(line)
  const width = above(0, intAttr(line, 'w'))
  // Without the check for undefined, an axis that lacks its id would match a chart that has no
  // secondary one.
  const isOnSecondary = findChildren(plot.node, 'c:axId').some(
    axis => secondaryAxisId !== undefined && attr(axis, 'val') === secondaryAxisId,
  )
  // Labels of the series replace those of the plot as a whole; the two are not mixed.
  const labels = seenLabels(node) ?? at(plot.node, 'c:dLbls')
  const areLabelled = showsLabels(labels)
  // Read ahead of the result because labelFormat depends on it: single points may show labels
  // where the series shows none. Points whose label is deleted hold false and do not count.
  const points = pointLabels(node, room)
  // A c:smooth of the series decides on its own, and areLinesCurved steps in only for line plots
  // without it. An empty labelFormat means that labels are shown but neither they nor the cells
  // name a format. Line widths turn from EMU into points: 19050 becomes 1.5.
  return present<ChartSeriesModel>({
    values,
    plotKind: hasSeveralPlots ? kind : undefined,
    ...(withCells && {
      nameRef: referenceIn(at(node, 'c:tx')),
      valuesRef: referenceIn(source),
      categoriesRef: referenceIn(at(node, kind === 'scatter' ? 'c:xVal' : 'c:cat')),
      valuesFormat: formatOf(source),
    }),
    areShares: isShareFormat(formatOf(source)) || undefined,
    paletteIdx: intAttr(at(node, 'c:idx'), 'val'),
    secondaryAxis: isOnSecondary || undefined,
    fromStock: plot.isStock || undefined,
    xValues: numbers('c:xVal'),
    xDateFormat: isDateFormat(placesFormat) ? placesFormat : undefined,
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
    smooth: (has(node, 'c:smooth') ? isSet(node, 'c:smooth') : areLinesCurved && kind === 'line') || undefined,
    pointLabels: points,
    ownLabels: areLabelled ? ownLabels(labels, dataLabels, theme) : undefined,
    pointLabelLooks: pointLabelLooks(node, labels, theme, room),
    labelFormat: areLabelled || points?.some(Boolean) ? (labelFormat(labels) ?? formatOf(source) ?? '') : undefined,
    dash: dash === 'solid' ? undefined : dash,
    lineWidthPt: width && width / EMU_PER_PT,
    lineHidden: has(line, 'a:noFill') || undefined,
    dataLabels: areLabelled,
    marker: hasMarker(node, plot),
    explosionPct: above(0, intAttr(at(node, 'c:explosion'), 'val')),
    ...pointLooks(node, theme, room),
  })
}

/** The cells that hold what the part remembers. */
export function referenceIn(source: XNode): string | undefined {
  // Catches c:numRef, c:strRef and c:multiLvlStrRef alike. Values written into the part itself
  // have no such child and give undefined.
  const reference = childrenOf(source).find(child => nameOf(child)?.endsWith('Ref'))
  return (reference && textOf(at(reference, 'c:f'))) || undefined
}

/** The preferred colour of line and fill, else the other. */
function serColor(node: XNode, theme: ChartTheme | undefined, preferLine: boolean): string | undefined {
  const spPr = at(node, 'c:spPr')
  const line = fillColorIn(at(spPr, 'a:ln'), theme)
  // A line without a colour borrows that of the fill. An area never borrows from its line: without
  // a fill colour it is CLEAR if it says a:noFill, and otherwise left open.
  return preferLine ? (line ?? fillColorIn(spPr, theme)) : areaColor(spPr, theme)
}

/** What has no fill is there, but not seen. */
function areaColor(spPr: XNode, theme: ChartTheme | undefined): string | undefined {
  return fillColorIn(spPr, theme) ?? (has(spPr, 'a:noFill') ? CLEAR : undefined)
}

function variedFill(spPr: XNode, theme: ChartTheme | undefined): Fill | undefined {
  const fill = readFill(spPr, { theme: theme?.colors, colorMap: theme?.clrMap })
  // A solid fill is already told by the colour of the series, so only fills that one colour cannot
  // express are passed on.
  return fill?.type === 'gradient' || fill?.type === 'pattern' ? fill : undefined
}

/** The labels of single points, where they have others than their series: with words of their own, those of cells, or none at all. */
function pointLabels(node: XNode, room: PositionRoom): (PointLabel | null)[] | undefined {
  const labels = at(node, 'c:dLbls')
  const cells = cellTexts(node, room)
  // What the series does anyway. A point whose label merely says the same, shown or not, needs no
  // entry.
  const areUsual = showsLabels(seenLabels(node) ?? {})
  const own = findChildren(labels, 'c:dLbl').flatMap(label => {
    const index = intAttr(at(label, 'c:idx'), 'val')
    const read = index === undefined ? null : pointLabel(label, cells[index])
    // If the series shows labels, a point that reads as true is left out, while a deleted one
    // reads as false and stays. Lists of words stay in either case, since they never equal a
    // boolean.
    return index === undefined || read === null || read === areUsual ? [] : [[index, read] as const]
  })
  // These points keep their own words, or their deletion, against the texts from cells. A label
  // left out above as usual is not among them, so the text of its cell takes over.
  const known = new Set(own.map(([index]) => index))
  // The switch lies in an extension of the labels, the texts themselves in one of the series.
  // Without the switch, the texts are used only by labels that ask for them through a field.
  const areShown = extensionsOf(labels).some(extension => isSet(extension, 'c15:showDataLabelsRange'))
  const fromCells = (areShown ? cells : []).flatMap((text, index) => (text === '' || known.has(index) ? [] : [[index, [text]] as const]))
  // The list ends at the last point with an entry; null before it means that the point follows its
  // series.
  const all = placed<PointLabel>([...own, ...fromCells], room)
  return all.length > 0 ? all : undefined
}

function pointLabelLooks(node: XNode, usual: XNode, theme: ChartTheme | undefined, room: PositionRoom): (ChartLabels | null)[] | undefined {
  const own = findChildren(at(node, 'c:dLbls'), 'c:dLbl').flatMap(label => {
    const index = intAttr(at(label, 'c:idx'), 'val')
    // A deleted label has no look, and one that agrees with its series gives undefined. Both are
    // skipped.
    const look = index === undefined || isSet(label, 'c:delete') ? undefined : ownLabel(label, usual, theme)
    // There is a look only where there was an index, which is why the index can be asserted here.
    return look ? [[index!, look] as const] : []
  })
  return own.length > 0 ? placed<ChartLabels>(own, room) : undefined
}

/** Nothing for a label that only stands elsewhere. */
function pointLabel(label: XNode, cell = ''): PointLabel | null {
  // False hides the label, true shows what its flags ask for, a list holds its words and fields,
  // and null says nothing of its own.
  if (isSet(label, 'c:delete')) return false
  const paragraphs = findChildren(at(label, 'c:tx', 'c:rich'), 'a:p').map(paragraph =>
    childrenOf(paragraph).flatMap((part): Exclude<PointLabel, boolean>[number] | [] => {
      const field = 'a:fld' in part ? attr(part, 'type') : undefined
      // The text of the point's cell is put in at once, not kept as a field. It may be empty,
      // which the test for white space below takes care of.
      if (field === 'CELLRANGE') return cell
      // A field of another type falls through to the text that the part stores for it.
      const known = FIELDS.get(field ?? '')
      if (known) return { field: known }
      const text = 'a:br' in part ? ' ' : 'a:r' in part || 'a:fld' in part ? textOf(at(part, 'a:t')) : ''
      return text === '' ? [] : text
    }),
  )
  // Empty paragraphs go first, so that exactly one space is put between those that remain: 'a',
  // nothing and 'b' give 'a', ' ' and 'b'.
  const pieces = paragraphs.filter(own => own.length > 0).flatMap((own, index) => (index === 0 ? own : [' ', ...own]))
  // A field counts as content even if it stands alone. Pieces of mere white space do not, and the
  // flags of the label decide instead.
  if (pieces.some(piece => typeof piece !== 'string' || piece.trim() !== '')) return pieces
  return saysWhatItShows(label) ? showsLabels(label) : null
}

/** Texts of the workbook's cells lie in an extension of the series. */
function cellTexts(node: XNode, room: PositionRoom): string[] {
  // A series may carry several extensions; the first one with stored texts is used.
  const cache = extensionsOf(node)
    .map(extension => findChild(at(extension, 'c15:datalabelsRange'), 'c15:dlblRangeCache'))
    .find(found => found)
  return cache ? readPoints(cache, room).map(text => text ?? '') : []
}

function extensionsOf(holder: XNode): XNode[] {
  return findChildren(at(holder, 'c:extLst'), 'c:ext')
}

/** Nothing where it is that of the cells. */
function labelFormat(labels: XNode): string | undefined {
  const format = at(labels, 'c:numFmt')
  const code = attr(format, 'formatCode')
  // A format that does not say whether it is linked counts as its own. Undefined lets
  // readOneSeries go on to the format of the cells.
  return code && code !== 'General' && flagAttr(format, 'sourceLinked') !== true ? code : undefined
}

/** Points of a stock chart are marked unless it says otherwise, those of lines where the series or else their plot says so. */
function hasMarker(node: XNode, { kind, isStock, node: plot }: Plot): boolean | undefined {
  // The symbol has three states: 'none' hides the markers, any other name shows them, and a
  // missing one is judged by the kind of plot.
  const symbol = valOf(at(node, 'c:marker'), 'c:symbol')
  if (isStock) return symbol !== 'none'
  if (kind === 'line') return symbol === undefined ? isSet(plot, 'c:marker') : symbol !== 'none'
  // Undefined leaves the matter open: for scatter and radar plots without a symbol, and for all
  // remaining kinds.
  return (kind === 'scatter' || kind === 'radar') && symbol !== undefined ? symbol !== 'none' : undefined
}

function pointLooks(
  node: XNode,
  theme: ChartTheme | undefined,
  room: PositionRoom,
): Pick<ChartSeriesModel, 'pointBorders' | 'pointColors' | 'pointExplosionPct'> {
  // Points without an index cannot be placed and are skipped.
  const points = findChildren(node, 'c:dPt').flatMap(point => {
    const index = intAttr(at(point, 'c:idx'), 'val')
    return index === undefined ? [] : [{ index, point }]
  })
  // Builds one list per property, so that each is missing altogether if no point sets it. An
  // explosion of 10 at index 3 alone gives three nulls and 10, while the other two lists stay
  // undefined.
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
