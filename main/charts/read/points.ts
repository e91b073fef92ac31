// The texts and numbers that a chart part keeps of its workbook. Each stands at its own position; where none does, there is null.

import { dateText, numberOf, type PositionRoom } from '../parts'
import { at, findChild, findChildren, intAttr, textOf, type XNode } from '../../office-graphics/xml'

export function readPoints(cache: XNode, room: PositionRoom): (string | null)[] {
  const points = findChildren(cache, 'c:pt').map(point => {
    const value = findChild(point, 'c:v')
    return [intAttr(point, 'idx') ?? 0, value ? textOf(value) : null] as const
  })
  return placed(points, room, intAttr(at(cache, 'c:ptCount'), 'val'))
}

/**
 * A list as long as its last point or `count` asks for, within reason: a slide may show a thousand charts, and a few digits in a
 * file must not fill the memory for each.
 */
export function placed<T>(points: readonly (readonly [index: number, value: T])[], room: PositionRoom, count = 0): (T | null)[] {
  const longest = 1000 + 100 * points.length
  return room.place(
    points.filter(([index]) => index < longest),
    Math.min(count, longest),
  )
}

/** Of a series, as it says itself. */
export function pointCount(series: XNode): number {
  const cache = numbersIn(findChild(series, 'c:val') ?? at(series, 'c:yVal'))
  return intAttr(at(cache ?? {}, 'c:ptCount'), 'val') ?? 0
}

export function readNumPoints(node: XNode, room: PositionRoom): (number | null)[] {
  const cache = numbersIn(node)
  return cache ? readPoints(cache, room).map(numberOf) : []
}

/** The format of the cells, as far as the part remembers it. */
export function formatOf(numbers: XNode): string | undefined {
  const format = textOf(at(numbersIn(numbers) ?? {}, 'c:formatCode'))
  return format && format !== 'General' ? format : undefined
}

function numbersIn(source: XNode): XNode | undefined {
  return findChild(at(source, 'c:numRef'), 'c:numCache') ?? findChild(source, 'c:numLit')
}

/** Labels as a chart shows them: dates in their format, of several levels the innermost. */
export function readStrPoints(node: XNode, room: PositionRoom): string[] {
  const numbers = numbersIn(node)
  const cache =
    findChild(at(node, 'c:strRef'), 'c:strCache') ??
    findChild(node, 'c:strLit') ??
    findChild(at(node, 'c:multiLvlStrRef', 'c:multiLvlStrCache'), 'c:lvl') ??
    numbers
  if (!cache) return []
  const texts = readPoints(cache, room).map(text => text ?? '')
  const format = cache === numbers ? textOf(at(cache, 'c:formatCode')) : undefined
  return texts.map(text => dateText(text, format))
}

/** The outer level of labels that have two, by the position where each begins. */
export function readCategoryGroups(categories: XNode): { label: string; start: number }[] {
  const [, outer] = findChildren(at(categories, 'c:multiLvlStrRef', 'c:multiLvlStrCache'), 'c:lvl')
  const groups = findChildren(outer ?? {}, 'c:pt').map(point => ({ label: textOf(at(point, 'c:v')), start: intAttr(point, 'idx') ?? 0 }))
  return groups.toSorted((one, other) => one.start - other.start)
}
