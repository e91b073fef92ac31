// The data of a chart as a table. What somebody changes there changes those points in the text of the part; every other byte stays.

import { ElementFinder, intAttr, rawAttr, setAttrs, withoutElements, type MarkupElement } from '../../office-graphics/markup'
import { applySplices, cutOut, decodeXmlEntities, escapeXmlText, type Splice } from '../../office-graphics/xml'
import {
  chartSettings,
  dateSerial,
  dateText,
  numberOf,
  readCellRun,
  seriesNameXml,
  textDataXml,
  writeCellRun,
  withUsualPrefix,
} from '../parts'
import { ChartEditError, childrenNamed, withoutChildren } from './elements'

export interface ChartData {
  categories: readonly string[]
  /** Null is a gap. */
  series: readonly ChartColumn[]
}

interface ChartColumn {
  name: string
  values: readonly (number | null)[]
}

interface SeriesData extends ChartColumn {
  /** Where its points stand from left to right. */
  places?: readonly (number | null)[]
  /** Of its bubbles. */
  sizes?: readonly (number | null)[]
}

/** One that a series has of itself or of its cells: its name, its values, or what they are called. */
interface PointList {
  holder: MarkupElement
  points: ReadonlyMap<number, MarkupElement>
  /** Where the points stand. */
  cache: MarkupElement
  count?: MarkupElement
  reference?: MarkupElement
  /** Of numbers. */
  format?: string
  length: number
}

interface SeriesPlaces {
  element: MarkupElement
  name?: PointList | MarkupElement
  categories?: PointList
  values: PointList
  sizes?: PointList
}

/** No list of a chart that people type into is longer. */
const MOST_POINTS = 10_000
/** What the names of columns beside the values end with. */
const PLACES = ' x'
const SIZES = ' ⌀'
const PAINTS = ['a:solidFill', 'a:gradFill', 'a:pattFill', 'a:blipFill']

/** Nothing for the newer kinds of charts. */
export function readChartData(chartXml: string): ChartData | undefined {
  const xml = withUsualPrefix(chartXml)
  const series = seriesPlaces(xml)
  if (series.length === 0) return undefined
  const length = Math.max(...series.map(({ values, categories }) => Math.max(values.length, categories?.length ?? 0)))
  const numbers = (list: PointList | undefined): (number | null)[] | undefined => list && textsAt(xml, list, length).map(numberOf)
  return chartTable(
    categoryTexts(xml, series, length),
    series.map(({ name, categories, values, sizes }) => ({
      name: nameOf(xml, name),
      values: numbers(values)!,
      places: categories?.holder.name === 'c:xVal' ? numbers(categories) : undefined,
      sizes: numbers(sizes),
    })),
  )
}

/** Bubbles have a column for their sizes, and points that each series places for itself one for their places. */
export function chartTable(categories: readonly string[], series: readonly SeriesData[]): ChartData {
  const [first] = series
  // Beside columns, points keep their places to themselves.
  const havePlaces = series.every(({ places }) => places) && series.some(({ places }) => !isSameList(places!, first!.places!))
  const haveSizes = series.some(({ sizes }) => sizes)
  return {
    categories: havePlaces ? categories.map((_, row) => String(row + 1)) : categories,
    series: series.flatMap(({ name, values, places = [], sizes = [] }) => [
      ...(havePlaces ? [{ name: `${name}${PLACES}`, values: places }] : []),
      { name, values },
      ...(haveSizes ? [{ name: `${name}${SIZES}`, values: sizes }] : []),
    ]),
  }
}

/** The reverse, for a table that may have other columns by now: a series loses all of them together. */
function seriesOf(data: ChartData, old: ChartData): SeriesData[] {
  const havePlaces = old.series[0]!.name.endsWith(PLACES) && old.series.length > 1
  const haveSizes = old.series.at(-1)!.name.endsWith(SIZES) && old.series.length > 1
  const width = 1 + Number(havePlaces) + Number(haveSizes)
  const columns = [...data.series]
  if (width > 1 && data.series.length === old.series.length - 1) {
    const gone = old.series.findIndex(({ name }, at) => data.series[at]?.name !== name)
    columns.splice(gone - (gone % width), width - 1)
  }
  return Array.from({ length: Math.ceil(columns.length / width) }, (_, at) => {
    const [first, second, third] = columns.slice(at * width, (at + 1) * width)
    const { name, values } = (havePlaces ? second : first) ?? first!
    const sizes = havePlaces ? third : second
    return {
      name,
      values,
      ...(havePlaces && { places: first!.values }),
      ...(haveSizes && { sizes: sizes?.values ?? values.map(() => 1) }),
    }
  })
}

/** The chart keeps its look. Series that are added look like the last one in another colour. */
export function setChartData(chartXml: string, data: ChartData): string {
  const old = readChartData(chartXml)
  if (!old) throw new ChartEditError('The data of this chart are no table.')
  if (data.series.length === 0) throw new ChartEditError('A chart needs a series.')
  const wanted = seriesOf(data, old)
  const xml = withSeriesCount(withUsualPrefix(chartXml), seriesOf(old, old), wanted)
  const rows = data.categories.length
  const numbers = (list: PointList, values: readonly (number | null)[]): Splice[] =>
    listChanges(xml, list, valueTexts(xml, list, values.slice(0, rows), rows))
  const all = seriesPlaces(xml)
  const haveColumns = all.some(({ values }) => values.holder.name === 'c:val')
  const changes = all.flatMap((one, index): Splice[] => {
    const { name, values, places, sizes } = wanted[index]!
    const { categories } = one
    return [
      ...nameChange(xml, one, name),
      ...(!categories
        ? newCategories(one, old, data)
        : places
          ? numbers(categories, places)
          : haveColumns && categories.holder.name === 'c:xVal'
            ? []
            : categoryChanges(xml, categories, data.categories)),
      ...numbers(one.values, values),
      ...(one.sizes && sizes ? numbers(one.sizes, sizes) : []),
    ]
  })
  return applySplices(xml, changes)
}

/** A cell that the chart remembers, counted from 0. */
export interface ChartCell {
  sheet: string
  row: number
  column: number
  text: string | null
  isNumber: boolean
}

/** What the chart shows of the cells that it names. */
export function readChartCells(chartXml: string): ChartCell[] {
  const xml = withUsualPrefix(chartXml)
  return seriesPlaces(xml).flatMap(({ name, categories, values, sizes }) =>
    [name && 'holder' in name ? name : undefined, categories, values, sizes].flatMap(list => {
      const run = list?.reference && readCellRun(textIn(xml, list.reference))
      if (!run) return []
      return textsAt(xml, list!, run.count).map((text, at) => ({
        sheet: run.sheet
          .replace(/!$/, '')
          .replace(/^'(.*)'$/, '$1')
          .replaceAll("''", "'"),
        row: run.row + (run.runsDown ? at : 0),
        column: run.column + (run.runsDown ? 0 : at),
        text,
        isNumber: list!.format !== undefined,
      }))
    }),
  )
}

/** A number may be written in more digits than are told apart, and what is none stands for a gap: both stay while nobody changes them. */
function valueTexts(xml: string, list: PointList, values: readonly (number | null)[], length: number): (string | null)[] {
  return textsAt(xml, list, length).map((stored, at) => {
    const value = values[at] ?? null
    return value === numberOf(stored) ? stored : value === null ? null : String(value)
  })
}

function seriesPlaces(xml: string): SeriesPlaces[] {
  const finder = new ElementFinder(xml)
  const found: SeriesPlaces[] = []
  for (const element of finder.all('c:ser')) {
    const children = [...finder.children(element.contentFrom, element.contentTo)]
    const list = (...names: string[]): PointList | undefined => {
      const holder = children.find(({ name }) => names.includes(name))
      return holder && pointList(xml, finder, holder)
    }
    const values = list('c:val', 'c:yVal')
    if (!values) return []
    const name = children.find(child => child.name === 'c:tx')
    found.push({ element, name: list('c:tx') ?? name, categories: list('c:cat', 'c:xVal'), values, sizes: list('c:bubbleSize') })
  }
  return found
}

function pointList(xml: string, finder: ElementFinder, holder: MarkupElement): PointList | undefined {
  const [source] = finder.children(holder.contentFrom, holder.contentTo)
  if (!source || !/^c:(?:multiLvlStr|str|num)(?:Ref|Lit)$/.test(source.name)) return undefined
  const inside = [...finder.children(source.contentFrom, source.contentTo)]
  const stored = source.name.endsWith('Lit') ? source : inside.find(({ name }) => name.endsWith('Cache'))
  if (!stored) return undefined
  const children = [...finder.children(stored.contentFrom, stored.contentTo)]
  // Of labels with several levels, the innermost stands first.
  const cache = children.find(({ name }) => name === 'c:lvl') ?? stored
  const points = [...finder.children(cache.contentFrom, cache.contentTo)].filter(({ name }) => name === 'c:pt')
  const placed = new Map(points.map(point => [intAttr(xml.slice(point.from, point.contentFrom), 'idx') ?? -1, point]))
  const count = children.find(({ name }) => name === 'c:ptCount')
  const format = children.find(({ name }) => name === 'c:formatCode')
  const stated = (count && intAttr(xml.slice(count.from, count.to), 'val')) ?? 0
  const length = Math.max(stated, 0, ...Array.from(placed.keys(), index => index + 1))
  return {
    holder,
    points: placed,
    cache,
    ...(count && { count }),
    ...(inside[0]?.name === 'c:f' && { reference: inside[0] }),
    ...(source.name.startsWith('c:num') && { format: format ? textIn(xml, format) : 'General' }),
    length: Math.min(length, MOST_POINTS),
  }
}

function textsAt(xml: string, { points }: PointList, length: number): (string | null)[] {
  return Array.from({ length }, (_, index) => {
    const point = points.get(index)
    return point ? valueIn(xml, point) : null
  })
}

/** Dates as the chart shows them. */
function textsOf(xml: string, list: PointList, length: number): string[] {
  return textsAt(xml, list, length).map(text => dateText(text ?? '', list.format))
}

function categoryTexts(xml: string, series: readonly SeriesPlaces[], length: number): string[] {
  const list = series.find(({ categories }) => categories)?.categories
  return list ? textsOf(xml, list, length) : Array<string>(length).fill('')
}

function nameOf(xml: string, name: SeriesPlaces['name']): string {
  if (!name) return ''
  return 'holder' in name ? (textsAt(xml, name, 1)[0] ?? '') : valueIn(xml, name)
}

function valueIn(xml: string, element: MarkupElement): string {
  const value = new ElementFinder(xml.slice(element.from, element.to)).next('c:v')
  return value ? textIn(xml.slice(element.from, element.to), value) : ''
}

function textIn(xml: string, { contentFrom, contentTo }: MarkupElement): string {
  return decodeXmlEntities(xml.slice(contentFrom, contentTo))
}

function nameChange(xml: string, { element, name: place }: SeriesPlaces, name: string): Splice[] {
  if (name === nameOf(xml, place)) return []
  if (place && 'holder' in place) return listChanges(xml, place, [name])
  if (place) return [{ from: place.from, to: place.to, insert: seriesNameXml(name) }]
  // It stands after the two numbers that every series begins with.
  const series = xml.slice(element.from, element.to)
  const at = element.from + (new ElementFinder(series).next('c:order')?.to ?? element.contentFrom - element.from)
  return [{ from: at, to: at, insert: seriesNameXml(name) }]
}

/** Numbers stay numbers, because their axis may show them as dates. With a word among them all become words. */
function categoryChanges(xml: string, list: PointList, categories: readonly string[]): Splice[] {
  const shown = textsOf(xml, list, Math.max(list.length, categories.length))
  const stored = textsAt(xml, list, categories.length)
  const wanted = categories.map((text, at) => (text === shown[at] ? stored[at]! : String(dateSerial(text, list.format) ?? text)))
  if (list.format !== undefined && wanted.some(text => text && numberOf(text) === null)) {
    const reference = list.reference && resized(textIn(xml, list.reference), categories.length)
    const { name, from, to } = list.holder
    return [{ from, to, insert: `<${name}>${textDataXml(categories, reference)}</${name}>` }]
  }
  return listChanges(xml, list, wanted)
}

function newCategories({ values }: SeriesPlaces, old: ChartData, data: ChartData): Splice[] {
  const { name, from } = values.holder
  if (name !== 'c:val' || data.categories.every((text, at) => text === (old.categories[at] ?? ''))) return []
  return [{ from, to: from, insert: `<c:cat>${textDataXml(data.categories)}</c:cat>` }]
}

function listChanges(xml: string, list: PointList, texts: readonly (string | null)[]): Splice[] {
  const { points, cache, count, reference, length } = list
  const old = textsAt(xml, list, Math.max(length, texts.length))
  const changes: Splice[] = []
  let end = Array.from(points.values()).at(-1)?.to ?? (count && cache.from < count.from ? count.to : cache.contentFrom)
  if (points.size > 0) end = Math.max(...Array.from(points.values(), ({ to }) => to))
  for (let index = 0; index < old.length; index++) {
    const text = texts[index] ?? null
    const point = points.get(index)
    if (text === old[index] || (index >= texts.length && !point)) continue
    const pointXml = text === null ? '' : `<c:pt idx="${index}"><c:v>${escapeXmlText(text)}</c:v></c:pt>`
    if (point && text !== null) changes.push(valueChange(xml, point, text) ?? { from: point.from, to: point.to, insert: pointXml })
    else if (point) changes.push({ from: point.from, to: point.to, insert: '' })
    else if (pointXml) {
      const next = Array.from(points).find(([other]) => other > index)?.[1]
      const at = next?.from ?? end
      changes.push({ from: at, to: at, insert: pointXml })
    }
  }
  // A list may end before others do.
  if (texts.length >= length && texts.slice(length).every(text => text === null)) return changes
  if (count) changes.push({ from: count.from, to: count.to, insert: setAttrs(xml.slice(count.from, count.to), { val: texts.length }) })
  const now = reference && textIn(xml, reference)
  if (now && resized(now, texts.length) !== now) {
    changes.push({ from: reference.contentFrom, to: reference.contentTo, insert: escapeXmlText(resized(now, texts.length)) })
  }
  return changes
}

function valueChange(xml: string, point: MarkupElement, text: string): Splice | undefined {
  const value = new ElementFinder(xml.slice(point.from, point.to)).next('c:v')
  if (!value || value.contentFrom === value.to) return undefined
  return { from: point.from + value.contentFrom, to: point.from + value.contentTo, insert: escapeXmlText(text) }
}

/** Other references stay: the chart remembers its values itself. */
function resized(reference: string, count: number): string {
  const run = readCellRun(reference)
  return run && count > 0 ? writeCellRun({ ...run, runsDown: run.runsDown || run.count === 1, count }) : reference
}

function withSeriesCount(xml: string, old: readonly ChartColumn[], wanted: readonly SeriesData[]): string {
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
  const next = Math.max(...series.map(({ from, to }) => numberIn(xml.slice(from, to), 'c:idx')), series.length - 1) + 1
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
    const isColumn = runsDown(plain, finder)
    const moved = { ...run, ...(isColumn ? { column: run.column + distance } : { row: run.row + distance }) }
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
  const axes = children.filter(axis => axis.name.endsWith('Ax') && !axesOf(axis).some(id => used.has(id)))
  return cutOut(xml, [...empty, ...axes])
}

function numberIn(xml: string, name: string): number {
  const element = new ElementFinder(xml).next(name)
  return (element && intAttr(xml.slice(element.from, element.to), 'val')) ?? 0
}

function isSameList<Value>(one: readonly Value[], other: readonly Value[]): boolean {
  return one.every((text, at) => text === other[at])
}
