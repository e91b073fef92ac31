// A chart on the clipboard: the text of its part for our editors, a table of its data for all other programs.

import { elementsOf, findElements, firstElement, hasTag, intAttr, readRoot, withoutElements } from '../../office-graphics/markup'
import { applySplices, decodeXmlEntities, escapeXmlText, xmlFault } from '../../office-graphics/xml'
import { textDataXml, withUserShapes, withUsualPrefix, withoutBoundShapes } from '../parts'
import { withAxisFormats } from './axis-formats'
import { readChartData } from './chart-data'
import { childNamed, putSetting } from './elements'
import { AXIS_ORDER, SERIES_ORDER } from './schema-orders'
import { withoutTitleCell } from './titles'

export interface CopiedChart {
  xml: string
  widthPx: number
  heightPx: number
}

/** What names other parts of the file that the chart comes from. */
const BOUND = ['c:externalData', 'c:pivotSource', 'c:printSettings', 'a:blipFill', 'a:hlinkClick']
const COPIED = /<table[^>]*\sdata-chart="([^"]*)"[^>]*>.*?<\/table>/gs
const MOST_LABELS = 10_000
const REFERENCES = ['c:numRef', 'c:strRef', 'c:multiLvlStrRef']

/** `userShapes` is the text of what is drawn onto the chart. Undefined for the newer kinds of charts, which have parts of another sort. */
export function copiedChartHtml({ userShapes, ...chart }: CopiedChart & { userShapes?: string | undefined }): string | undefined {
  const own = withUsualPrefix(chart.xml)
  const xml = userShapes === undefined ? own : withUserShapes(own, userShapes)
  if (readRoot(xml)?.name !== 'c:chartSpace') return undefined
  const rows = copiedChartRows(xml).map(row => `<tr>${row.map(text => `<td>${escapeXmlText(text)}</td>`).join('')}</tr>`)
  const copy = { ...chart, xml: withAxisFormats(withPlainLines(unbound(xml))) }
  return `<table data-chart="${encodeURIComponent(JSON.stringify(copy))}">${rows.join('')}</table>`
}

function unbound(chartXml: string): string {
  return withoutBoundShapes(withoutElements(chartXml, BOUND))
}

/**
 * Older workbooks leave out that lines are not curved and axes have no small marks. In other files that would mean the opposite. They are
 * told by the language that they name.
 */
function withPlainLines(chartXml: string): string {
  const isOld = hasTag(chartXml, 'c:lang')
  const lines = !isOld
    ? chartXml
    : editAll(chartXml, 'c:lineChart', plot => editAll(plot, 'c:ser', series => withMissing(series, SERIES_ORDER, { smooth: 0 })))
  const marks = { majorTickMark: 'out', minorTickMark: 'none' }
  return ['c:catAx', 'c:dateAx', 'c:valAx'].reduce((xml, name) => editAll(xml, name, axis => withMissing(axis, AXIS_ORDER, marks)), lines)
}

function editAll(xml: string, name: string, edit: (element: string) => string): string {
  return applySplices(
    xml,
    findElements(xml, name).map(({ from, to }) => ({ from, to, insert: edit(xml.slice(from, to)) })),
  )
}

function withMissing(xml: string, order: readonly string[], settings: Record<string, string | number>): string {
  return Object.entries(settings).reduce(
    (text, [name, value]) => (childNamed(text, `c:${name}`) === undefined ? putSetting(text, order, name, value) : text),
    xml,
  )
}

export function copiedChartRows(chartXml: string): string[][] {
  const { categories = [], series = [] } = readChartData(chartXml) ?? {}
  const numbers = categories.map((category, row) => [category, ...series.map(({ values }) => String(values[row] ?? ''))])
  return [['', ...series.map(({ name }) => name)], ...numbers]
}

/** From the attribute `data-chart`. Anybody may have written it. */
export function readCopiedChart(attribute: string): CopiedChart | undefined {
  try {
    const { xml, widthPx, heightPx } = JSON.parse(decodeURIComponent(attribute)) as Partial<Record<keyof CopiedChart, unknown>>
    if (typeof xml !== 'string' || readRoot(xml)?.name !== 'c:chartSpace' || xmlFault(xml)) return undefined
    return { xml: unbound(xml), widthPx: sizeOf(widthPx, 480), heightPx: sizeOf(heightPx, 280) }
  } catch {
    return undefined
  }
}

/** The charts in copied HTML, and what else there is. */
export function takeCopiedCharts(html: string): { charts: CopiedChart[]; rest: string } {
  const charts: CopiedChart[] = []
  const rest = html.replace(COPIED, (table, attribute: string) => {
    const chart = readCopiedChart(attribute)
    if (chart) charts.push(chart)
    return chart ? '' : table
  })
  return { charts, rest }
}

/** The chart keeps its values, and no longer names the cells that they come from. */
export function withoutCells(chartXml: string): string {
  const titled = editAll(chartXml, 'c:title', withoutTitleCell)
  return REFERENCES.reduce(
    (xml, name) =>
      xml.replace(new RegExp(`<${name}>.*?</${name}>`, 'gs'), (reference, at: number) => {
        const stored = firstElement(reference, name === 'c:numRef' ? 'c:numCache' : 'c:strCache') ?? ''
        // The name of a series is a text alone.
        if (/<c:tx>\s*$/.test(xml.slice(0, at))) return firstElement(stored, 'c:v') ?? '<c:v/>'
        if (name === 'c:multiLvlStrRef') return textDataXml(joinedLevels(reference))
        const kind = name === 'c:numRef' ? 'num' : 'str'
        return `<c:${kind}Lit>${stored.replaceAll(/^<[^>]*>|<[^>]*>$/g, '')}</c:${kind}Lit>`
      }),
    titled,
  )
}

/** Labels of several levels, the outer ones first: only cells can have levels. */
function joinedLevels(reference: string): string[] {
  const levels = elementsOf(reference, 'c:lvl').map(level => {
    const points = elementsOf(level, 'c:pt').map(point => [intAttr(point, 'idx') ?? 0, firstElement(point, 'c:v') ?? ''] as const)
    return new Map(points.map(([index, value]) => [index, decodeXmlEntities(value.replaceAll(/<[^>]*>/g, ''))]))
  })
  const current = levels.map(() => '')
  const count = intAttr(firstElement(reference, 'c:ptCount'), 'val') ?? 0
  return Array.from({ length: Math.min(Math.max(count, 0), MOST_LABELS) }, (_, index) => {
    for (const [depth, level] of levels.entries()) current[depth] = level.get(index) ?? (depth === 0 ? '' : current[depth]!)
    return current.toReversed().join(' ').trim()
  })
}

function sizeOf(length: unknown, otherwise: number): number {
  return typeof length === 'number' && length > 0 && length < 10_000 ? length : otherwise
}
