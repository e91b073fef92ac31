// One face as the font library reads it. The library reads tables when they are first needed, so a damaged face may show late.

import { create, type Font } from 'fontkit'
import { FontFileError } from '../sfnt'

export interface ParsedFace {
  /** All in units of the font. */
  unitsPerEm: number
  ascender: number
  /** Below 0. */
  descender: number
  lineGap: number
  /** Nothing in faces without the table that holds them. */
  weightClass?: number
  winAscent?: number
  winDescent?: number
  italicAngle?: number
  /** Of a variable font whose widths can be told for every weight. */
  weights?: { min: number; default: number; max: number }
  /** 0 when the face has no glyph for the code point. */
  glyphIndex: (codePoint: number) => number
  advance: (codePoint: number) => number
  /** What is added between two characters. */
  kerning: (left: number, right: number) => number
  /** The same face in another weight. */
  advanceAt: (weight: number) => (codePoint: number) => number
}

/** What the types of the library leave out. */
type WholeFont = Font & { post?: { italicAngle: number }; HVAR?: object; kern?: object }

/** Nothing but kerning: everything else that a layout may do changes the glyphs. */
const ONLY_KERNING = { liga: false, clig: false, calt: false, rlig: false, ccmp: false, locl: false }

export function parseFaceBytes(bytes: Uint8Array): ParsedFace {
  try {
    return readFace(bytes)
  } catch (cause) {
    // The library throws whatever it stumbles over.
    throw new FontFileError('no usable font', { cause })
  }
}

function readFace(bytes: Uint8Array): ParsedFace {
  const font = create(bytes) as WholeFont
  if (!('glyphForCodePoint' in font)) throw new FontFileError('a collection')
  const { unitsPerEm, ascent, descent, lineGap } = font
  const weights = font.HVAR && font.variationAxes.wght
  const { 'OS/2': os2, post } = font as Partial<WholeFont>
  const advance = (codePoint: number): number => font.glyphForCodePoint(codePoint).advanceWidth
  if (!(unitsPerEm > 0) || !Number.isFinite(ascent) || !Number.isFinite(descent) || !Number.isFinite(advance(0x20))) {
    throw new FontFileError('a face without heights or widths')
  }
  // Found out when first needed, since it reads the tables of layout.
  let hasKerning: boolean | undefined
  return {
    unitsPerEm,
    ascender: ascent,
    descender: descent,
    lineGap,
    ...(os2 && { weightClass: os2.usWeightClass, winAscent: os2.winAscent, winDescent: os2.winDescent }),
    ...(post && { italicAngle: post.italicAngle }),
    ...(weights && { weights }),
    glyphIndex: codePoint => font.glyphForCodePoint(codePoint).id,
    advance,
    kerning(left, right) {
      hasKerning ??= font.kern !== undefined || font.availableFeatures.includes('kern')
      if (!hasKerning) return 0
      return font.layout(String.fromCodePoint(left, right), ONLY_KERNING).advanceWidth - advance(left) - advance(right)
    },
    advanceAt(weight) {
      const instance = font.getVariation({ wght: weight })
      return codePoint => instance.glyphForCodePoint(codePoint).advanceWidth
    },
  }
}
