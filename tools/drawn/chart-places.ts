// The series of a chart, and where its parts stand, as we draw it and as an office program of others does.

import { drawChart } from '../../main/charts/draw'
import type { ChartPlotRect, DrawnChart } from '../../main/charts/draw/channels'
import type { ChartModel } from '../../main/charts/model'
import type { TextMetrics } from '../../main/fonts/text-metrics'
import {
  attr,
  childrenOf,
  collectNodes,
  findChild,
  findChildren,
  localName,
  nameOf,
  rootOf,
  type XNode,
} from '../../main/office-graphics/xml'
import type { PrintedPage } from '../readers/printed-words'
import { PAGE } from './chart-files'

/** The upper left corner of each part, and the lower right one of the plot, in shares of the chart. */
export interface ChartLayout {
  series: number
  places: Readonly<Partial<Record<ChartPart, Place>>>
}

type ChartPart = 'legend' | 'lower right of the plot' | 'name of the categories' | 'name of the values' | 'title' | 'upper left of the plot'
type Place = readonly [x: number, y: number]

const POINTS = 1 / 12_700
/** Of an inch of 96 pixels. */
const SCALE = 72 / 96
/** Programs leave other margins, and measure other fonts. */
const FAR = 0.15
/** Of the page's width: our own programs differ less. */
const NEAR = 0.02
/** Where a command of a path ends. */
const CORNER = /(\S+) (\S+) (?=[A-Z])/g

/** Takes so much of a page. `metrics` are of the fonts that the pages show. */
export function drawnAlone(model: ChartModel, metrics: TextMetrics, ofPage = 1): DrawnChart | undefined {
  const box = { w: PAGE.cx * POINTS * ofPage, h: PAGE.cy * POINTS * ofPage }
  // A plot with a border says where it stands.
  const bordered = { ...model, plotBorder: { color: '#000000', widthEmu: 1 } }
  return drawChart({ model: bordered, box, scale: SCALE, metrics })
}

export function ourLayout(model: ChartModel, chart: DrawnChart): ChartLayout {
  const share = (x: number, y: number): Place => [x / chart.box.w, y / chart.box.h]
  const textAt = (text: string | undefined): Place | undefined => {
    const first = text && chart.labels.findLast(label => text.startsWith(label.text) && label.text !== '')
    return first ? share(first.x, first.y) : undefined
  }
  const { legendBox } = chart
  const plot = plotOf(chart)
  return {
    series: model.series.length,
    places: {
      title: textAt(model.title),
      legend: legendBox && share(legendBox.x, legendBox.y),
      'name of the categories': textAt(model.catAxis?.title),
      'name of the values': textAt(model.valAxis?.title),
      'upper left of the plot': share(plot.x, plot.y),
      'lower right of the plot': share(plot.x + plot.w, plot.y + plot.h),
    },
  }
}

/** Pies and nets have no rectangle, but reach as far. */
function plotOf({ plotRect, wedges = [], paths = [], gridLines }: DrawnChart): Pick<ChartPlotRect, 'x' | 'y' | 'w' | 'h'> {
  if (plotRect) return plotRect
  const points = [
    ...wedges.flatMap(({ cx, cy, outerR }) => [-outerR, outerR].map(r => [cx + r, cy + r] as const)),
    ...gridLines.flatMap(({ x1, y1, x2, y2 }) => [[x1, y1] as const, [x2, y2] as const]),
    ...paths.flatMap(({ d, dy = 0 }) => [...d.matchAll(CORNER)].map(([, x, y]) => [Number(x), Number(y) + dy] as const)),
  ]
  const [xs, ys] = [points.map(([x]) => x), points.map(([, y]) => y)]
  const [x, y] = [Math.min(...xs), Math.min(...ys)]
  return { x, y, w: Math.max(...xs) - x, h: Math.max(...ys) - y }
}

/** Of each slide with a chart, from the markup that the other program keeps. */
export function theirLayouts(content: string): (ChartLayout | undefined)[] {
  return collectNodes([rootOf(content)], 'draw:page').map(page => {
    const [chart] = collectNodes([page], 'chart:chart')
    return chart && theirLayout(chart)
  })
}

function theirLayout(chart: XNode): ChartLayout {
  const length = (node: XNode, name: string): number => Number.parseFloat(attr(node, `svg:${name}`) ?? '')
  const [w, h] = [length(chart, 'width'), length(chart, 'height')]
  const placeOf = (node: XNode | undefined, corner = { x: 0, y: 0 }): Place | undefined =>
    node && [(length(node, 'x') + corner.x) / w, (length(node, 'y') + corner.y) / h]
  const area = findChild(chart, 'chart:plot-area')!
  // Some versions take the name from a namespace of their own.
  const plot = childrenOf(area).find(child => localName(nameOf(child) ?? '') === 'coordinate-region')
  const axisName = (dimension: string): XNode | undefined => {
    const axis = findChildren(area, 'chart:axis').find(found => attr(found, 'chart:dimension') === dimension)
    return axis && findChild(axis, 'chart:title')
  }
  return {
    series: findChildren(area, 'chart:series').length,
    places: {
      title: placeOf(findChild(chart, 'chart:title')),
      legend: placeOf(findChild(chart, 'chart:legend')),
      'name of the categories': placeOf(axisName('x')),
      'name of the values': placeOf(axisName('y')),
      'upper left of the plot': placeOf(plot),
      'lower right of the plot': plot && placeOf(plot, { x: length(plot, 'width'), y: length(plot, 'height') }),
    },
  }
}

export function layoutDifferences(ours: ChartLayout, theirs: ChartLayout): string[] {
  const moved = Object.entries(ours.places).flatMap(([part, place]) => {
    const other = theirs.places[part as ChartPart]
    if (!place && !other) return []
    if (!place || !other) return [`${part} only ${place ? 'here' : 'there'}`]
    const isNear = place.every((share, at) => Math.abs(share - other[at]!) <= FAR)
    const percent = (at: Place): string => at.map(share => `${Math.round(share * 100)} %`).join(', ')
    return isNear ? [] : [`${part} at ${percent(place)} instead of ${percent(other)}`]
  })
  return [...(ours.series === theirs.series ? [] : [`${ours.series} series instead of ${theirs.series}`]), ...moved]
}

/** Texts that stand elsewhere on a page, in whose upper left corner the chart takes so much of it. */
export function movedTexts({ box, labels }: DrawnChart, { width, words }: PrintedPage, ofPage: number): string[] {
  const scale = (width * ofPage) / box.w
  return labels.flatMap(({ text, x, y }) => {
    const [first] = text.split(/\s/)
    const distances = words
      .filter(word => word.text === first)
      .map(({ left, top, right, bottom }) =>
        Math.hypot(Math.max(left - x * scale, 0, x * scale - right), Math.max(top - y * scale, 0, y * scale - bottom)),
      )
    return distances.length > 0 && Math.min(...distances) > NEAR * width ? [text] : []
  })
}
