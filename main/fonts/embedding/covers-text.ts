// Whether a font has a glyph for every character of a text.

import { FontFileError, cmapSubtable, glyphOf, readTable, readTableDir, type ReadAt } from '../sfnt'

const CMAP_MAX = 2 ** 24
const HEAD_MAX = 512
const LOCA_MAX = 2 ** 19
/** In the table "head". */
const LOCA_FORMAT = 50
/** Blanks, and what only tells how others are written. */
const INKLESS = /[\s\p{C}\u115F\u1160\u2800\u3164\p{M}]/u

/** Line ends need no glyphs. What is no font file, as the bare outlines in some PDF files, covers nothing. */
export function fontCoversText(font: Uint8Array, text: string): boolean {
  const characters = new Set(text.replaceAll(/[\r\n]/g, ''))
  if (characters.size === 0) return true
  try {
    const readAt = readerOf(font)
    const tables = readTableDir(readAt, 0)
    const table = tables && readTable(readAt, tables, 'cmap', CMAP_MAX)
    const map = table && cmapSubtable(table)
    const isDrawn = map && outlinesIn(readAt, tables)
    const covers = (character: string): boolean => {
      const glyph = glyphOf(map!, character.codePointAt(0)!)
      return glyph !== 0 && (INKLESS.test(character) || isDrawn!(glyph))
    }
    return map !== undefined && [...characters].every(covers)
  } catch (error) {
    if (error instanceof FontFileError || error instanceof RangeError) return false
    throw error
  }
}

/** Whether a glyph has an outline. Some programs cut a font down by its outlines alone, and leave it the map of all its letters. */
function outlinesIn(readAt: ReadAt, tables: NonNullable<ReturnType<typeof readTableDir>>): (glyph: number) => boolean {
  const [head, places] = [readTable(readAt, tables, 'head', HEAD_MAX), readTable(readAt, tables, 'loca', LOCA_MAX)]
  if (!head || head.length <= LOCA_FORMAT + 1 || !places) return () => true
  const isLong = head.readUInt16BE(LOCA_FORMAT) === 1
  const size = isLong ? 4 : 2
  const count = Math.floor(places.length / size)
  const placeOf = (glyph: number): number => (isLong ? places.readUInt32BE(size * glyph) : places.readUInt16BE(size * glyph))
  // Bitmaps may stand for all of them.
  const hasOutlines = count > 0 && placeOf(count - 1) > 0
  return glyph => !hasOutlines || (glyph + 1 < count && placeOf(glyph + 1) > placeOf(glyph))
}

/** Whether the text has letters of two units, such as emoji. PDFium writes none of them, whatever the font has. */
export function hasWideLetters(text: string): boolean {
  return /[\uD800-\uDFFF]/.test(text)
}

export function readerOf(font: Uint8Array): ReadAt {
  const bytes = Buffer.from(font.buffer, font.byteOffset, font.byteLength)
  return (position, length) => {
    if (position + length > bytes.length) throw new FontFileError('short read')
    return bytes.subarray(position, position + length)
  }
}
