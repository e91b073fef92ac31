// The newer chart types (waterfall, funnel, treemap and the like), which keep their data apart from their series.

import {
  attrsOf,
  childrenOf,
  collectNodes,
  findChild,
  findChildren,
  integerOf,
  nameOf,
  textOf,
  type XNode,
} from '../../office-graphics/xml'
import { PositionRoom, numberOf } from '../parts'
import type { ChartKind, ChartModel, ChartSeries } from './chart-model'

/**
 * Turns the parsed XML of a newer chart part into a plain chart model. The data blocks are read
 * first, into a map by their id; each series of the plot area then looks up its block there, since
 * a series holds only a reference to its numbers. Layouts are folded into a smaller set of kinds,
 * with "other" for those not listed. A part without a chart space, or without a series that has
 * values, gives nothing.
 */
const CHARTEX_KINDS = new Map<string, ChartKind>([
  ['clusteredColumn', 'bar'],
  ['boxWhisker', 'bar'],
  ['waterfall', 'bar'],
  ['funnel', 'bar'],
  ['paretoLine', 'line'],
  ['sunburst', 'pie'],
  ['treemap', 'pie'],
])

interface ChartData {
  categories: string[]
  values: (number | null)[]
}

export function parseChartexPartXml(top: readonly XNode[], partPath: string): ChartModel | undefined {
  const chartSpace = top.find(node => 'cx:chartSpace' in node)
  if (!chartSpace) return undefined
  const data = readData(chartSpace)
  const chart = findChild(chartSpace, 'cx:chart') ?? {}
  const region = findChild(findChild(chart, 'cx:plotArea') ?? {}, 'cx:plotAreaRegion') ?? {}

  let kind: ChartKind = 'other'
  let categories: string[] = []
  const series: ChartSeries[] = []
  for (const node of findChildren(region, 'cx:series')) {
    // The first known layout decides, also when its series has no data.
    if (kind === 'other') kind = CHARTEX_KINDS.get(attrsOf(node)['layoutId'] ?? '') ?? 'other'
    const entry = data.get(attrsOf(findChild(node, 'cx:dataId') ?? {})['val'] ?? '')
    if (!entry || entry.values.length === 0) continue
    // The series share one list of categories, taken from the first block with values that has
    // some.
    if (categories.length === 0) categories = entry.categories
    const name = textOf(findChild(findChild(findChild(node, 'cx:tx') ?? {}, 'cx:txData') ?? {}, 'cx:v') ?? {})
    series.push({ ...(name && { name }), values: entry.values })
  }
  if (series.length === 0) return undefined
  // A title may be split into runs, so "Sales " and "by region" join to "Sales by region" with
  // nothing put between them.
  const title = collectNodes(childrenOf(findChild(chart, 'cx:title') ?? {}), 'a:t')
    .map(textOf)
    .join('')
  return { partPath, kind, ...(title && { title }), categories, series }
}

function readData(chartSpace: XNode): Map<string, ChartData> {
  const container = findChild(chartSpace, 'cx:chartData') ?? childrenOf(chartSpace).find(child => findChild(child, 'cx:data')) ?? {}
  const room = new PositionRoom()
  return new Map(
    findChildren(container, 'cx:data').map(node => {
      const data: ChartData = { categories: [], values: [] }
      // Other dimensions are ignored, and a later one of the same sort replaces an earlier one.
      for (const dimension of childrenOf(node)) {
        const name = nameOf(dimension)
        if (name === 'cx:strDim') data.categories = levelPoints(dimension, room).map(text => text ?? '')
        else if (name === 'cx:numDim') data.values = levelPoints(dimension, room).map(numberOf)
      }
      return [attrsOf(node)['id'] ?? '', data]
    }),
  )
}

/**
 * Points go by their stated index, not by their order in the file, so a gap comes back as null. A
 * point whose index is no integer is dropped.
 */
function levelPoints(dimension: XNode, room: PositionRoom): (string | null)[] {
  const level = findChild(dimension, 'cx:lvl') ?? {}
  return room.place(
    findChildren(level, 'cx:pt').flatMap(point => {
      const index = integerOf(attrsOf(point)['idx'])
      return index === undefined ? [] : [[index, textOf(point)] as const]
    }),
  )
}
