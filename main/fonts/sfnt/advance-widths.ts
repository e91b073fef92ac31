// How wide the characters of a face are, each by itself: no kerning, no ligatures, no shaping.

import { glyphOf, parseCmap, type CharacterMap, type CharacterMapOptions } from './character-map'
import { readTable, readTableDir, type ReadAt } from './tables'

export interface FaceAdvances {
  unitsPerEm: number
  /** The widths of the first glyphs; all later ones are as wide as the last of these. */
  advances: Uint16Array
  cmap: CharacterMap
  /** By code point, in units of the font: texts have few letters, and many of each. */
  known: Map<number, number>
}

const HEADER_MAX = 512
const HMTX_MAX = 2 ** 19
const CMAP_MAX = 2 ** 20
const TWIPS_PER_POINT = 20

/** Nothing for a face that cannot be measured. */
export function parseFaceAdvances(readAt: ReadAt, faceOffset: number, options: CharacterMapOptions = {}): FaceAdvances | undefined {
  const tables = readTableDir(readAt, faceOffset)
  const head = tables && readTable(readAt, tables, 'head', HEADER_MAX)
  const hhea = tables && readTable(readAt, tables, 'hhea', HEADER_MAX)
  if (!head || !hhea || head.length < 20 || hhea.length < 36) return undefined
  const unitsPerEm = head.readUInt16BE(18)
  const count = hhea.readUInt16BE(34)
  const hmtx = readTable(readAt, tables, 'hmtx', HMTX_MAX)
  const cmapTable = readTable(readAt, tables, 'cmap', CMAP_MAX)
  const cmap = cmapTable && parseCmap(cmapTable, options)
  if (unitsPerEm === 0 || count === 0 || !hmtx || hmtx.length < 4 * count || !cmap) return undefined
  return { unitsPerEm, advances: Uint16Array.from({ length: count }, (_, glyph) => hmtx.readUInt16BE(4 * glyph)), cmap, known: new Map() }
}

/** In twips, one for each code point; NaN for those that the face lacks. */
export function widthsIn(face: FaceAdvances, text: string, sizePt: number): number[] {
  const scale = (sizePt * TWIPS_PER_POINT) / face.unitsPerEm
  const widths: number[] = []
  for (const character of text) {
    const codePoint = character.codePointAt(0)!
    let width = face.known.get(codePoint)
    if (width === undefined) face.known.set(codePoint, (width = widthOf(face, codePoint)))
    widths.push(width * scale)
  }
  return widths
}

function widthOf(face: FaceAdvances, codePoint: number): number {
  const glyph = glyphOf(face.cmap, codePoint)
  return glyph === 0 && codePoint !== 0 ? Number.NaN : advanceOf(face, glyph)
}

/** In units of the font. */
export function advanceOf({ advances }: FaceAdvances, glyph: number): number {
  return advances[Math.min(glyph, advances.length - 1)]!
}
