// Funnels and sunbursts, which have a kind of part of their own.

import { PositionRoom, numberOf } from '../parts'
import { present } from '../../../common'
import { at, attr, findChild, findChildren, intAttr, rootOf, textOf, valOf, type XNode } from '../../office-graphics/xml'
import type { ChartKind } from '../kinds'
import type { ChartModel, ChartSeriesModel } from '../model'
import { colorIn, type ChartTheme } from './colors'
import { decimal } from './axes'
import { parseChartXml, themePalette, type ChartReading } from './chart'
import { placed } from './points'
import { untypedTitle } from '../words'
import { chartText, collectAT } from './texts'
import { readUserShapes } from './user-shapes'

/** What the other kinds come closest to, for whoever has nothing better to show. */
const PLAIN_KINDS: Partial<Record<string, ChartKind>> = {
  clusteredColumn: 'bar',
  boxWhisker: 'bar',
  waterfall: 'bar',
  paretoLine: 'line',
  treemap: 'pie',
}

/** Of the newer kinds, which are shown and kept as they are. */
export function isExtendedChart(xml: string): boolean {
  // A plain search in the raw text, so nothing is parsed yet. It relies on the prefix being
  // written as cx.
  return xml.includes('<cx:chartSpace')
}

/** Reads a part of whichever sort it is. */
export function readAnyChart(xml: string, theme: ChartTheme | undefined, reading?: ChartReading): ChartModel | undefined {
  if (!isExtendedChart(xml)) return parseChartXml(xml, theme, reading)
  // The first reader gives nothing for other kinds, and also for a funnel or sunburst without a
  // single number. The second try then succeeds only if some series has a kind listed in
  // PLAIN_KINDS and some series has numbers.
  return parseChartExXml(xml, theme, reading) ?? plainChart(rootOf(xml), theme)
}

/**
 * Works on one series: its layoutId decides the kind, and the data set it points to gives both the
 * levels and the values. Undefined tells readAnyChart to try plainChart.
 */
export function parseChartExXml(xml: string, theme: ChartTheme | undefined, { userShapes }: ChartReading = {}): ChartModel | undefined {
  const chartSpace = rootOf(xml)
  const chart = at(chartSpace, 'cx:chart')
  const series = at(chart, 'cx:plotArea', 'cx:plotAreaRegion', 'cx:series')
  const kind = attr(series, 'layoutId')
  if (kind !== 'funnel' && kind !== 'sunburst') return undefined

  const data = dataOf(chartSpace, series)
  const room = new PositionRoom()
  // Each level becomes a list of its own. The first one also serves as the categories, while a
  // sunburst gets them all.
  const levels = findChildren(at(data, 'cx:strDim'), 'cx:lvl').map(level => readLvl(level, room))
  const values = readLvl(at(data, 'cx:numDim', 'cx:lvl'), room).map(numberOf)
  // An empty list passes this test too, so a series without any points is turned away like one
  // whose points hold no numbers.
  if (values.every(value => value === null)) return undefined
  // The element is kept apart from its words: where it stands without text, untypedTitle() fills
  // in, and where it is missing the chart has no title.
  const title = findChild(chart, 'cx:title')
  return present<ChartModel>({
    kind,
    categories: levels[0] ?? [],
    series: [{ values, ...cellsOf(data) }],
    title: title && (collectAT(at(title, 'cx:tx')) || untypedTitle()),
    sunburst: kind === 'sunburst' ? present({ levels, sizes: values, pointColors: pointColors(series, theme, room) }) : undefined,
    gapWidthPct: kind === 'funnel' ? gapWidth(at(chart, 'cx:plotArea')) : undefined,
    themePalette: themePalette(theme),
    ...chartText(chartSpace, theme),
    userShapes: readUserShapes(chartSpace, userShapes, theme),
  })
}

function plainChart(chartSpace: XNode, theme: ChartTheme | undefined): ChartModel | undefined {
  const chart = at(chartSpace, 'cx:chart')
  const all = findChildren(at(chart, 'cx:plotArea', 'cx:plotAreaRegion'), 'cx:series')
  // The first series of a listed kind decides for the whole chart: a clusteredColumn followed by a
  // paretoLine makes both of them bars.
  const kind = all.map(series => PLAIN_KINDS[attr(series, 'layoutId') ?? '']).find(Boolean)
  const room = new PositionRoom()
  const series = all.flatMap(one => {
    const data = dataOf(chartSpace, one)
    const values = readLvl(at(data, 'cx:numDim', 'cx:lvl'), room).map(numberOf)
    const name = textOf(at(one, 'cx:tx', 'cx:txData', 'cx:v'))
    // A series needs at least one number to be kept. Its name is left out, not set to an empty
    // text, where there is none.
    return values.some(value => value !== null) ? [{ values, ...cellsOf(data), ...(name && { name }) }] : []
  })
  if (!kind || series.length === 0) return undefined
  // These come from the first series of the part, even where that one was left out above. There is
  // one, since the list of kept series is not empty. If it has no names, each value of the first
  // kept series gets a blank one.
  const categories = readLvl(at(dataOf(chartSpace, all[0]!), 'cx:strDim', 'cx:lvl'), room)
  const title = collectAT(at(chart, 'cx:title', 'cx:tx'))
  return present<ChartModel>({
    kind,
    categories: categories.length > 0 ? categories : series[0]!.values.map(() => ''),
    series,
    title: title || undefined,
    // Treemaps write names into their fields, which slices do not.
    legendPos: kind === 'pie' ? 'b' : undefined,
    themePalette: themePalette(theme),
    ...chartText(chartSpace, theme),
  })
}

/**
 * A reference without text leaves its field out altogether, so spreading the result adds no empty
 * fields to a series.
 */
function cellsOf(data: XNode): Pick<ChartSeriesModel, 'valuesRef' | 'categoriesRef'> {
  const [valuesRef, categoriesRef] = ['cx:numDim', 'cx:strDim'].map(name => textOf(at(data, name, 'cx:f')))
  return { ...(valuesRef && { valuesRef }), ...(categoriesRef && { categoriesRef }) }
}

function dataOf(chartSpace: XNode, series: XNode): XNode {
  const dataSets = findChildren(at(chartSpace, 'cx:chartData'), 'cx:data')
  // Ids are compared as text. A series that names no data set is taken to mean '0'; if no id
  // matches, the first set is used, and without any set an empty node lets the lookups go on.
  return dataSets.find(candidate => attr(candidate, 'id') === (valOf(series, 'cx:dataId') ?? '0')) ?? dataSets[0] ?? {}
}

/** As long as the part says; points beyond are dropped. */
function readLvl(level: XNode, room: PositionRoom): string[] {
  // Without ptCount the limit is 0, and points from position 0 on are dropped. With a ptCount of 3
  // and points at 0, 2 and 5, the last is dropped and the result has three texts, the middle one
  // blank.
  const count = intAttr(level, 'ptCount') ?? 0
  const points = findChildren(level, 'cx:pt').flatMap(point => {
    const index = intAttr(point, 'idx')
    return index !== undefined && index < count ? [[index, textOf(point)] as const] : []
  })
  return placed(points, room, count).map(text => text ?? '')
}

function pointColors(series: XNode, theme: ChartTheme | undefined, room: PositionRoom): (string | null)[] | undefined {
  const points = findChildren(series, 'cx:dataPt').flatMap(point => {
    const index = intAttr(point, 'idx')
    const color = colorIn(findChild(at(point, 'cx:spPr'), 'a:solidFill'), theme)
    return index !== undefined && color ? [[index, color] as const] : []
  })
  // No count is given, so the list ends at the last coloured point: a single colour at idx 2 gives
  // null, null and that colour.
  const colors = placed(points, room)
  return colors.length > 0 ? colors : undefined
}

function gapWidth(plotArea: XNode): number | undefined {
  // The first axis that states a number decides, even if that number is then refused for being
  // negative.
  const widths = findChildren(plotArea, 'cx:axis').map(axis => decimal(attr(at(axis, 'cx:catScaling'), 'gapWidth')))
  const width = widths.find(found => found !== undefined)
  // The part holds a ratio and the model per cent: 0.5 becomes 50. Zero is a proper width and is
  // kept.
  return width !== undefined && width >= 0 ? width * 100 : undefined
}
