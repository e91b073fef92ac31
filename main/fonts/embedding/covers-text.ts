// Whether a font has a glyph for every character of a text.

import { FontFileError, cmapSubtable, glyphOf, readTable, readTableDir, type ReadAt } from '../sfnt'

const CMAP_MAX = 2 ** 24

/** Line ends need no glyphs. What is no font file, as the bare outlines in some PDF files, covers nothing. */
export function fontCoversText(font: Uint8Array, text: string): boolean {
  const characters = new Set(text.replaceAll(/[\r\n]/g, ''))
  if (characters.size === 0) return true
  try {
    const readAt = readerOf(font)
    const tables = readTableDir(readAt, 0)
    const table = tables && readTable(readAt, tables, 'cmap', CMAP_MAX)
    const map = table && cmapSubtable(table)
    return map !== undefined && [...characters].every(character => glyphOf(map, character.codePointAt(0)!) !== 0)
  } catch (error) {
    if (error instanceof FontFileError || error instanceof RangeError) return false
    throw error
  }
}

/** Those of two units, such as emoji. PDFium writes none of them, whatever the font has. */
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
