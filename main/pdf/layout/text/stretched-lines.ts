// Lines of few words that are stretched to the edge of their column: where the writer has ended a line of a justified paragraph, and in narrow
// columns. Their words stand as far apart as cells.

import { approxEq, growRect } from '../measures'
import type { ExtractedChar, RawLine } from '../records'
import { isSpaceCode, isVisibleCode } from './char-classes'
import { charGap } from './words'

const SAME_EDGE_PT = 1
const WIDE_GAP_EMS = 0.9
const SAME_GAP_EMS = 0.1
const BLANK_EMS = 0.25
/** A word that would nearly have fitted. */
const SPARE_EMS = 1
const PROSE_MIN_WORDS = 4
const PROSE_MIN_LINES = 3
const SURE_MIN_WORDS = 3
const MAX_PITCH_EMS = 1.7
const SENTENCE_END = /[.:;!?]$/

interface Line {
  raw: RawLine
  /** Without the spaces between them. */
  words: ExtractedChar[][]
  /** By the advance of the letters, whose ink may begin a little later. */
  x0: number
  x1: number
  em: number
}

/** Where the writer has ended such a line, its words come together, as in any other line that ends early. */
export function settleStretchedLines(raws: RawLine[]): RawLine[] {
  const lines = raws.map(lineOf)
  if (!lines.some(isWide)) return raws
  // The rows of a table may be as even as stretched lines, but then all of them are.
  const prose = lines.filter(line => line.words.length >= PROSE_MIN_WORDS && Math.max(...gapsOf(line)) <= WIDE_GAP_EMS * line.em)
  const isFull = (line: Line): boolean =>
    prose.filter(({ x0, x1 }) => approxEq(x0, line.x0, SAME_EDGE_PT) && approxEq(x1, line.x1, SAME_EDGE_PT)).length >= PROSE_MIN_LINES
  const isSure = (line: Line | undefined): boolean =>
    line !== undefined && line.words.length >= SURE_MIN_WORDS && isWide(line) && isFull(line)
  return lines.map((line, at) => {
    const [above, below] = [lines[at - 1], lines[at + 1]]
    // Two words may also be two cells: there the lines above and below tell.
    const isBetween = (above && isFull(above) && isProse(above)) || isSure(above) || isSure(below)
    if (!isWide(line) || !isFull(line) || !(isSure(line) || isBetween)) return line.raw
    return below && goesOn(line, below) ? { ...line.raw, isStretched: true } : closed(line)
  })
}

function lineOf(raw: RawLine): Line {
  const words: ExtractedChar[][] = []
  let isApart = true
  for (const char of raw.chars) {
    if (isSpaceCode(char.code)) isApart = true
    if (!isVisibleCode(char.code)) continue
    if (isApart) words.push([char])
    else words.at(-1)!.push(char)
    isApart = false
  }
  const [first, last] = [words[0]![0]!, words.at(-1)!.at(-1)!]
  return { raw, words, x0: first.looseBox.x0, x1: last.looseBox.x1, em: first.fontSize }
}

function gapsOf({ words }: Line): number[] {
  return words.slice(1).map((word, index) => charGap(words[index]!.at(-1)!, word[0]!))
}

function isWide(line: Line): boolean {
  const [gaps, em] = [gapsOf(line), line.em]
  return gaps.length > 0 && Math.min(...gaps) > WIDE_GAP_EMS * em && Math.max(...gaps) - Math.min(...gaps) <= SAME_GAP_EMS * em
}

function isProse({ words }: Line): boolean {
  return words.length >= PROSE_MIN_WORDS && !SENTENCE_END.test(words.at(-1)!.at(-1)!.text)
}

/** Whether the first word of the next line had no room any more. */
function goesOn(line: Line, next: Line): boolean {
  const pitch = line.raw.baseline - next.raw.baseline
  if (pitch <= 0 || pitch > MAX_PITCH_EMS * line.em) return false
  const width = [...line.words, next.words[0]!].reduce((sum, word) => sum + widthOf(word) + BLANK_EMS * line.em, 0)
  return width > line.x1 - line.x0 - SPARE_EMS * line.em
}

function widthOf(word: readonly ExtractedChar[]): number {
  return word.at(-1)!.looseBox.x1 - word[0]!.looseBox.x0
}

function closed({ raw, words, em }: Line): RawLine {
  let at = words[0]![0]!.looseBox.x0
  const chars = words.flatMap((word, index) => {
    const back = word[0]!.looseBox.x0 - at
    const moved = word.map(char => movedBack(char, back))
    const end = moved.at(-1)!
    at = end.looseBox.x1 + BLANK_EMS * em
    if (index === words.length - 1) return moved
    const box = { ...end.looseBox, x0: end.looseBox.x1, x1: at }
    return [...moved, { ...end, code: 32, text: ' ', isHyphen: false, originX: box.x0, box, looseBox: box }]
  })
  const box = { ...chars[0]!.box }
  for (const char of chars) if (isVisibleCode(char.code)) growRect(box, char.box)
  return { ...raw, chars, box }
}

function movedBack(char: ExtractedChar, by: number): ExtractedChar {
  const { box, looseBox, originX } = char
  return {
    ...char,
    originX: originX - by,
    box: { ...box, x0: box.x0 - by, x1: box.x1 - by },
    looseBox: { ...looseBox, x0: looseBox.x0 - by, x1: looseBox.x1 - by },
  }
}
