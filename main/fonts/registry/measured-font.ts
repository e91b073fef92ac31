// How wide texts are in a face: character by character, with kerning but without ligatures, so that a text may break anywhere.

import { isWideChar, type ResolvedFont } from '../text-metrics'
import type { ParsedFace } from './parsed-face'

const BOLD = 700
const REGULAR = 400

/** Plain Carlito has less height than the family it stands in for, and its other numbers have the right one. */
const CARLITO = /^carlito/i

export function measuredFont(face: ParsedFace, family: string, bold: boolean): ResolvedFont {
  const { winAscent, winDescent, lineGap } = face
  const advances = instantiateWeight(face, bold) ?? face
  const glyphIndex = remembered(face.glyphIndex)
  const font: ResolvedFont = {
    unitsPerEm: face.unitsPerEm,
    ascender: face.ascender,
    descender: face.descender,
    charToGlyphIndex: character => glyphIndex(character.codePointAt(0)!),
    getAdvanceWidth: wrapSafeAdvance(face.unitsPerEm, advances),
  }
  if (CARLITO.test(family) && winAscent !== 0) return { ...font, ascender: winAscent, descender: -winDescent, lineGap: 0 }
  return lineGap > 0 ? { ...font, lineGap } : font
}

function wrapSafeAdvance(unitsPerEm: number, face: Pick<ParsedFace, 'advance' | 'kerning'>): ResolvedFont['getAdvanceWidth'] {
  const advance = remembered(face.advance)
  const kerning = rememberedKerning(face.kerning)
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

/** A variable face in the wanted weight; nothing when the face is in it already, or in no other. */
function instantiateWeight(face: ParsedFace, bold: boolean): Pick<ParsedFace, 'advance' | 'kerning'> | undefined {
  const weights = unlessDamaged(() => face.weights?.(), undefined)
  const weight = weights && Math.min(Math.max(bold ? BOLD : REGULAR, weights.min), weights.max)
  if (!weights || weight === undefined || weight === weights.default) return undefined
  const varied = weights.at(weight)
  return {
    advance: codePoint => unlessDamaged(() => varied.advance(codePoint), face.advance(codePoint)),
    kerning: varied.kerning,
  }
}

/** The library takes a tenth of a millisecond for a pair, and texts repeat theirs. Wide characters stand in squares, without kerning. */
function rememberedKerning(kerning: ParsedFace['kerning']): ParsedFace['kerning'] {
  const byLeft = new Map<number, (right: number) => number>()
  return (left, right) => {
    let withLeft = byLeft.get(left)
    if (!withLeft) {
      withLeft = remembered(next => (isWideChar(left) || isWideChar(next) ? 0 : unlessDamaged(() => kerning(left, next), 0) || 0))
      byLeft.set(left, withLeft)
    }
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

/** A damaged table shows when the font library first needs it, in any form of error; what other tables tell still holds. */
function unlessDamaged<Result>(ask: () => Result, otherwise: Result): Result {
  try {
    return ask()
  } catch {
    return otherwise
  }
}
