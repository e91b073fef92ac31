// A chart part to the model of what it shows. Only what the part itself keeps is read, never its workbook.

import type { ThemeColors } from '../../office-graphics/colors'
import { PositionRoom, cacheCategories, cacheNumbers, cachePoints } from '../parts'
import {
  attrsOf,
  childrenOf,
  collectNodes,
  findChild,
  findChildren,
  flagOf,
  integerOf,
  nameOf,
  textOf,
  xmlParser,
  type XNode,
} from '../../office-graphics/xml'
import { chartPalette, chartStyleVal, solidFillHex } from './chart-colors'
import type { ChartKind, ChartModel, ChartSeries } from './chart-model'
import { parseChartexPartXml } from './read-extended-chart'

/** Every other plot, such as radar or stock, is "other". */
const CHART_KINDS = new Map<string, ChartKind>([
  ['c:barChart', 'bar'],
  ['c:bar3DChart', 'bar'],
  ['c:lineChart', 'line'],
  ['c:line3DChart', 'line'],
  ['c:pieChart', 'pie'],
  ['c:pie3DChart', 'pie'],
  ['c:doughnutChart', 'pie'],
  ['c:areaChart', 'area'],
  ['c:area3DChart', 'area'],
  ['c:scatterChart', 'scatter'],
  ['c:bubbleChart', 'bubble'],
])

/** What applications show while nobody has typed a title. */
const AUTOMATIC_TITLE = 'Chart Title'

/** Nothing when the part holds no chart with values. Text that is no XML fails with the parser's error. */
export function parseChartPartXml(xml: string, partPath: string, theme?: ThemeColors): ChartModel | undefined {
  const top = xmlParser.parse(xml)
  // Extended charts are told by their text, but only after parsing, so broken XML fails in the
  // same way for both sorts.
  if (xml.includes('<cx:chartSpace')) return parseChartexPartXml(top, partPath)
  const chartSpace = top.find(node => 'c:chartSpace' in node) ?? {}
  const chart = findChild(chartSpace, 'c:chart') ?? {}
  // The first plot decides everything. In a combined chart the ones after it, such as a line over
  // columns, are not shown.
  const plot = childrenOf(findChild(chart, 'c:plotArea') ?? {}).find(child => nameOf(child)?.endsWith('Chart'))
  if (!plot) return undefined

  const kind = CHART_KINDS.get(nameOf(plot)!) ?? 'other'
  const { categories, series } = readSeries(plot, kind, theme)
  if (series.length === 0) return undefined
  const title = chartTitle(chart)
  // An automatic title takes the name of the only series. With several series, or an empty name,
  // the general wording stays.
  const onlyName = series.length === 1 ? series[0]!.name : undefined
  const palette = chartPalette(chartStyleVal(chartSpace), theme)
  return {
    partPath,
    kind,
    ...plotLook(plot, kind),
    ...(title !== undefined && { title: title === AUTOMATIC_TITLE && onlyName ? onlyName : title }),
    categories,
    series,
    ...(palette && { palette }),
  }
}

function plotLook(plot: XNode, kind: ChartKind): Pick<ChartModel, 'horizontal' | 'grouping' | 'markers'> {
  const grouping = valOf(plot, 'c:grouping')
  const isStacked = grouping === 'stacked' || grouping === 'percentStacked'
  // A scatter plot without a style counts as one with markers, while readSeries draws no lines for
  // it. A line plot needs its marker flag to be set.
  const hasMarkers =
    (kind === 'line' && flagOf(valOf(plot, 'c:marker'))) ||
    (kind === 'scatter' && /marker/i.test(valOf(plot, 'c:scatterStyle') ?? 'marker'))
  return {
    ...(kind === 'bar' && valOf(plot, 'c:barDir') === 'bar' && { horizontal: true }),
    ...((kind === 'bar' || kind === 'area') && isStacked && { grouping }),
    ...(hasMarkers && { markers: true }),
  }
}

function readSeries(plot: XNode, kind: ChartKind, theme: ThemeColors | undefined): Pick<ChartModel, 'categories' | 'series'> {
  // One room serves every list of every series, so the chart as a whole has a limit. A new one for
  // each series would let a small file with many series take any amount of memory.
  const room = new PositionRoom()
  const drawsLines = kind === 'scatter' && /line|smooth/i.test(valOf(plot, 'c:scatterStyle') ?? '')
  let categories: string[] = []
  const series: ChartSeries[] = []
  for (const node of findChildren(plot, 'c:ser')) {
    const values = cacheNumbers(findChild(node, 'c:val') ?? findChild(node, 'c:yVal'), room)
    // This comes before the labels are read, so a series without values gives no categories either
    // and takes no more room.
    if (values.length === 0) continue
    const labels = findChild(node, 'c:cat') ?? findChild(node, 'c:xVal')
    // The first labels that are not empty serve the whole chart. Scatter and bubble series have
    // theirs in "c:xVal", which is read a second time below as numbers.
    if (labels && categories.length === 0) categories = cacheCategories(labels, room)

    const name = seriesName(node, room)
    const color = solidFillHex(findChild(node, 'c:spPr'), theme)
    const pointColors = dataPointColors(node, theme, room)
    const hasOwnX = kind === 'scatter' || kind === 'bubble'
    const xValues = hasOwnX ? cacheNumbers(findChild(node, 'c:xVal'), room) : []
    const sizes = hasOwnX ? cacheNumbers(findChild(node, 'c:bubbleSize'), room) : []
    // Optional fields are left out instead of being set to undefined. X values and sizes without a
    // single number are dropped whole, but one number keeps the list with its nulls, so positions
    // still match the values.
    series.push({
      ...(name !== undefined && { name }),
      values,
      ...(color && { color }),
      ...(pointColors.length > 0 && { pointColors }),
      ...(xValues.some(value => value !== null) && { xValues }),
      ...(sizes.some(value => value !== null) && { sizes }),
      ...(drawsLines && !seriesLineHidden(node) && { line: true }),
    })
  }
  return { categories, series }
}

function seriesName(series: XNode, room: PositionRoom): string | undefined {
  const text = findChild(series, 'c:tx')
  if (!text) return undefined
  const own = findChild(text, 'c:v')
  // A name written directly wins even when it is empty. Otherwise the first cached point of the
  // referenced cell counts, and a gap there means no name.
  return own ? textOf(own) : (cachePoints(text, room)[0] ?? undefined)
}

function seriesLineHidden(series: XNode): boolean {
  const line = findChild(findChild(series, 'c:spPr') ?? {}, 'a:ln')
  // Only an explicit "a:noFill" hides the line. Without any line properties it counts as visible.
  return line !== undefined && findChild(line, 'a:noFill') !== undefined
}

function dataPointColors(series: XNode, theme: ThemeColors | undefined, room: PositionRoom): (string | null)[] {
  const points = findChildren(series, 'c:dPt').flatMap(point => {
    const index = integerOf(valOf(point, 'c:idx'))
    const color = solidFillHex(findChild(point, 'c:spPr'), theme)
    // Points without a readable position or a solid fill are skipped. A single colour at position
    // 2 gives two nulls and then the colour.
    return index !== undefined && color ? [[index, color] as const] : []
  })
  return room.place(points)
}

function chartTitle(chart: XNode): string | undefined {
  const title = findChild(chart, 'c:title')
  if (!title) return undefined
  // Typed runs come before the cached text of a cell. They are joined without a separator, as
  // "Year " and "2025" carry their own space.
  for (const name of ['a:t', 'c:v']) {
    const text = collectNodes(childrenOf(title), name).map(textOf).join('')
    if (text) return text
  }
  const deleted = findChild(chart, 'c:autoTitleDeleted')
  // The element without a value means deleted, so its presence has to be told apart from its
  // absence. valOf cannot do that, since it answers undefined for both.
  return deleted && (flagOf(attrsOf(deleted)['val']) ?? true) ? undefined : AUTOMATIC_TITLE
}

function valOf(parent: XNode, name: string): string | undefined {
  return attrsOf(findChild(parent, name) ?? {})['val']
}
