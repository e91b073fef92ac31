// Where the text of a chart holds what its series show: their names, their values, and what those are called.

import { ElementFinder, intAttr, type MarkupElement } from '../../office-graphics/markup'
import { decodeXmlEntities } from '../../office-graphics/xml'
import { dateText } from '../parts'

/** One that a series has of itself or of its cells: its name, its values, or what they are called. */
export interface PointList {
  holder: MarkupElement
  /**
   * By the idx of each c:pt; a gap has no entry.
   */
  points: ReadonlyMap<number, MarkupElement>
  /** Where the points stand. */
  cache: MarkupElement
  count?: MarkupElement
  reference?: MarkupElement
  /** The format of numbers. */
  format?: string
  formatCode?: MarkupElement
  length: number
}

/**
 * The elements are offsets into the text given to `seriesPlaces`, so they no longer fit once that
 * text is edited.
 */
export interface SeriesPlaces {
  element: MarkupElement
  /**
   * A list where the name comes from a cell with a cache, else the c:tx element itself.
   */
  name?: PointList | MarkupElement
  categories?: PointList
  values: PointList
  sizes?: PointList
}

/** No list of a chart that people type into is longer. */
const MOST_POINTS = 10_000

export function seriesPlaces(xml: string): SeriesPlaces[] {
  const finder = new ElementFinder(xml)
  const found: SeriesPlaces[] = []
  for (const element of finder.all('c:ser')) {
    const children = [...finder.children(element.contentFrom, element.contentTo)]
    const list = (...names: string[]): PointList | undefined => {
      const holder = children.find(({ name }) => names.includes(name))
      return holder && pointList(xml, finder, holder)
    }
    const values = list('c:val', 'c:yVal')
    // One series without readable values empties the whole result, so positions in a filled one
    // match those of the c:ser elements.
    if (!values) return []
    const name = children.find(child => child.name === 'c:tx')
    found.push({ element, name: list('c:tx') ?? name, categories: list('c:cat', 'c:xVal'), values, sizes: list('c:bubbleSize') })
  }
  return found
}

function pointList(xml: string, finder: ElementFinder, holder: MarkupElement): PointList | undefined {
  const [source] = finder.children(holder.contentFrom, holder.contentTo)
  // A c:tx with a bare c:v ends here, and `nameOf` then reads that element directly.
  if (!source || !/^c:(?:multiLvlStr|str|num)(?:Ref|Lit)$/.test(source.name)) return undefined
  const inside = [...finder.children(source.contentFrom, source.contentTo)]
  // A literal holds its points itself, a reference keeps them in a cache. Without a cache there is
  // no list, even if the cells are known.
  const stored = source.name.endsWith('Lit') ? source : inside.find(({ name }) => name.endsWith('Cache'))
  if (!stored) return undefined
  const children = [...finder.children(stored.contentFrom, stored.contentTo)]
  // Labels with several levels have the innermost first.
  const cache = children.find(({ name }) => name === 'c:lvl') ?? stored
  const points = [...finder.children(cache.contentFrom, cache.contentTo)].filter(({ name }) => name === 'c:pt')
  // Only the opening tag is read. A point without idx gets -1, which no lookup from 0 on finds and
  // which adds nothing to the length. Of two points with the same idx, the later one counts.
  const placed = new Map(points.map(point => [intAttr(xml.slice(point.from, point.contentFrom), 'idx') ?? -1, point]))
  const count = children.find(({ name }) => name === 'c:ptCount')
  const format = children.find(({ name }) => name === 'c:formatCode')
  const stated = (count && intAttr(xml.slice(count.from, count.to), 'val')) ?? 0
  // A stated count of 3 with a point at position 4 gives 5. A stated 5 with points at 0 and 3
  // stays 5, so a gap at the end is kept.
  const length = Math.max(stated, 0, ...Array.from(placed.keys(), index => index + 1))
  return {
    holder,
    points: placed,
    cache,
    ...(count && { count }),
    ...(inside[0]?.name === 'c:f' && { reference: inside[0] }),
    ...(format && { formatCode: format }),
    ...(source.name.startsWith('c:num') && { format: format ? textIn(xml, format) : 'General' }),
    length: Math.min(length, MOST_POINTS),
  }
}

/**
 * A gap gives null, a point without c:v an empty text. A list shorter than `length` is filled up
 * with nulls, a longer one is cut.
 */
export function textsAt(xml: string, { points }: PointList, length: number): (string | null)[] {
  return Array.from({ length }, (_, index) => {
    const point = points.get(index)
    return point ? valueIn(xml, point) : null
  })
}

/** Dates as the chart shows them. */
export function textsOf(xml: string, list: PointList, length: number): string[] {
  return textsAt(xml, list, length).map(text => dateText(text ?? '', list.format))
}

/**
 * The first series that has categories speaks for all; without one, each text is empty.
 */
export function categoryTexts(xml: string, series: readonly SeriesPlaces[], length: number): string[] {
  const list = series.find(({ categories }) => categories)?.categories
  return list ? textsOf(xml, list, length) : Array<string>(length).fill('')
}

export function nameOf(xml: string, name: SeriesPlaces['name']): string {
  if (!name) return ''
  return 'holder' in name ? (textsAt(xml, name, 1)[0] ?? '') : valueIn(xml, name)
}

function valueIn(xml: string, element: MarkupElement): string {
  // The finder sees a slice, so its offsets fit that slice and not `xml`.
  const value = new ElementFinder(xml.slice(element.from, element.to)).next('c:v')
  return value ? textIn(xml.slice(element.from, element.to), value) : ''
}

export function textIn(xml: string, { contentFrom, contentTo }: MarkupElement): string {
  return decodeXmlEntities(xml.slice(contentFrom, contentTo))
}
