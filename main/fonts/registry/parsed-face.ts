// One face, as far as the layout of slides needs it. Heights and widths are read from its tables here, which is quick for the largest
// collection and takes colour fonts too. The font library is asked only for kerning and for the weights of variable fonts.

import { create, type Font } from 'fontkit'
import { FontFileError, glyphOf, parseFaceAdvances, parseFaceMetrics, readTableDir, type ReadAt } from '../sfnt'

export interface ParsedFace {
  /** All in units of the font. */
  unitsPerEm: number
  ascender: number
  /** Below 0. */
  descender: number
  lineGap: number
  winAscent: number
  winDescent: number
  /** From 100 to 900; nothing when the face does not tell. */
  weightClass?: number
  isSlanted: boolean
  /** 0 when the face has no glyph for the code point. */
  glyphIndex: (codePoint: number) => number
  advance: (codePoint: number) => number
  /** What is added between two characters. */
  kerning: (left: number, right: number) => number
  /** Of a variable font whose widths can be told for every weight. */
  weights?: () => FaceWeights | undefined
}

export interface FaceWeights {
  min: number
  default: number
  max: number
  at(weight: number): Pick<ParsedFace, 'advance' | 'kerning'>
}

/** What the types of the library leave out. */
type WholeFont = Font & { kern?: object }

/** Nothing but kerning: everything else that a layout may do changes the glyphs. */
const ONLY_KERNING = { liga: false, clig: false, calt: false, rlig: false, ccmp: false, locl: false }

/** Nothing for what is no usable face. `bytes` answers it as a font file of its own. */
export function parseFace(readAt: ReadAt, offset: number, bytes: () => Uint8Array): ParsedFace | undefined {
  const metrics = parseFaceMetrics(readAt, offset)
  const tables = readTableDir(readAt, offset)
  if (!metrics || !tables) return undefined
  const os2 = tables.get('OS/2')
  const post = tables.get('post')
  const widths = parseFaceAdvances(readAt, offset, { withSymbols: true })
  const glyphIndex = (codePoint: number): number => (widths ? glyphOf(widths.cmap, codePoint) : 0)

  let opened: WholeFont | undefined
  const font = (): WholeFont => (opened ??= openFont(bytes()))
  return {
    unitsPerEm: metrics.unitsPerEm,
    ascender: metrics.hheaAscender,
    descender: metrics.hheaDescender,
    lineGap: metrics.hheaLineGap,
    winAscent: metrics.winAscent ?? 0,
    winDescent: metrics.winDescent ?? 0,
    ...(os2 && { weightClass: readAt(os2.off + 4, 2).readUInt16BE() }),
    isSlanted: post !== undefined && readAt(post.off + 4, 4).readInt32BE() !== 0,
    glyphIndex,
    advance: codePoint => (widths ? widths.advances[Math.min(glyphIndex(codePoint), widths.advances.length - 1)]! : 0),
    kerning: tables.has('GPOS') || tables.has('kern') ? (left, right) => kerningIn(font(), left, right) : () => 0,
    ...(tables.has('fvar') && tables.has('HVAR') && { weights: () => weightsOf(font()) }),
  }
}

function openFont(bytes: Uint8Array): WholeFont {
  const font = create(bytes)
  if ('glyphForCodePoint' in font) return font
  throw new FontFileError('a collection')
}

function weightsOf(font: WholeFont): FaceWeights | undefined {
  const axis = font.variationAxes.wght
  return (
    axis && {
      ...axis,
      at(weight) {
        const instance = font.getVariation({ wght: weight })
        return { advance: codePoint => advanceIn(instance, codePoint), kerning: (left, right) => kerningIn(instance, left, right) }
      },
    }
  )
}

function advanceIn(font: Font, codePoint: number): number {
  return font.glyphForCodePoint(codePoint).advanceWidth
}

function kerningIn(font: WholeFont, left: number, right: number): number {
  if (font.kern === undefined && !font.availableFeatures.includes('kern')) return 0
  return font.layout(String.fromCodePoint(left, right), ONLY_KERNING).advanceWidth - advanceIn(font, left) - advanceIn(font, right)
}
