// The texts and numbers that a chart part keeps of its workbook, each at its position.

import { chartTimeOfSerial } from '../../../common'
import { attrsOf, findChild, findChildren, integerOf, nameOf, textOf, type XNode } from '../../office-graphics/xml'

/** A sheet has no more rows. Positions beyond are ignored: a number in a file must not decide how much memory is taken. */
const MAX_POSITIONS = 1_048_576
/** For all lists of one chart together; a list that no longer fits is left empty. */
const MAX_POSITIONS_IN_ALL = 4 * MAX_POSITIONS

const DECIMAL = /^\s*[+-]?(?:\d+(?:\.\d*)?|\.\d+)(?:[eE][+-]?\d+)?\s*$/

/** One for each chart that is read. */
export class PositionRoom {
  #left = MAX_POSITIONS_IN_ALL

  /** A list as long as its last point or `count` asks for; `null` where no point stands. */
  place<T>(points: Iterable<readonly [index: number, value: T]>, count = 0): (T | null)[] {
    const kept = new Map<number, T>()
    let length = Math.min(Math.max(0, count), MAX_POSITIONS)
    for (const [index, value] of points) {
      if (index < 0 || index >= MAX_POSITIONS) continue
      kept.set(index, value)
      length = Math.max(length, index + 1)
    }
    if (length > this.#left) return []
    this.#left -= length
    const list = Array<T | null>(length).fill(null)
    for (const [index, value] of kept) list[index] = value
    return list
  }
}

/** The cached texts of a series' part, such as `c:val` or `c:tx`. */
export function cachePoints(container: XNode | undefined, room: PositionRoom): (string | null)[] {
  const cache = container && cacheOf(container)
  if (!cache) return []
  const points = findChildren(cache, 'c:pt').flatMap(point => {
    const index = integerOf(attrsOf(point)['idx'])
    return index === undefined ? [] : [[index, textOf(findChild(point, 'c:v') ?? {})] as const]
  })
  return room.place(points, integerOf(attrsOf(findChild(cache, 'c:ptCount') ?? {})['val']))
}

export function cacheNumbers(container: XNode | undefined, room: PositionRoom): (number | null)[] {
  return cachePoints(container, room).map(numberOf)
}

/** Labels of the points: dates and x values are shown as numbers are read, everything else as cached. */
export function cacheCategories(container: XNode, room: PositionRoom): string[] {
  const texts = cachePoints(container, room).map(text => text ?? '')
  const formatCode = catFormatCode(container)
  if (formatCode !== undefined && isDateFormat(formatCode)) return texts.map(text => serialDateText(text) ?? text)
  if (nameOf(container) !== 'c:xVal') return texts
  return texts.map(text => {
    const number = numberOf(text)
    return number === null ? text : String(Math.round(number * 10_000) / 10_000)
  })
}

export function numberOf(text: string | null): number | null {
  const number = text !== null && DECIMAL.test(text) ? Number(text) : Infinity
  return Number.isFinite(number) ? number : null
}

function cacheOf(container: XNode): XNode | undefined {
  const reference = findChild(container, 'c:strRef') ?? findChild(container, 'c:numRef')
  if (reference) return findChild(reference, 'c:strCache') ?? findChild(reference, 'c:numCache')
  return findChild(container, 'c:strLit') ?? findChild(container, 'c:numLit')
}

function catFormatCode(container: XNode): string | undefined {
  const reference = findChild(container, 'c:numRef')
  const cache = reference ? findChild(reference, 'c:numCache') : findChild(container, 'c:numLit')
  const formatCode = cache && findChild(cache, 'c:formatCode')
  return formatCode && textOf(formatCode)
}

/** Letters in brackets ("[Red]"), in quotes and after the marks for literal, padding and filling say nothing of dates. */
function isDateFormat(formatCode: string): boolean {
  return /[dy]/i.test(formatCode.replace(/"[^"]*"?|\[[^\]]*\]|[\\_*]./gs, ''))
}

/** A serial day as month/day/year. */
function serialDateText(text: string): string | undefined {
  const serial = numberOf(text)
  if (serial === null || serial <= 0 || serial > 80_000) return undefined
  const date = new Date(chartTimeOfSerial(Math.round(serial)))
  return `${date.getUTCMonth() + 1}/${date.getUTCDate()}/${date.getUTCFullYear()}`
}
