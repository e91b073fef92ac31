// What the user has selected: characters from one page to another, as boxes on the pages and as a text without the page's line ends.

import type { Box, PageText, TextRange } from '../engine/messages'
import { inverse, mapPoint } from '../engine/places'

export interface TextPlace {
  page: number
  /** Before this code unit of the page's text. */
  at: number
}

export interface TextSelection {
  anchor: TextPlace
  head: TextPlace
  /** Where a word or a line was clicked whose page has changed, and its new words are not read yet. */
  clicked?: { x: number; y: number; clicks: number }
}

/** The same letters once the user's changes to a page are among its words. */
function placeAfter(before: string, after: string, { page, at }: TextPlace): TextPlace {
  const most = Math.min(before.length, after.length)
  let same = 0
  while (same < most && before.at(-1 - same) === after.at(-1 - same)) same++
  const isBehind = at >= before.length - same
  return { page, at: isBehind ? at + after.length - before.length : Math.min(at, after.length) }
}

/** The same words, or those that the user has clicked, once his changes to a page are among its words. */
export function selectionAfter(before: PageText, after: PageText, page: number, selection: TextSelection): TextSelection {
  const { anchor, head, clicked } = selection
  if (clicked && anchor.page === page) return clickedText(after, page, clicked) ?? selection
  const move = (place: TextPlace): TextPlace => (place.page === page ? placeAfter(before.text, after.text, place) : place)
  return { anchor: move(anchor), head: move(head) }
}

/** Two clicks take a word, three a line. */
export function clickedText(text: PageText, page: number, { x, y, clicks }: Required<TextSelection>['clicked']): TextSelection | undefined {
  const at = placeNear(text, x, y)
  if (at === undefined) return undefined
  const [start, end] = (clicks === 2 ? wordAround : lineAround)(text, at)
  return { anchor: { page, at: start }, head: { page, at: end } }
}

/** Farther off, nothing tells that a point belongs to the same column. */
const NEXT_LINE_PT = 18
const LINE_END = /[\r\n]/
const DIVIDES_WORD = /[\u0002\u00ad\ufffe]$/
/** PDFium does not always give a line end behind its mark for a hyphen. */
const LINES = /[^\r\n\u0002\ufffe]*[\u0002\ufffe]|[^\r\n\u0002\ufffe]+/g
const LAST_PART = /[\p{L}\p{N}-]+$/u
const FIRST_PART = /^[\p{L}\p{N}]+/u
/** A word, a number or a name that goes on in the next line, hyphen and all. */
export const GOES_ON = /[\p{L}\p{N}][-–]$/u
const WORD = /[\p{L}\p{N}_'’]/u
/** A line that ends this far before the longest one ends a paragraph. */
const SHORT_LINE = 0.82
/** From one line to the next: of a line's height, and of what is usual there. */
const PARAGRAPH_GAP = { ofHeight: 1.9, ofUsual: 1.25 }
/** Between the cells of a row, of the usual letter's width: more than a blank, also where all letters are as wide. */
const CELL_GAP = 1.3
const BULLET = /^[•·▪◦‣–]\s/
const ENDS_SENTENCE = /[.;:!?]["'”’»)]*\s*$/
/** "2.", "3.1", "a)" or "(iv)". */
const CLAUSE_NUMBER = /^(?:\(?(?:\d{1,3}|[a-z]|[ivx]{1,5})[.)]|\d{1,3}(?:\.\d{1,3})+\.?)\s/i

/** What of it lies on the page; nothing on pages outside of it. `order` holds the pages as they are shown. */
export function rangeOn({ anchor, head }: TextSelection, page: number, order: readonly number[]): TextRange | undefined {
  const [place, from, to] = [page, anchor.page, head.page].map(shown => order.indexOf(shown)) as [number, number, number]
  if (place < Math.min(from, to) || place > Math.max(from, to) || Math.min(from, to) < 0) return undefined
  const [first, last] = from < to || (from === to && anchor.at <= head.at) ? [anchor, head] : [head, anchor]
  const start = page === first.page ? first.at : 0
  const end = page === last.page ? last.at : Infinity
  return end > start ? { page, start, end } : undefined
}

/** The character edge next to a point of the page. Nothing on a page without text. */
export function placeNear(page: PageText, ...point: readonly [x: number, y: number]): number | undefined {
  const { text, boxes } = page
  const [x, y] = straight(page, point)
  let [nearest, least] = [-1, Infinity]
  /** Above or below the point. */
  let [inColumn, leastDown] = [-1, NEXT_LINE_PT]
  for (let at = 0; at < text.length; at++) {
    if (LINE_END.test(text[at]!)) continue
    const [left, top, right, bottom] = boxAt(boxes, at)
    const [across, down] = [Math.max(left - x, 0, x - right), Math.max(top - y, 0, y - bottom)]
    // The line comes first: beside it, its end is meant.
    const distance = across + down * 20
    if (distance < least) [nearest, least] = [at, distance]
    if (across === 0 && down < leastDown) [inColumn, leastDown] = [at, down]
  }
  if (nearest < 0) return undefined
  const found = inColumn >= 0 && isBesideColumn(page, nearest, inColumn) ? inColumn : nearest
  const [left, , right] = boxAt(boxes, found)
  return x > (left + right) / 2 ? found + 1 : found
}

/** Between two paragraphs of a column, the line of the next column is no nearer. */
function isBesideColumn(page: PageText, letter: number, inColumn: number): boolean {
  const [start, end] = lineAround(page, inColumn)
  const [left, , right] = boxAt(page.boxes, letter)
  return right < boxAt(page.boxes, start)[0] || left > boxAt(page.boxes, end - 1)[2]
}

export function isOnText(page: PageText, ...point: readonly [x: number, y: number]): boolean {
  const { text, boxes } = page
  const [x, y] = straight(page, point)
  for (let at = 0; at < text.length; at++) {
    const [left, top, right, bottom] = boxAt(boxes, at)
    if (x >= left - 2 && x <= right + 2 && y >= top && y <= bottom) return true
  }
  return false
}

function straight({ askew }: PageText, point: readonly [x: number, y: number]): readonly [x: number, y: number] {
  return askew ? mapPoint(inverse(askew), point) : point
}

export function wordAround({ text }: PageText, at: number): [start: number, end: number] {
  let [start, end] = [at, at]
  while (start > 0 && WORD.test(text[start - 1]!)) start--
  while (end < text.length && WORD.test(text[end]!)) end++
  return start === end ? [at, Math.min(at + 1, text.length)] : [start, end]
}

export function lineAround({ text }: PageText, at: number): [start: number, end: number] {
  let [start, end] = [at, at]
  while (start > 0 && !LINE_END.test(text[start - 1]!)) start--
  while (end < text.length && !LINE_END.test(text[end]!)) end++
  return [start, end]
}

/** The character edge next to `x` on the line around `at`. */
export function lineEdgeNear(page: PageText, at: number, x: number): number {
  const [start, end] = lineAround(page, at)
  const edges = Array.from({ length: end - start }, (_, letter) => page.boxes[(start + letter) * 4]!)
  const next = edges.findIndex((left, letter) => (left + page.boxes[(start + letter) * 4 + 2]!) / 2 > x)
  return next < 0 ? end : start + next
}

/** One for each piece of a line. */
export function boxesOf({ text, boxes }: PageText, { start, end }: Pick<TextRange, 'start' | 'end'>): Box[] {
  const lines: [number, number, number, number][] = []
  let line: [number, number, number, number] | undefined
  for (let at = start; at < Math.min(end, text.length); at++) {
    if (LINE_END.test(text[at]!)) {
      line = undefined
      continue
    }
    const [left, top, right, bottom] = boxAt(boxes, at)
    if (right <= left || bottom <= top) continue
    const height = bottom - top
    const isSameLine = line && Math.min(line[3], bottom) - Math.max(line[1], top) > height / 2 && left - line[2] < height * 3
    if (!line || !isSameLine) lines.push((line = [left, top, right, bottom]))
    else {
      line[0] = Math.min(line[0], left)
      line[1] = Math.min(line[1], top)
      line[2] = Math.max(line[2], right)
      line[3] = Math.max(line[3], bottom)
    }
  }
  return lines
}

/** Words that were divided are whole again, and only paragraphs end lines. */
export function cleanText(page: PageText, range?: Pick<TextRange, 'start' | 'end'>): string {
  return joinLines(readLines(page, range), page.text)
}

/** Also those of several pages: a sentence goes on over their end. What is written `around` tells which hyphens belong to a word. */
export function joinLines(lines: readonly ReadLine[], around = lines.map(({ text }) => text).join('\n')): string {
  let clean = ''
  lines.forEach(({ text, isShort, isRow, gapBelow }, at) => {
    const next = lines[at + 1]
    if (DIVIDES_WORD.test(text)) {
      clean += text.slice(0, -1) + (next && isCompound(text.slice(0, -1), next.text, around) ? '-' : '')
      return
    }
    clean += text.trimEnd()
    if (!next) return
    const endsSentence = ENDS_SENTENCE.test(text)
    const isParted = gapBelow === 'wide' || (gapBelow === 'page' && endsSentence)
    const endsThere =
      isParted || isShort || isRow || next.isRow || BULLET.test(next.text) || (endsSentence && CLAUSE_NUMBER.test(next.text))
    clean += endsThere ? '\n' : GOES_ON.test(text) ? '' : ' '
  })
  return clean
}

function isCompound(before: string, after: string, around: string): boolean {
  const [last, first] = [LAST_PART.exec(before)?.[0], FIRST_PART.exec(after)?.[0]]
  return last !== undefined && first !== undefined && around.toLowerCase().includes(`${last}-${first}`.toLowerCase())
}

export interface ReadLine {
  text: string
  /** The line ends before the page's other ones. */
  isShort: boolean
  /** Of a table: its parts stand far from each other. */
  isRow: boolean
  /** "page": it is the last one there. */
  gapBelow: 'usual' | 'wide' | 'page'
}

/** Without those that begin at `leftOut`. */
export function readLines(
  page: PageText,
  { start, end }: Pick<TextRange, 'start' | 'end'> = { start: 0, end: Infinity },
  leftOut?: ReadonlySet<number>,
): ReadLine[] {
  const lines = [...page.text.slice(start, end).matchAll(LINES)].flatMap(({ 0: text, index }) => {
    // Maybe only the end of the first line is wanted, but it is as long as it is.
    const [first] = index === 0 ? lineAround(page, start) : [start + index]
    if (leftOut?.has(first)) return []
    const boxes = boxesOf(page, { start: first, end: start + index + text.length })
    const [left, right] = [Math.min(...boxes.map(box => box[0])), Math.max(...boxes.map(box => box[2]))]
    // A number may stand far before its clause.
    const isRow = boxes.length > 1 && !BULLET.test(text) && !CLAUSE_NUMBER.test(text)
    const words = isRow ? withTabs(page, start + index, text) : text
    return [{ text: words, isRow, width: right - left, top: boxes[0]?.[1] ?? 0, height: boxes[0] ? boxes[0][3] - boxes[0][1] : Infinity }]
  })
  const widest = Math.max(...lines.map(({ width }) => width))
  const leadings = lines.slice(1).map(({ top }, at) => top - lines[at]!.top)
  const downwards = leadings.filter(leading => leading > 0).toSorted((one, other) => one - other)
  const usual = downwards[Math.floor((downwards.length - 1) / 2)] ?? 0
  return lines.map(({ text, isRow, width, height }, at) => {
    const leading = leadings[at]
    const isWide = leading !== undefined && (Math.abs(leading) > height * PARAGRAPH_GAP.ofHeight || leading > usual * PARAGRAPH_GAP.ofUsual)
    return { text, isRow, isShort: width < widest * SHORT_LINE, gapBelow: leading === undefined ? 'page' : isWide ? 'wide' : 'usual' }
  })
}

/** As workbooks take the cells of a row, and documents the parts of a line. */
function withTabs({ boxes }: PageText, start: number, line: string): string {
  const letters = Array.from({ length: line.length }, (_, at) => boxAt(boxes, start + at)).map(([left, , right], at) => ({
    text: line[at]!,
    left,
    right,
    isSeen: right > left && line[at] !== ' ',
  }))
  const seen = letters.filter(({ isSeen }) => isSeen)
  const usual = seen.reduce((sum, { left, right }) => sum + right - left, 0) / seen.length
  let words = ''
  let end = Infinity
  for (const { text, left, right, isSeen } of letters) {
    if (isSeen && left - end > usual * CELL_GAP) words = `${words.trimEnd()}\t`
    if (isSeen) end = right
    words += text
  }
  return words
}

function boxAt(boxes: Float32Array, at: number): Box {
  return [boxes[at * 4]!, boxes[at * 4 + 1]!, boxes[at * 4 + 2]!, boxes[at * 4 + 3]!]
}
