// Series that are added to a chart, and those that go.

import { ElementFinder, intAttr, rawAttr, withoutElements, type MarkupElement } from '../../office-graphics/markup'
import { applySplices, cutOut, escapeXmlText, type Splice } from '../../office-graphics/xml'
import { chartSettings, readCellRun, writeCellRun } from '../parts'
import type { ChartColumn, SeriesData } from './chart-table'
import { childrenNamed, withoutChildren } from './elements'
import { textIn } from './series-places'

/**
 * A copied shape or marker loses only these. An a:noFill stays, so a line that was switched off is
 * off in the copy too.
 */
const PAINTS = ['a:solidFill', 'a:gradFill', 'a:pattFill', 'a:blipFill']

/**
 * `old` must list the series in the order of their c:ser elements, because positions in it pick
 * the elements to cut. Added series follow the last one, in its plot, and still carry its cached
 * name and values; only their references move.
 */
export function withSeriesCount(xml: string, old: readonly ChartColumn[], wanted: readonly SeriesData[]): string {
  const count = wanted.length
  const series = [...new ElementFinder(xml).all('c:ser')]
  if (series.length > count)
    return withoutEmptyPlots(
      cutOut(
        xml,
        goneFrom(old, wanted).map(index => series[index]!),
      ),
    )
  if (series.length === count) return xml
  const last = series.at(-1)!
  // Above the c:idx numbers in use and not below the count of series: after 0, 1 and 5 comes 6,
  // and after three series without the element comes 3.
  const next = Math.max(...series.map(({ from, to }) => numberIn(xml.slice(from, to), 'c:idx')), series.length - 1) + 1
  // The first series speaks for all: one column or row for the values, one more for places and one
  // more for sizes. With both, the width is 3, so the second added series lies 6 beyond the last
  // old one.
  const { places, sizes } = wanted[0]!
  const moved = ['c:tx', 'c:val', 'c:yVal', 'c:bubbleSize', ...(places ? ['c:xVal'] : [])]
  const width = 1 + Number(places !== undefined) + Number(sizes !== undefined)
  const added = Array.from({ length: count - series.length }, (_, at) =>
    seriesLike(xml.slice(last.from, last.to), next + at, moved, (at + 1) * width),
  )
  return applySplices(xml, [{ from: last.to, to: last.to, insert: added.join('') }])
}

/** Those that are missing where all others stand as before, else the last ones. */
function goneFrom(old: readonly ChartColumn[], wanted: readonly ChartColumn[]): number[] {
  // Walks both lists by name. A, B, C against A, C misses only B. Against A, D both B and C find
  // no partner, two instead of one, so the names cannot tell and the last series goes.
  const count = old.length - wanted.length
  let at = 0
  const gone = old.flatMap(({ name }, index) => (wanted[at]?.name === name ? (at++, []) : [index]))
  return gone.length === count ? gone : Array.from({ length: count }, (_, index) => wanted.length + index)
}

/** In the cells beside those of the series, as far as they are its own, and in the colour that its number gives it. */
function seriesLike(series: string, index: number, own: readonly string[], distance: number): string {
  const plain = withoutChildren(series, ['c:dPt', 'c:trendline', 'c:errBars', 'c:extLst'])
  const finder = new ElementFinder(plain)
  const changes: Splice[] = []
  for (const child of finder.children(finder.next('c:ser')!.contentFrom, plain.length)) {
    const { name, from, to } = child
    const text = plain.slice(from, to)
    if (name === 'c:idx' || name === 'c:order') changes.push({ from, to, insert: chartSettings({ [name.slice(2)]: index }) })
    if (name === 'c:spPr' || name === 'c:marker') changes.push({ from, to, insert: withoutElements(text, PAINTS) })
    if (!own.includes(name)) continue
    const reference = finder.next('c:f', from, to)
    const run = reference && readCellRun(textIn(plain, reference))
    if (!run) continue
    // The values decide for the name too, since a single cell has no direction. With values in
    // C2:C5, a distance of 1 leads to D2:D5, and the name moves from C1 to D1.
    const isColumn = runsDown(plain, finder)
    const moved = { ...run, ...(isColumn ? { column: run.column + distance } : { row: run.row + distance }) }
    // Reading decoded the entities, so an ampersand in a sheet name has to be escaped again.
    changes.push({ from: reference.contentFrom, to: reference.contentTo, insert: escapeXmlText(writeCellRun(moved)) })
  }
  return applySplices(plain, changes)
}

function runsDown(series: string, finder: ElementFinder): boolean {
  const values = finder.next('c:val') ?? finder.next('c:yVal')
  const reference = values && finder.next('c:f', values.from, values.to)
  return (reference && readCellRun(textIn(series, reference))?.runsDown) ?? true
}

/** The last one stays, and so do the axes that others stand on. */
function withoutEmptyPlots(xml: string): string {
  const finder = new ElementFinder(xml)
  const area = finder.next('c:plotArea')
  const children = area ? [...finder.children(area.contentFrom, area.contentTo)] : []
  const plots = children.filter(({ name }) => name.endsWith('Chart'))
  const empty = plots.filter(({ from, to }) => !finder.next('c:ser', from, to))
  if (empty.length === 0 || empty.length === plots.length) return xml
  const axesOf = ({ from, to }: MarkupElement): string[] => childrenNamed(xml.slice(from, to), 'c:axId').map(id => rawAttr(id, 'val') ?? '')
  const used = new Set(plots.filter(plot => !empty.includes(plot)).flatMap(axesOf))
  // An axis has its own c:axId and names its partner in c:crossAx, which does not count here. So
  // both axes of a pair go when no remaining plot uses them.
  const axes = children.filter(axis => axis.name.endsWith('Ax') && !axesOf(axis).some(id => used.has(id)))
  return cutOut(xml, [...empty, ...axes])
}

function numberIn(xml: string, name: string): number {
  const element = new ElementFinder(xml).next(name)
  return (element && intAttr(xml.slice(element.from, element.to), 'val')) ?? 0
}
