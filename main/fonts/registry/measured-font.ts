// How wide texts are in a face: character by character, with kerning but without ligatures, so that a text may break anywhere.

import type { ShapingFont } from '../shaping'
import { isWideChar, type ResolvedFont } from '../text-metrics'
import type { ParsedFace } from './parsed-face'

type PairFunction = (left: number, right: number) => number

/** Plain Carlito has less height than the family it stands in for, and its other numbers have the right one. */
const CARLITO = /^carlito/i
const MARK = /^\p{Mn}$/u

/** `shaping` is the same face for the shaping engine, in the wanted weight. It tells kerning, and widths where a face has many weights. */
export function measuredFont(face: ParsedFace, family: string, shaping: () => ShapingFont | undefined): ResolvedFont {
  const { unitsPerEm, ascender, descender, lineGap, winAscent, winDescent } = face
  const varied = (codePoint: number): number => shaping()?.unitsOf(String.fromCodePoint(codePoint), true) ?? face.advance(codePoint)
  const own = face.hasWeights ? varied : face.advance
  // Marks stand over the letter before them, though those of a font with one width claim a place of their own.
  const advance = remembered(codePoint => (MARK.test(String.fromCodePoint(codePoint)) ? 0 : own(codePoint)))
  const kerning = face.hasKerning ? kerningOf(shaping, advance) : () => 0
  const glyphIndex = remembered(face.glyphIndex)
  const font: ResolvedFont = {
    unitsPerEm,
    ascender,
    descender,
    charToGlyphIndex: character => glyphIndex(character.codePointAt(0)!),
    getAdvanceWidth: wrapSafeAdvance(unitsPerEm, advance, kerning),
  }
  if (CARLITO.test(family) && winAscent !== 0) return { ...font, ascender: winAscent, descender: -winDescent, lineGap: 0 }
  return lineGap > 0 ? { ...font, lineGap } : font
}

function wrapSafeAdvance(
  unitsPerEm: number,
  advance: (codePoint: number) => number,
  kerning: PairFunction,
): ResolvedFont['getAdvanceWidth'] {
  return (text, fontSizePx, options) => {
    let units = 0
    let previous: number | undefined
    for (const character of text) {
      const codePoint = character.codePointAt(0)!
      units += advance(codePoint)
      if (options.kerning && previous !== undefined) units += kerning(previous, codePoint)
      previous = codePoint
    }
    return (units / unitsPerEm) * fontSizePx
  }
}

/** Each pair is shaped once, which takes some hundredths of a millisecond. Wide characters stand in squares, without kerning. */
function kerningOf(shaping: () => ShapingFont | undefined, advance: (codePoint: number) => number): PairFunction {
  const ask = (left: number, right: number): number => {
    const font = isWideChar(left) || isWideChar(right) ? undefined : shaping()
    return font ? font.unitsOf(String.fromCodePoint(left, right), true) - advance(left) - advance(right) : 0
  }
  const byLeft = new Map<number, (right: number) => number>()
  return (left, right) => {
    let withLeft = byLeft.get(left)
    if (!withLeft) byLeft.set(left, (withLeft = remembered(next => ask(left, next))))
    return withLeft(right)
  }
}

function remembered(ask: (codePoint: number) => number): (codePoint: number) => number {
  const known = new Map<number, number>()
  return codePoint => {
    let value = known.get(codePoint)
    if (value === undefined) known.set(codePoint, (value = ask(codePoint)))
    return value
  }
}
