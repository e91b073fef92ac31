// Where the pieces of a replaced text go: all of it anew, or the new words between objects that stay.

import { median } from '../../layout/measures'
import type { ObjectMatrix } from '../../pdfium'
import type { PdfPoint } from '../channels'
import { segmentLine, type Advance, type CharStyle, type CharStyles, type RgbColor, type StyleSegment } from './char-styles'
import { BLANK } from './fold-text'
import type { KeepEntry } from './keep-plan'
import type { PageTextObject } from './text-objects'

/** How the lines of a text lie. */
export interface Lines {
  text: string
  styles: CharStyles | undefined
  /** The matrix of the first line: its baseline begins at e and f. */
  matrix: ObjectMatrix
  /** From one baseline to the next, and how far each line begins from the first one's start. */
  height: number
  offsets: readonly number[]
  /** To which each line is stretched, in points; 0 or nothing for those that end with their words. */
  widths: readonly number[]
}

/** A new object. */
export interface Piece {
  text: string
  style: CharStyle | undefined
  at: PdfPoint
  /** The object that it follows, when some stay. */
  after?: PageTextObject
}

export interface Move {
  object: PageTextObject
  by: PdfPoint
  color?: RgbColor
}

/** A share of a blank: words in a font that is wider than the old one come closer to each other. */
const MOST_SQUEEZED = 1 / 3
/** Of blanks, or of the line's other gaps: what begins so far behind a number or a bullet begins where the text of its neighbours does. */
const WIDE_GAP = 1.5
/** Of blanks: no two words of a stretched line are so far apart. */
const COLUMN_GAP = 4
/** Of blanks: two words that are as close are pieces of one. */
const LEAST_GAP = 0.3
/** A blank of a font that has none, as a share of its size. */
export const BLANK_WIDTH = 0.28

/** Along the text's own axes, so that turned text stays turned. */
export function layAnew({ text, styles, matrix, height, offsets }: Lines, advance: Advance): Piece[] {
  let start = 0
  const length = Math.hypot(matrix.a, matrix.b)
  return text.split('\n').flatMap((line, number) => {
    const lineStyles = styles?.slice(start, start + line.length)
    start += line.length + 1
    if (line === '') return []
    const drop = number * height
    // Offsets are points, and not enlarged with the text.
    const offset = (offsets[number] ?? 0) / length
    return segmentLine(line, lineStyles, advance).map(({ text: words, style, xPt }): Piece => ({
      text: words,
      style,
      at: [matrix.e + matrix.a * (offset + xPt) - matrix.c * drop, matrix.f + matrix.b * (offset + xPt) - matrix.d * drop],
    }))
  })
}

/** For text that is upright. Nothing when a width is not known or an object would have no place. */
export function layAround(lines: Lines, kept: readonly KeepEntry[], advance: Advance): { pieces: Piece[]; moves: Move[] } | undefined {
  const pieces: Piece[] = []
  const moves: Move[] = []
  let start = 0
  for (const [number, line] of lines.text.split('\n').entries()) {
    const place = { start, end: start + line.length, number, after: moves.at(-1)?.object }
    const laid = layLine(lines, place, kept.slice(moves.length), advance)
    if (!laid) return undefined
    const blank = (advance(' ', lines.styles?.[start]) ?? 0) * lines.matrix.a
    const missing = (lines.widths[number] || laid.width) - laid.width
    const gap = Math.max(missing / Math.max(1, laid.gaps), -MOST_SQUEEZED * blank)
    const stretched = ([x, y]: PdfPoint, gaps: number): PdfPoint => [x + gaps * gap, y]
    pieces.push(...laid.pieces.map(({ what, gaps }) => ({ ...what, at: stretched(what.at, gaps) })))
    moves.push(...laid.moves.map(({ what, gaps }) => ({ ...what, by: stretched(what.by, gaps) })))
    start = place.end + 1
  }
  return moves.length === kept.length ? { pieces, moves } : undefined
}

interface LinePlace {
  /** In the text. */
  start: number
  end: number
  number: number
  /** The last object that stays before this line. */
  after: PageTextObject | undefined
}

interface LaidLine {
  pieces: Laid<Piece>[]
  moves: Laid<Move>[]
  width: number
  /** Between words that can move apart. */
  gaps: number
}

interface Laid<What> {
  what: What
  /** The gaps of the line that lie before it. */
  gaps: number
}

/** As wide as its words are. */
function layLine(
  { text, styles, matrix, height, offsets, widths }: Lines,
  { start, end, number, after }: LinePlace,
  kept: readonly KeepEntry[],
  advance: Advance,
): LaidLine | undefined {
  const pieces: Laid<Piece>[] = []
  const moves: Laid<Move>[] = []
  const isStretched = Boolean(widths[number])
  const baseline = matrix.f - number * height * matrix.d
  const left = matrix.e + (offsets[number] ?? 0)
  let [x, gaps] = [left, 0]
  let previous: { entry: KeepEntry; x: number } | undefined
  /** Of what is laid so far, without the blanks behind it. */
  let wordsEnd = left
  // Between words: pages may draw letter by letter.
  const usualGap = median(
    kept.flatMap(({ gapBefore = 0, startK }) => (gapBefore > 0 && BLANK.test(text[startK - 1] ?? '') ? gapBefore : [])),
  )
  const blankAt = (at: number): number => (advance(' ', styles?.[at]) ?? 0) * matrix.a
  for (let at = start; at < end;) {
    const entry = kept[moves.length]
    if (entry?.startK === at) {
      const { src, place, color } = entry
      const isAfterBlank = at > start && BLANK.test(text[at - 1]!)
      // What comes first stays, to the last digit.
      if (entry.isFirst && pieces.length === 0 && !offsets[number]) x = place.x
      else if (previous && !isAfterBlank) x = previous.x + previous.entry.place.width + (entry.gapBefore ?? 0)
      // In a stretched line all gaps are alike.
      else if (isAfterBlank && !isStretched) x = placeBehind(entry, wordsEnd, blankAt(at))
      moves.push({ what: { object: src, by: [x - place.x, baseline + place.rise - place.y], ...(color && { color }) }, gaps })
      previous = { entry, x }
      x += place.width
      wordsEnd = x
      at = entry.endK
      continue
    }
    const to = Math.min(entry?.startK ?? end, end)
    if (to <= at) return undefined
    const isAfterObject = kept[moves.length - 1]?.endK === at
    const least = isStretched ? WIDE_GAP * Math.max(usualGap, blankAt(at)) : LEAST_GAP * blankAt(at)
    const indent = previous && isAfterObject && BLANK.test(text[at]!) ? indentAfter(previous.entry, least) : undefined
    if (indent !== undefined) {
      x = previous!.x + indent
      if (BLANK.test(text.slice(at, to))) {
        at = to
        continue
      }
    }
    const [gap, last] = oneGap(text, at, to, isAfterObject, entry?.startK === to)
    const from = indent === undefined ? gap : Math.min(last - 1, gap + text.slice(gap, last).search(/\S|$/))
    const words = layWords(text.slice(from, last), styles?.slice(from, last), isStretched, advance)
    if (!words) return undefined
    const follows = moves.at(-1)?.what.object ?? after
    for (const { what, gaps: before } of words.segments) {
      const place: PdfPoint = [x + what.xPt * matrix.a, baseline]
      pieces.push({ what: { text: what.text, style: what.style, at: place, ...(follows && { after: follows }) }, gaps: gaps + before })
    }
    if (words.segments.length > 0) {
      previous = undefined
      wordsEnd = x + words.inkPt * matrix.a
    }
    x += words.widthPt * matrix.a
    gaps += words.gaps
    at = to
  }
  return { pieces, moves, width: x - left, gaps }
}

interface LaidWords {
  segments: Laid<StyleSegment>[]
  widthPt: number
  /** Without the blanks at its end. */
  inkPt: number
  gaps: number
}

/** In one piece, unless they can move apart. Nothing when a width is not known. */
function layWords(text: string, styles: CharStyles | undefined, canMoveApart: boolean, advance: Advance): LaidWords | undefined {
  const segments: Laid<StyleSegment>[] = []
  let [at, widthPt, inkPt, gaps] = [0, 0, 0, 0]
  for (const word of canMoveApart ? text.match(/\s+|\S+\s*/g)! : [text]) {
    for (const segment of segmentLine(word, styles?.slice(at, at + word.length), advance)) {
      if (!BLANK.test(segment.text)) segments.push({ what: { ...segment, xPt: widthPt + segment.xPt }, gaps })
    }
    for (const character of word) {
      const width = advance(character, styles?.[at])
      if (width === undefined) return undefined
      widthPt += width
      if (!BLANK.test(character)) inkPt = widthPt
      at += character.length
    }
    gaps += word.match(/\s+/g)?.length ?? 0
  }
  return { segments, widthPt, inkPt, gaps }
}

/** Objects bring the blanks beside them: of those between an object and the next words, one is left. */
function oneGap(text: string, from: number, to: number, isAfterObject: boolean, isBeforeObject: boolean): [from: number, to: number] {
  const words = text.slice(from, to)
  const first = isAfterObject ? from + Math.max(0, words.length - words.trimStart().length - 1) : from
  const last = isBeforeObject ? to - Math.max(0, words.length - words.trimEnd().length - 1) : to
  return [first, Math.max(first + 1, last)]
}

/** Nothing where the words after an object simply went on. */
function indentAfter({ place, toNext = 0 }: KeepEntry, least: number): number | undefined {
  return toNext - place.width > least ? toNext : undefined
}

/** An object keeps its gap to the words before it. Behind one as wide as between columns, it stays where it is while there is room. */
function placeBehind({ place, gapBefore = 0 }: KeepEntry, wordsEnd: number, blank: number): number {
  if (gapBefore > COLUMN_GAP * blank) return Math.max(place.x, wordsEnd + blank)
  return wordsEnd + (gapBefore > LEAST_GAP * blank ? gapBefore : blank)
}
