// One face, as far as the layout of slides needs it, read from its tables.

import { advanceOf, glyphOf, hasWeightAxis, parseFaceAdvances, parseFaceMetrics, readTableDir, type ReadAt } from '../sfnt'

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
  hasKerning: boolean
  /** The face can be drawn in other weights too, and tells its widths for them. */
  hasWeights: boolean
  /** 0 when the face has no glyph for the code point. */
  glyphIndex: (codePoint: number) => number
  advance: (codePoint: number) => number
}

/** Nothing for what is no usable face; throws when the file ends before it. */
export function parseFace(readAt: ReadAt, offset: number): ParsedFace | undefined {
  const metrics = parseFaceMetrics(readAt, offset)
  const tables = readTableDir(readAt, offset)
  if (!metrics || !tables) return undefined
  const os2 = tables.get('OS/2')
  const post = tables.get('post')
  const widths = parseFaceAdvances(readAt, offset, { withSymbols: true })
  const glyphIndex = (codePoint: number): number => (widths ? glyphOf(widths.cmap, codePoint) : 0)
  return {
    unitsPerEm: metrics.unitsPerEm,
    ascender: metrics.hheaAscender,
    descender: metrics.hheaDescender,
    lineGap: metrics.hheaLineGap,
    winAscent: metrics.winAscent ?? 0,
    winDescent: metrics.winDescent ?? 0,
    ...(os2 && { weightClass: readAt(os2.off + 4, 2).readUInt16BE() }),
    isSlanted: post !== undefined && readAt(post.off + 4, 4).readInt32BE() !== 0,
    hasKerning: ['GPOS', 'kern', 'kerx'].some(tag => tables.has(tag)),
    hasWeights: tables.has('HVAR') && hasWeightAxis(readAt, tables),
    glyphIndex,
    advance: codePoint => (widths ? advanceOf(widths, glyphIndex(codePoint)) : 0),
  }
}
