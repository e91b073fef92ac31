// Whether a face can draw a text with outlines of its own.

import { cmapSubtable, glyphOf, readTable, readTableDir, type ReadAt } from '../sfnt'

/**
 * Tags have four characters, so "CFF " needs its trailing space to match.
 */
const OUTLINES = ['glyf', 'CFF ']
const COLOR_FONT_TABLES = ['sbix', 'COLR', 'CBDT', 'CBLC']
const CMAP_MAX = 2 ** 22

export function covers(readAt: ReadAt, faceOffset: number, codePoints: readonly number[]): boolean {
  const tables = readTableDir(readAt, faceOffset)
  if (!tables || !OUTLINES.some(tag => tables.has(tag)) || COLOR_FONT_TABLES.some(tag => tables.has(tag))) return false
  const table = readTable(readAt, tables, 'cmap', CMAP_MAX)
  const cmap = table && cmapSubtable(table)
  // Without a usable character map the answer is false; an empty list of code points counts as
  // covered once a map is found.
  return cmap !== undefined && codePoints.every(codePoint => glyphOf(cmap, codePoint) !== 0)
}
