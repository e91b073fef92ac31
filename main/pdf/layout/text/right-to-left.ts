// Arabic and Hebrew lie on the page as they are seen. Here they get the order and the letters in which they are written.

import bidiFactory from 'bidi-js'
import { approxEq, isRtlScript, rectCenterX, type Rect } from '../measures'
import type { Direction, ExtractedChar, IrLine } from '../records'
import { isSpaceCode } from './char-classes'
import { medianCharGap, spaceGapThreshold } from './words'

/** Several code points of one glyph share one box. */
const SAME_BOX_TOL_PT = 0.05
const LAM_ALEF = '\u0644\u0627'
const LAM = 0x0644
/** PDFium gives the letters of this ligature the wrong way round. */
const ALEF_LAM = /([\u0622\u0623\u0625\u0627])\u0644$/
const LAM_ALEF_ORDER = '\u0644$1'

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

/** Of the first span with letters of a known script. */
export function firstStrongDir(lines: readonly IrLine[]): Direction {
  const strong = lines.flatMap(line => line.spans).find(span => span.script !== 'common')
  return strong && isRtlScript(strong.script) ? 'rtl' : 'ltr'
}

/** Takes the characters of one line. */
export function reorderVisualToLogical(chars: readonly ExtractedChar[]): ExtractedChar[] {
  const visual = foldGlyphs(chars).toSorted((a, b) => rectCenterX(a.looseBox) - rectCenterX(b.looseBox))
  const lineGap = medianCharGap(visual)
  repairArabicJunkLigatures(visual, lineGap)
  const line = withSpaces(visual, lineGap)
  // From unit of the text to character.
  const owners = line.flatMap((char, index) => Array<number>(Math.max(1, char.text.length)).fill(index))
  const text = line.map(char => char.text || ' ').join('')
  const levels = bidi.getEmbeddingLevels(text)
  const seen = new Set<number>()
  // Turning runs around works in both directions: from reading order to display, and back.
  return bidi.getReorderedIndices(text, levels).flatMap(unit => {
    const index = owners[unit]!
    if (seen.has(index)) return []
    seen.add(index)
    const char = line[index]!
    const isTurned = char.text.length === 1 && levels.levels[unit]! % 2 === 1
    const mirrored = isTurned ? bidi.getMirroredCharacter(char.text) : null
    return mirrored === null ? char : { ...char, text: mirrored }
  })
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

/** The line's own spaces part its words. Without any, wide gaps do. */
function withSpaces(visual: readonly ExtractedChar[], lineGap: number): ExtractedChar[] {
  if (visual.some(char => isSpaceCode(char.code) && !char.isGenerated)) {
    return visual.filter(char => !isSpaceCode(char.code) || !char.isGenerated)
  }
  return visual.flatMap((char, index) => {
    const previous = visual[index - 1]
    if (!previous || isSpaceCode(previous.code) || isSpaceCode(char.code)) return char
    const threshold = spaceGapThreshold(Math.max(1, Math.min(previous.fontSize, char.fontSize)), lineGap)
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
