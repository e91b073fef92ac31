// Arabic and Hebrew lie on the page as they are seen. Here they get the order and the letters in which they are written.

import bidiFactory from 'bidi-js'
import { approxEq, isCombiningMark, isRtlScript, rectCenterX, rectWidth, type Rect } from '../measures'
import type { Direction, ExtractedChar, IrLine } from '../records'
import { isSpaceCode } from './char-classes'
import { medianCharGap, spaceGapThreshold } from './words'

/** Several code points of one glyph share one box. */
const SAME_BOX_TOL_PT = 0.05
const GAP_BESIDE_SPACES_EMS = 0.25
const LAM_ALEF = '\u0644\u0627'
const LAM = 0x0644
/** PDFium gives the letters of this ligature the wrong way round. */
const ALEF_LAM = /([\u0622\u0623\u0625\u0627])\u0644$/
const LAM_ALEF_ORDER = '\u0644$1'

const OPENING = new Set('([{')
const CLOSING = new Set(')]}')

const bidi = bidiFactory()

/** Replaces the shapes that letters take within words by the letters. */
export function normalizeArabicForms(chars: readonly ExtractedChar[]): readonly ExtractedChar[] {
  if (!chars.some(char => isArabicPresentationForm(char.code))) return chars
  return chars.map(char => {
    if (!isArabicPresentationForm(char.code)) return char
    const text = char.text.normalize('NFKC')
    // The isolated forms of marks stand on a space.
    const letters = text.length > 1 && text.startsWith(' ') ? text.slice(1) : text
    return letters === char.text ? char : { ...char, text: letters }
  })
}

function isArabicPresentationForm(code: number): boolean {
  return (code >= 0xfb50 && code <= 0xfdff) || (code >= 0xfe70 && code <= 0xfeff)
}

export function lineHasRtl(chars: readonly ExtractedChar[]): boolean {
  return chars.some(char => isRtlScript(char.script))
}

/** The direction of the first span with letters of a known script. */
export function firstStrongDir(lines: readonly IrLine[]): Direction {
  const strong = lines.flatMap(line => line.spans).find(span => span.script !== 'common')
  return strong && isRtlScript(strong.script) ? 'rtl' : 'ltr'
}

/** Takes the characters of one line. */
export function reorderVisualToLogical(chars: readonly ExtractedChar[]): ExtractedChar[] {
  const visual = withMarksOnLetters(foldGlyphs(chars)).toSorted((a, b) => rectCenterX(a.looseBox) - rectCenterX(b.looseBox))
  const lineGap = medianCharGap(visual)
  repairArabicJunkLigatures(visual, lineGap)
  const line = withSpaces(visual, lineGap)
  // From unit of the text to character.
  const owners = line.flatMap((char, index) => Array<number>(Math.max(1, char.text.length)).fill(index))
  const text = line.map(char => char.text || ' ').join('')
  const levels = bidi.getEmbeddingLevels(text)
  const seen = new Set<number>()
  // Turning runs around works in both directions: from reading order to display, and back.
  const written = bidi.getReorderedIndices(text, levels).flatMap(unit => {
    const index = owners[unit]!
    if (seen.has(index)) return []
    seen.add(index)
    const char = line[index]!
    const isTurned = char.text.length === 1 && levels.levels[unit]! % 2 === 1
    const mirrored = isTurned ? bidi.getMirroredCharacter(char.text) : null
    return { char, mirrored: mirrored === null ? char : { ...char, text: mirrored } }
  })
  const plain = written.map(({ char }) => char)
  const mirrored = written.map(pair => pair.mirrored)
  // Some programs name a bracket by its shape on the page, others by what it does. The brackets themselves tell.
  return unpairedBrackets(plain) < unpairedBrackets(mirrored) ? plain : mirrored
}

function unpairedBrackets(chars: readonly ExtractedChar[]): number {
  let open = 0
  let closedAlone = 0
  for (const { text } of chars) {
    if (OPENING.has(text)) open++
    else if (CLOSING.has(text)) {
      if (open > 0) open--
      else closedAlone++
    }
  }
  return open + closedAlone
}

/** Marks that are drawn apart from their text go to the letter under or over them. */
function withMarksOnLetters(chars: readonly ExtractedChar[]): readonly ExtractedChar[] {
  const marks = chars.filter(char => isCombiningMark(char.code))
  if (marks.length === 0) return chars
  const line = chars.filter(char => !isCombiningMark(char.code))
  for (const { text, box } of marks) {
    // A mark may reach over the full stop beside its letter.
    const shared = (other: ExtractedChar) =>
      isRtlScript(other.script) ? Math.min(box.x1, other.box.x1) - Math.max(box.x0, other.box.x0) : -Infinity
    const index = line.reduce((best, other, place) => (best < 0 || shared(other) > shared(line[best]!) ? place : best), -1)
    const letter = line[index]
    if (letter) line[index] = { ...letter, text: letter.text + text }
  }
  return line
}

/** A glyph that stands for several letters comes as several characters in one box. */
function foldGlyphs(chars: readonly ExtractedChar[]): ExtractedChar[] {
  const folded: ExtractedChar[] = []
  for (const char of chars) {
    const last = folded.at(-1)
    const isSameGlyph =
      last && !isSpaceCode(last.code) && !isSpaceCode(char.code) && last.script === char.script && isSameBox(last.box, char.box)
    if (isSameGlyph) folded[folded.length - 1] = { ...last, text: (last.text + char.text).replace(ALEF_LAM, LAM_ALEF_ORDER) }
    else folded.push(char)
  }
  return folded
}

export function isSameBox(a: Rect, b: Rect): boolean {
  return (['x0', 'y0', 'x1', 'y1'] as const).every(edge => approxEq(a[edge], b[edge], SAME_BOX_TOL_PT))
}

/** Some fonts call the ligature of lam and alef by a Latin letter. */
function repairArabicJunkLigatures(visual: ExtractedChar[], lineGap: number): void {
  for (const [index, char] of visual.entries()) {
    if (!/^[A-Za-z]$/.test(char.text)) continue
    const threshold = spaceGapThreshold(Math.max(1, char.fontSize), lineGap)
    const sideOf = (neighbour: ExtractedChar | undefined, gap: number): 'arabic' | 'end' | 'other' => {
      if (!neighbour || isSpaceCode(neighbour.code) || gap >= threshold) return 'end'
      return neighbour.script === 'arabic' && neighbour.fontFamily === char.fontFamily ? 'arabic' : 'other'
    }
    const left = visual[index - 1]
    const right = visual[index + 1]
    const sides = [
      sideOf(left, left ? char.looseBox.x0 - left.looseBox.x1 : 0),
      sideOf(right, right ? right.looseBox.x0 - char.looseBox.x1 : 0),
    ]
    if (sides.includes('arabic') && !sides.includes('other')) visual[index] = { ...char, text: LAM_ALEF, code: LAM, script: 'arabic' }
  }
}

/** Spaces and wide gaps part words. PDFium's own spaces have no width, and places that only suit text from the left. */
function withSpaces(visual: readonly ExtractedChar[], lineGap: number): ExtractedChar[] {
  const isDrawn = (char: ExtractedChar) => !char.isGenerated && rectWidth(char.looseBox) > 0
  const own = visual.filter(char => !isSpaceCode(char.code) || isDrawn(char))
  // Letters that do not join stand apart too, so that spaces of the text count more than white.
  const leastEms = own.some(char => isSpaceCode(char.code)) ? GAP_BESIDE_SPACES_EMS : 0
  return own.flatMap((char, index) => {
    const previous = own[index - 1]
    if (!previous || isSpaceCode(previous.code) || isSpaceCode(char.code)) return char
    const fontSize = Math.max(1, Math.min(previous.fontSize, char.fontSize))
    const threshold = Math.max(leastEms * fontSize, spaceGapThreshold(fontSize, lineGap))
    return char.looseBox.x0 - previous.looseBox.x1 > threshold ? [spaceAfter(previous), char] : char
  })
}

function spaceAfter(char: ExtractedChar): ExtractedChar {
  const x = char.looseBox.x1
  return {
    ...char,
    code: 32,
    text: ' ',
    box: { ...char.box, x0: x, x1: x },
    looseBox: { ...char.looseBox, x0: x },
    originX: x,
    isGenerated: true,
    isHyphen: false,
    script: 'common',
  }
}
