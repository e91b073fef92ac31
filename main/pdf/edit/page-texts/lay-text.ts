// Where the pieces of a replaced text go: all of it anew, or the new words between objects that stay.

import type { ObjectMatrix } from '../../pdfium'
import type { PdfPoint } from '../channels'
import { segmentLine, type Advance, type CharStyle, type CharStyles, type RgbColor } from './char-styles'
import { BLANK } from './fold-text'
import type { KeepEntry } from './keep-plan'
import type { PageTextObject } from './text-objects'

/** How the lines of a text lie. */
export interface Lines {
  text: string
  styles: CharStyles | undefined
  /** Of the first line: its baseline begins at e and f. */
  matrix: ObjectMatrix
  /** From one baseline to the next, and how far each line begins from the first one's start. */
  height: number
  offsets: readonly number[]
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

/** Where two objects of a line have the same baseline. */
const SAME_BASELINE_PT = 0.5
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
  const { text, styles, matrix, height, offsets } = lines
  const pieces: Piece[] = []
  const moves: Move[] = []
  let start = 0
  for (const [number, line] of text.split('\n').entries()) {
    const end = start + line.length
    const baseline = matrix.f - number * height * matrix.d
    let x = matrix.e + (offsets[number] ?? 0)
    let previous: { entry: KeepEntry; x: number } | undefined
    for (let at = start; at < end;) {
      const entry = kept[moves.length]
      if (entry?.startK === at) {
        const { src, place, color } = entry
        // The page's own gap between two neighbours.
        if (previous && areNeighbours(previous.entry, entry, text)) x = previous.x + place.x - previous.entry.place.x
        moves.push({ object: src, by: [x - place.x, baseline + place.rise - place.y], ...(color && { color }) })
        previous = { entry, x }
        x += place.width
        at = entry.endK
        continue
      }
      const to = Math.min(entry?.startK ?? end, end)
      if (to <= at) return undefined
      const words = text.slice(at, to)
      if (!BLANK.test(words)) {
        const after = moves.at(-1)?.object
        for (const segment of segmentLine(words, styles?.slice(at, to), advance)) {
          if (BLANK.test(segment.text)) continue
          pieces.push({ text: segment.text, style: segment.style, at: [x + segment.xPt * matrix.a, baseline], ...(after && { after }) })
        }
        previous = undefined
      }
      let place = at
      for (const character of words) {
        const width = advance(character, styles?.[place])
        if (width === undefined) return undefined
        x += width * matrix.a
        place += character.length
      }
      at = to
    }
    start = end + 1
  }
  return moves.length === kept.length ? { pieces, moves } : undefined
}

function areNeighbours(one: KeepEntry, next: KeepEntry, text: string): boolean {
  const isSameLine = Math.abs(one.place.y - one.place.rise - (next.place.y - next.place.rise)) < SAME_BASELINE_PT
  return isSameLine && next.place.x > one.place.x && BLANK.test(text.slice(one.endK, next.startK))
}
