// The data of a chart as a table. What somebody changes there changes those points in the text of the part; every other byte stays.

import { ElementFinder, setAttrs, type MarkupElement } from '../../office-graphics/markup'
import { applySplices, escapeXmlText, type Splice } from '../../office-graphics/xml'
import {
  dateSerial,
  isShareFormat,
  numberDataXml,
  numberOf,
  readCellRun,
  shareFormat,
  seriesNameXml,
  textDataXml,
  writeCellRun,
  withUsualPrefix,
} from '../parts'
import { moneyIn } from './amounts'
import { withAxisFormats } from './axis-formats'
import { chartTable, seriesOf, type ChartColumn, type ChartData } from './chart-table'
import { labelNewPoints } from './data-labels'
import { ChartEditError } from './elements'
import { withSeriesCount } from './series-count'
import { categoryTexts, nameOf, seriesPlaces, textIn, textsAt, textsOf, type PointList, type SeriesPlaces } from './series-places'

/** Nothing for the newer kinds of charts. */
export function readChartData(chartXml: string): ChartData | undefined {
  // Positions found from here on count in this text and not in `chartXml`, whose prefix may have
  // another length.
  const xml = withUsualPrefix(chartXml)
  const series = seriesPlaces(xml)
  if (series.length === 0) return undefined
  // The longest list gives the number of rows: three values beside two categories make three.
  // Shorter lists are filled up with nulls.
  const length = Math.max(...series.map(({ values, categories }) => Math.max(values.length, categories?.length ?? 0)))
  const numbers = (list: PointList | undefined): (number | null)[] | undefined => list && textsAt(xml, list, length).map(numberOf)
  return chartTable(
    categoryTexts(xml, series, length),
    series.map(({ name, categories, values, sizes }) => ({
      name: nameOf(xml, name),
      values: numbers(values)!,
      areShares: isShareFormat(values.format),
      places: categories?.holder.name === 'c:xVal' ? numbers(categories) : undefined,
      sizes: numbers(sizes),
    })),
  )
}

/** The chart keeps its look. Series that are added look like the last one in another colour. */
export function setChartData(chartXml: string, data: ChartData): string {
  const old = readChartData(chartXml)
  if (!old) throw new ChartEditError('The data of this chart are no table.')
  if (data.series.length === 0) throw new ChartEditError('A chart needs a series.')
  // Turns the columns of the table back into series, with places and sizes joined to the values
  // that they belong to. `old` tells which columns those are.
  const wanted = seriesOf(data, old)
  // Series are added and removed before anything else, because the code below pairs them with
  // `wanted` by position.
  const xml = withSeriesCount(withUsualPrefix(chartXml), seriesOf(old, old), wanted)
  const rows = data.categories.length
  // Values beyond the last category are cut off, and missing ones count as null. The categories
  // alone decide how many rows there are.
  const numbers = (list: PointList, values: readonly (number | null)[]): Splice[] =>
    listChanges(xml, list, valueTexts(xml, list, values.slice(0, rows), rows))
  // Found anew, since withSeriesCount may have moved everything. All changes below are positions
  // in this one text and are applied together.
  const all = seriesPlaces(xml)
  const haveColumns = all.some(({ values }) => values.holder.name === 'c:val')
  const changes = all.flatMap((one, index): Splice[] => {
    const { name, places, sizes, ...column } = wanted[index]!
    const { values } = column
    const { categories } = one
    // Categories go one of four ways. A series without them may get some, and one with a column of
    // places takes that. Points beside columns keep the places they have, and all others follow
    // the categories of the table.
    return [
      ...nameChange(xml, one, name),
      ...(!categories
        ? newCategories(one, old, data)
        : places
          ? numbers(categories, places)
          : haveColumns && categories.holder.name === 'c:xVal'
            ? []
            : categoryChanges(xml, categories, ownCategories(xml, categories, old, data))),
      ...formatChange(one.values, wantedFormat(xml, one.values, column)),
      ...numbers(one.values, values),
      ...(one.sizes && sizes ? numbers(one.sizes, sizes) : []),
    ]
  })
  // Asked of the text before its changes, since afterwards no format would differ. Without a new
  // format the axes are not touched.
  const hasNewFormat = all.some(({ values }, index) => formatChange(values, wantedFormat(xml, values, wanted[index]!)).length > 0)
  // From 2 rows to 3 only the point at index 2 is new. With fewer rows both bounds are equal, and
  // no point is.
  const changed = labelNewPoints(applySplices(xml, changes), old.categories.length, Math.max(rows, old.categories.length))
  return hasNewFormat ? withAxisFormats(changed, chartXml) : changed
}

/** A cell that the chart remembers, counted from 0. */
export interface ChartCell {
  sheet: string
  row: number
  column: number
  /**
   * Null where the cache has no point for the cell.
   */
  text: string | null
  /**
   * Told by the format of the whole list, so it can be true of a cell without text.
   */
  isNumber: boolean
  /** Of a number. */
  format: string | undefined
}

/** What the chart shows of the cells that it names. */
export function readChartCells(chartXml: string): ChartCell[] {
  const xml = withUsualPrefix(chartXml)
  // Only a name that comes from a cell has a holder; one written in the chart is left out. Cells
  // that several series name, such as shared categories, appear once for each.
  return seriesPlaces(xml).flatMap(({ name, categories, values, sizes }) =>
    [name && 'holder' in name ? name : undefined, categories, values, sizes].flatMap(list => (list ? cellsOf(xml, list) : [])),
  )
}

/** Other numbers in cells that the chart remembers; undefined for those that stay. */
export function withCellNumbers(chartXml: string, numberIn: (cell: ChartCell) => number | undefined): string {
  const xml = withUsualPrefix(chartXml)
  const changes = seriesPlaces(xml).flatMap(({ values }) => {
    const texts = cellsOf(xml, values).map(cell => {
      const number = numberIn(cell)
      // An equal number keeps the stored text, so that its way of writing does not count as a
      // change.
      return number === undefined || number === numberOf(cell.text) ? cell.text : String(number)
    })
    // Without a readable reference there are no cells, and an empty list given to listChanges
    // would remove every point.
    return texts.length === 0 ? [] : listChanges(xml, values, texts)
  })
  // When nothing changes the caller gets its own text back, prefix included.
  return changes.length > 0 ? applySplices(xml, changes) : chartXml
}

function cellsOf(xml: string, list: PointList): ChartCell[] {
  const run = list.reference && readCellRun(textIn(xml, list.reference))
  // Positions come from the reference, not from the cache, so a list without a readable one has no
  // cells. S!$B$2:$B$3 gives column 1 and rows 1 and 2.
  if (!run) return []
  return textsAt(xml, list, run.count).map((text, at) => ({
    sheet: run.sheet
      .replace(/!$/, '')
      .replace(/^'(.*)'$/, '$1')
      .replaceAll("''", "'"),
    row: run.row + (run.runsDown ? at : 0),
    column: run.column + (run.runsDown ? 0 : at),
    text,
    isNumber: list.format !== undefined,
    format: list.format,
  }))
}

/** A number may be written in more digits than are told apart, and what is none stands for a gap: both stay while nobody changes them. */
function valueTexts(xml: string, list: PointList, values: readonly (number | null)[], length: number): (string | null)[] {
  // Null over '20' removes the point and 3 is written as '3'. A stored word reads as null, so null
  // beside it keeps the word.
  return textsAt(xml, list, length).map((stored, at) => {
    const value = values[at] ?? null
    return value === numberOf(stored) ? stored : value === null ? null : String(value)
  })
}

/** Labels and axes are written as the values are. */
function wantedFormat(xml: string, list: PointList, { values, areShares, typedFormat }: Omit<ChartColumn, 'name'>): string | undefined {
  const { format, length } = list
  // A percent format that is there stays, however many decimals it has. Only a series without one
  // gets a format made for its values.
  if (areShares) return isShareFormat(format) ? format : shareFormat(values)
  if (areShares === false && isShareFormat(format)) return typedFormat ?? 'General'
  // "$1,500" would be another amount than the "1.500 €" that somebody has written.
  const isOtherMoney = [format, typedFormat].every(moneyIn) && moneyIn(format) !== moneyIn(typedFormat)
  // A typed format fills a gap or replaces other money. It does not displace a format that
  // somebody has set.
  const wanted = !format || format === 'General' || isOtherMoney ? typedFormat : format
  // Cents that somebody types are seen.
  const old = textsAt(xml, list, Math.max(length, values.length)).map(numberOf)
  // Only values that changed count: 1500.5 that was there before does not bring decimals to
  // '#,##0'.
  const hasNewCents = values.some((value, at) => value !== null && value !== old[at] && !Number.isInteger(value))
  // '#,##0 "€"' becomes '#,##0.00 "€"'. The lookahead passes over formats that have decimals
  // already, which would otherwise get a second point.
  return hasNewCents ? wanted?.replace(/#,##0(?!\.)/g, '#,##0.00') : wanted
}

function formatChange({ cache, format, formatCode }: PointList, wanted: string | undefined): Splice[] {
  if (wanted === undefined || wanted === format) return []
  // Without a format of its own the cache gets one at its very start, before count and points. An
  // existing one is replaced whole.
  const { from, to } = formatCode ?? { from: cache.contentFrom, to: cache.contentFrom }
  return [{ from, to, insert: `<c:formatCode>${escapeXmlText(wanted)}</c:formatCode>` }]
}

function nameChange(xml: string, { element, name: place }: SeriesPlaces, name: string): Splice[] {
  if (name === nameOf(xml, place)) return []
  if (place && 'holder' in place) return listChanges(xml, place, [name])
  if (place) return [{ from: place.from, to: place.to, insert: seriesNameXml(name) }]
  // The name stands after the two numbers that every series begins with.
  const series = xml.slice(element.from, element.to)
  // The finder counts from the start of the series, so the fallback is made relative too before
  // both are moved by element.from. Without c:order the name comes first.
  const at = element.from + (new ElementFinder(series).next('c:order')?.to ?? element.contentFrom - element.from)
  return [{ from: at, to: at, insert: seriesNameXml(name) }]
}

/** The table shows the categories of the first series. Another may have fewer, or others, which stay while nobody changes them. */
function ownCategories(xml: string, list: PointList, old: ChartData, { categories }: ChartData): readonly string[] {
  if (categories.length !== old.categories.length) return categories
  const isChanged = (text: string, at: number): boolean => text !== old.categories[at]
  // The list grows only as far as the last changed row. With one category of its own and a change
  // in row 0 it stays at one; a change in row 1 makes it two.
  const own = textsOf(xml, list, Math.max(list.length, categories.findLastIndex(isChanged) + 1))
  return own.map((text, at) => (at < categories.length && isChanged(categories[at]!, at) ? categories[at]! : text))
}

/**
 * Numbers stay numbers, because their axis may show them as dates. With a word among them all become words. Words in place of places
 * become numbers once all are.
 */
function categoryChanges(xml: string, list: PointList, categories: readonly string[]): Splice[] {
  // Needed where the holder is written anew below. listChanges adjusts the reference by itself.
  const reference = list.reference && resized(textIn(xml, list.reference), categories.length)
  const { name, from, to } = list.holder
  if (name === 'c:xVal' && list.format === undefined && categories.every(text => numberOf(text) !== null)) {
    return [{ from, to, insert: `<${name}>${numberDataXml(categories.map(numberOf), reference)}</${name}>` }]
  }
  // `shown` is what the user sees and `stored` what the cache holds: '01/02/2026' and '46054'.
  // Comparing with the first finds what was edited, and keeping the second leaves the rest as it
  // is.
  const shown = textsOf(xml, list, Math.max(list.length, categories.length))
  const stored = textsAt(xml, list, categories.length)
  const isPlace = list.holder.name === 'c:xVal' && list.format !== undefined
  const wanted = categories.map((text, at) => {
    const date = text === shown[at] ? undefined : dateSerial(text, list.format)
    // A word among places would move all points.
    const isKept = text === shown[at] || (isPlace && date === undefined && text !== '' && numberOf(text) === null)
    return isKept ? (stored[at] ?? '') : String(date ?? text)
  })
  // Words are written from `categories`, not from `wanted`, or the remaining dates would turn into
  // bare serial numbers. An empty text does not count as a word.
  if (list.format !== undefined && wanted.some(text => text && numberOf(text) === null)) {
    return [{ from, to, insert: `<${name}>${textDataXml(categories, reference)}</${name}>` }]
  }
  return listChanges(xml, list, wanted)
}

function newCategories({ values }: SeriesPlaces, old: ChartData, data: ChartData): Splice[] {
  const { name, from } = values.holder
  // Rows that the user left as they were shown are no reason to write categories. New ones go
  // directly before the values.
  if (name !== 'c:val' || data.categories.every((text, at) => text === (old.categories[at] ?? ''))) return []
  return [{ from, to: from, insert: `<c:cat>${textDataXml(data.categories)}</c:cat>` }]
}

function listChanges(xml: string, list: PointList, texts: readonly (string | null)[]): Splice[] {
  const { points, cache, count, reference, length } = list
  // Covers the longer of both lists, so that points past the new end are seen and removed.
  const old = textsAt(xml, list, Math.max(length, texts.length))
  const changes: Splice[] = []
  // Points without a later neighbour are added here: after the last point, or in an empty cache
  // after the count, which has to precede them.
  let end = Array.from(points.values()).at(-1)?.to ?? (count && cache.from < count.from ? count.to : cache.contentFrom)
  if (points.size > 0) end = Math.max(...Array.from(points.values(), ({ to }) => to))
  for (let index = 0; index < old.length; index++) {
    const text = texts[index] ?? null
    const point = points.get(index)
    if (text === old[index] || (index >= texts.length && !point)) continue
    const pointXml = text === null ? '' : `<c:pt idx="${index}"><c:v>${escapeXmlText(text)}</c:v></c:pt>`
    // Where possible only the text inside the point is exchanged, which keeps its attributes.
    if (point && text !== null) changes.push(valueChange(xml, point, text) ?? { from: point.from, to: point.to, insert: pointXml })
    else if (point) changes.push({ from: point.from, to: point.to, insert: '' })
    else if (pointXml) {
      // A gap that is filled goes before the next higher index, so the points stay in order.
      // Several may share one position, which is why they are pushed by rising index.
      const next = Array.from(points).find(([other]) => other > index)?.[1]
      const at = next?.from ?? end
      changes.push({ from: at, to: at, insert: pointXml })
    }
  }
  // A list may end before others do.
  if (texts.length >= length && texts.slice(length).every(text => text === null)) return changes
  // The count is the number of rows, gaps included: three rows with one null still count 3.
  if (count) changes.push({ from: count.from, to: count.to, insert: setAttrs(xml.slice(count.from, count.to), { val: texts.length }) })
  const now = reference && textIn(xml, reference)
  if (now && resized(now, texts.length) !== now) {
    changes.push({ from: reference.contentFrom, to: reference.contentTo, insert: escapeXmlText(resized(now, texts.length)) })
  }
  return changes
}

function valueChange(xml: string, point: MarkupElement, text: string): Splice | undefined {
  const value = new ElementFinder(xml.slice(point.from, point.to)).next('c:v')
  // An empty c:v that closes itself has no inside to write to, so the caller replaces the whole
  // point.
  if (!value || value.contentFrom === value.to) return undefined
  return { from: point.from + value.contentFrom, to: point.from + value.contentTo, insert: escapeXmlText(text) }
}

/** Other references stay: the chart remembers its values itself. */
function resized(reference: string, count: number): string {
  const run = readCellRun(reference)
  // A single cell does not tell its direction and is taken to run down: S!$B$2 with 3 rows becomes
  // S!$B$2:$B$4. For 0 rows the reference stays, since none can name no cells.
  return run && count > 0 ? writeCellRun({ ...run, runsDown: run.runsDown || run.count === 1, count }) : reference
}
