// The letters of a scan, where a program for text recognition has seen them.

import type { OcrChar, OcrLine } from '../../ocr'
import { isEastAsianScript, rectHeight, rectWidth, scriptOf, sum, type Rect } from '../measures'
import type { ExtractedChar } from '../records'

/** A share of a line's height. */
const FONT_SIZE_SHARE_CJK = 0.9
const FONT_SIZE_SHARE_LATIN = 0.72
const OCR_FONT_CJK = 'SimSun'
const OCR_FONT_LATIN = 'Times New Roman'
/** In font sizes, from the baseline. */
const INK_DESCENT = 0.21
const INK_ASCENT = 0.72
const LOOSE_DESCENT = 0.25
const LOOSE_ASCENT = 0.95
const MIN_WORD_WIDTH = 0.2

/**
 * Scales the line's box from shares of the page to points, counted up from the bottom, and sets
 * all its letters on one baseline. A box without width or height gives no letters, nor does one so
 * low that its font size rounds to 0.
 */
export function charsOfLine(line: OcrLine, widthPt: number, heightPt: number): ExtractedChar[] {
  const toPage = ({ x0, y0, x1, y1 }: Rect): Rect => ({ x0: x0 * widthPt, y0: y0 * heightPt, x1: x1 * widthPt, y1: y1 * heightPt })
  const box = toPage(line.box)
  // Decided once for the whole line: at half or more East Asian letters, the others take that font
  // and size too.
  const isCjk = eastAsianShare(line.text) >= 0.5
  const height = rectHeight(box)
  const fontSize = Math.round(height * (isCjk ? FONT_SIZE_SHARE_CJK : FONT_SIZE_SHARE_LATIN) * 2) / 2
  if (height <= 0 || rectWidth(box) <= 0 || fontSize <= 0) return []
  // The ink stands in the middle of the line's box.
  const baseline = box.y0 + (height - (INK_DESCENT + INK_ASCENT) * fontSize) / 2 + INK_DESCENT * fontSize
  // Split by code points, so a letter made of two UTF-16 units counts once. The engine's places
  // are used only if their number is the same.
  const letters = Array.from(line.text)
  return wordsOf(letters, line.chars, box, toPage, fontSize).flatMap(({ text, x0, x1 }) =>
    spread(text, x0, x1).map(placed => synthChar(placed.text, placed.x0, placed.x1, baseline, fontSize, isCjk)),
  )
}

/**
 * A word, or the single space between two; the ends are in points.
 */
interface Stretch {
  text: string[]
  x0: number
  x1: number
}

/** Where the engine knows the places of letters, words keep theirs; else the line is one stretch. */
function wordsOf(letters: string[], chars: OcrChar[] = [], box: Rect, toPage: (box: Rect) => Rect, fontSize: number): Stretch[] {
  const isBlank = (letter: string) => letter.trim() === ''
  // One letter without a width is enough to give up the places of the whole line. Blanks need
  // none.
  const hasPlaces = chars.length === letters.length && letters.every((letter, index) => isBlank(letter) || rectWidth(chars[index]!.box) > 0)
  if (!hasPlaces) return [{ text: letters, x0: box.x0, x1: box.x1 }]
  const stretches: Stretch[] = []
  // The right end of the last word. No later word starts before it, even where the engine's boxes
  // overlap.
  let cursor = box.x0
  for (let from = 0; from < letters.length; from++) {
    if (isBlank(letters[from]!)) continue
    const blank = letters.findIndex((letter, index) => index > from && isBlank(letter))
    const to = blank < 0 ? letters.length : blank
    const x0 = Math.max(cursor, toPage(chars[from]!.box).x0)
    // At least a fifth of the font size wide: at size 10, a word from 50 reaches 52 or more.
    const x1 = Math.max(x0 + MIN_WORD_WIDTH * fontSize, toPage(chars[to - 1]!.box).x1)
    // Blanks in a row become one space that fills the gap.
    if (from > 0 && x0 > cursor) stretches.push({ text: [' '], x0: cursor, x1: x0 })
    stretches.push({ text: letters.slice(from, to), x0, x1 })
    cursor = x1
    // The blank itself is passed by the loop's own step.
    from = to
  }
  return stretches
}

/** Shares the width by how wide letters usually are. */
function spread(letters: readonly string[], x0: number, x1: number): { text: string; x0: number; x1: number }[] {
  const weights = letters.map(letter => advanceWeight(letter.codePointAt(0)!))
  // "A1," weighs 0.6 + 0.6 + 0.3 = 1.5, so over 15 points its letters get 6, 6 and 3.
  const unit = (x1 - x0) / sum(weights)
  let from = x0
  return letters.map((letter, index) => {
    const to = from + weights[index]! * unit
    const placed = { text: letter.trim() === '' ? ' ' : letter, x0: from, x1: to }
    from = to
    return placed
  })
}

function advanceWeight(code: number): number {
  const letter = String.fromCodePoint(code)
  if (isEastAsianScript(scriptOf(code))) return 1
  if (/\s/.test(letter)) return 0.4
  if (/[0-9A-Z]/.test(letter)) return 0.6
  return /[.,:;!'"|()[\]{}]/.test(letter) ? 0.3 : 0.5
}

/**
 * Blanks do not count. Text of nothing else has a share of 0 and passes for Latin.
 */
function eastAsianShare(text: string): number {
  const letters = Array.from(text).filter(letter => letter.trim() !== '')
  return letters.filter(letter => isEastAsianScript(scriptOf(letter.codePointAt(0)!))).length / Math.max(1, letters.length)
}

/**
 * Letters of a line must share exactly the same `originY`, for setBoldWords tells lines apart by
 * it. It also raises the weight of 400 where strokes are thick.
 */
function synthChar(text: string, x0: number, x1: number, baseline: number, fontSize: number, isCjk: boolean): ExtractedChar {
  const code = text.codePointAt(0)!
  return {
    code,
    text,
    box: { x0, y0: baseline - INK_DESCENT * fontSize, x1, y1: baseline + INK_ASCENT * fontSize },
    looseBox: { x0, y0: baseline - LOOSE_DESCENT * fontSize, x1, y1: baseline + LOOSE_ASCENT * fontSize },
    originX: x0,
    originY: baseline,
    angle: 0,
    hscale: 1,
    fontSize,
    fontWeight: 400,
    fontFamily: isCjk ? OCR_FONT_CJK : OCR_FONT_LATIN,
    italic: false,
    color: '000000',
    isGenerated: false,
    isHyphen: false,
    script: scriptOf(code),
  }
}
