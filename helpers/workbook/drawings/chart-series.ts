// One series of a chart, with the values and texts that the part keeps of its cells.

import { EMU_PER_PX } from '../../../main/office-graphics/geometry'
import type { ChartSeries } from '../../../main/xlsx/contract'
import { allText, child, children, descendants, indexOf, isOn, numberAttribute, numberOf, valueOf, type Element } from '../package'
import { solidFill, type DrawingPalette } from './colors'

/** A list grows with its points, whatever positions they claim. */
const POSITIONS_PER_POINT = 100

/**
 * Most of what a series tells is optional, so it is gathered in one partial object, and members
 * that stayed undefined are dropped before the result is put together. Name, categories and values
 * are there in any case, if need be as an empty text or list.
 */
export function readSeries(series: Element, palette: DrawingPalette): ChartSeries {
  const look = child(series, 'spPr')
  const line = child(look, 'ln')
  const name = child(series, 'tx')
  // The cached text of a reference comes first, then a text typed straight into the series. Only
  // if both are empty is the reference handed on as nameRef.
  const text = cachedTexts(name)[0] ?? allText(child(name, 'v'))
  const values = child(series, 'val') ?? child(series, 'yVal')
  const labels = child(series, 'cat') ?? child(series, 'xVal')
  // "none" says that the line is switched off, undefined that the part says nothing of it. The
  // colour of the series depends on the difference: without a line it comes from the markers.
  const lineColor = child(line, 'noFill') ? 'none' : solidFill(line, palette)
  const lineWidth = numberAttribute(line, 'w')
  // A point whose position can't be read is left out, as its colour or explosion would belong to
  // nobody.
  const points = children(series, 'dPt').flatMap(point => {
    const index = indexOf(valueOf(point, 'idx'))
    return index === undefined
      ? []
      : [{ index, color: solidFill(child(point, 'spPr'), palette), pct: numberOf(valueOf(point, 'explosion')) }]
  })
  const found: Partial<ChartSeries> = {
    nameRef: text ? undefined : referenceOf(name),
    numberFormat: formatOf(values),
    categoryFormat: formatOf(labels),
    color: solidFill(look, palette) ?? (lineColor === 'none' ? solidFill(child(series, 'marker', 'spPr'), palette) : lineColor),
    trendline: valueOf(series, 'trendline', 'trendlineType'),
    valuesRef: referenceOf(values),
    categoriesRef: referenceOf(labels),
    pointColors: notEmpty(points.flatMap(({ index, color }) => (color ? [{ index, color }] : []))),
    explosionPct: numberOf(valueOf(series, 'explosion')),
    pointExplosions: notEmpty(points.flatMap(({ index, pct }) => (pct === undefined ? [] : [{ index, pct }]))),
    lineColor,
    lineWidth: lineWidth === undefined ? undefined : lineWidth / EMU_PER_PX,
    smooth: child(series, 'smooth') && isOn(series, 'smooth'),
    marker: valueOf(series, 'marker', 'symbol'),
    categoryGroups: outerGroups(labels),
  }
  return {
    name: text,
    categories: cachedTexts(labels),
    values: cachedTexts(values).map(value => numberOf(value) ?? 0),
    ...Object.fromEntries(Object.entries(found).filter(([, value]) => value !== undefined)),
  }
}

/** Of labels with several levels, the innermost. */
function cachedTexts(holder: Element | undefined): string[] {
  // Levels are searched for first because cacheOf does not know the reference that holds them.
  const level = descendants(holder, 'lvl')[0]
  return textsAt(level ?? cacheOf(holder))
}

/**
 * Points name their positions and may skip some, so gaps become empty texts: positions 0 and 2
 * with "x" and "z" give "x", "", "z". The limit grows with the points, 1300 for three of them, so
 * one that claims position 999999999 can't fill the memory.
 */
function textsAt(cache: Element | undefined): string[] {
  const points = children(cache, 'pt')
  const limit = (points.length + 10) * POSITIONS_PER_POINT
  const texts: string[] = []
  for (const point of points) {
    const index = indexOf(point.attributes['idx'], limit)
    if (index === undefined) continue
    while (texts.length < index) texts.push('')
    texts[index] = allText(child(point, 'v'))
  }
  return texts
}

/**
 * The last level is the outermost. Each group ends, exclusively, where the next starts, and the
 * last at the number of innermost labels: with six labels and starts at 0 and 3, the groups are 0
 * to 3 and 3 to 6. Levels in between are not read.
 */
function outerGroups(labels: Element | undefined): ChartSeries['categoryGroups'] {
  const levels = descendants(labels, 'lvl')
  if (levels.length < 2) return undefined
  const count = textsAt(levels[0]).length
  const starts = children(levels.at(-1), 'pt').flatMap(point => {
    const start = indexOf(point.attributes['idx'], count)
    return start === undefined ? [] : [{ label: allText(child(point, 'v')), start }]
  })
  return starts.map(({ label, start }, at) => ({ label, start, end: starts[at + 1]?.start ?? count }))
}

/**
 * References keep their points in a cache inside, literals hold them directly, which is why the
 * source itself is the last resort. For a reference without a cache that gives an empty list.
 */
function cacheOf(holder: Element | undefined): Element | undefined {
  const source = holder?.children.find(({ name }) => /^(?:str|num)(?:Ref|Lit)$/.test(name))
  return child(source, 'strCache') ?? child(source, 'numCache') ?? source
}

/**
 * Any name that ends in "Ref" counts, so labels with several levels have their reference too,
 * though cacheOf passes them over.
 */
function referenceOf(holder: Element | undefined): string | undefined {
  const reference = holder?.children.find(({ name }) => name.endsWith('Ref'))
  return allText(child(reference, 'f')) || undefined
}

function formatOf(holder: Element | undefined): string | undefined {
  const code = allText(child(cacheOf(holder), 'formatCode'))
  return code && code !== 'General' ? code : undefined
}

function notEmpty<T>(list: T[]): T[] | undefined {
  return list.length > 0 ? list : undefined
}
