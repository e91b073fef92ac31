// How wide texts are in a face: character by character, with kerning but without ligatures, so that a text may break anywhere.

import { isWideChar, type ResolvedFont } from '../text-metrics'
import type { ParsedFace } from './parsed-face'

const BOLD = 700
const REGULAR = 400

/** Plain Carlito has less height than the family it stands in for, and its other numbers have the right one. */
const CARLITO = /^carlito/i

export function measuredFont(face: ParsedFace, family: string, bold: boolean): ResolvedFont {
  const font = instantiateWeight(face, bold) ?? wrapSafeAdvance(face)
  const { winAscent = 0, winDescent } = face
  if (CARLITO.test(family) && winAscent !== 0 && winDescent !== undefined) {
    return { ...font, ascender: winAscent, descender: -Math.abs(winDescent), lineGap: 0 }
  }
  return face.lineGap > 0 ? { ...font, lineGap: face.lineGap } : font
}

export function wrapSafeAdvance(face: ParsedFace): ResolvedFont {
  const advance = remembered(face.advance)
  const kerning = rememberedKerning(face)
  return {
    ...heightsOf(face),
    getAdvanceWidth(text, fontSizePx, options) {
      let units = 0
      let previous: number | undefined
      for (const character of text) {
        const codePoint = character.codePointAt(0)!
        units += advance(codePoint) + (options.kerning && previous !== undefined ? kerning(previous, codePoint) : 0)
        previous = codePoint
      }
      return (units / face.unitsPerEm) * fontSizePx
    },
  }
}

/** A variable face in the wanted weight; nothing when the face is in it already, or in no other. Its pairs are not kerned. */
export function instantiateWeight(face: ParsedFace, bold: boolean): ResolvedFont | undefined {
  const { weights } = face
  const weight = weights && Math.min(Math.max(bold ? BOLD : REGULAR, weights.min), weights.max)
  if (weight === undefined || weight === weights?.default) return undefined
  const varied = face.advanceAt(weight)
  const advance = remembered(codePoint => {
    try {
      return varied(codePoint)
    } catch {
      // The table of variations is damaged for this glyph.
      return face.advance(codePoint)
    }
  })
  return {
    ...heightsOf(face),
    getAdvanceWidth(text, fontSizePx) {
      let units = 0
      for (const character of text) units += advance(character.codePointAt(0)!)
      return (units / face.unitsPerEm) * fontSizePx
    },
  }
}

function heightsOf(face: ParsedFace): Omit<ResolvedFont, 'getAdvanceWidth'> {
  const glyphIndex = remembered(face.glyphIndex)
  return {
    unitsPerEm: face.unitsPerEm,
    ascender: face.ascender,
    descender: face.descender,
    charToGlyphIndex: character => glyphIndex(character.codePointAt(0)!),
  }
}

/** The library takes a tenth of a millisecond for a pair, and texts repeat theirs. Wide characters stand in squares, without kerning. */
function rememberedKerning({ kerning }: ParsedFace): (left: number, right: number) => number {
  const byLeft = new Map<number, Map<number, number>>()
  return (left, right) => {
    const pairs = byLeft.get(left) ?? new Map<number, number>()
    const known = pairs.get(right)
    if (known !== undefined) return known
    byLeft.set(left, pairs)
    const value = isWideChar(left) || isWideChar(right) ? 0 : kerningOr0(kerning, left, right)
    pairs.set(right, value)
    return value
  }
}

function kerningOr0(kerning: ParsedFace['kerning'], left: number, right: number): number {
  try {
    return kerning(left, right) || 0
  } catch {
    // The table of pairs is damaged; the characters themselves can still be measured.
    return 0
  }
}

function remembered(ask: (codePoint: number) => number): (codePoint: number) => number {
  const known = new Map<number, number>()
  return codePoint => {
    const value = known.get(codePoint) ?? ask(codePoint)
    known.set(codePoint, value)
    return value
  }
}
