// What a library that writes PDF files wants to know of a font. Each character is one glyph: nothing is shaped.

import { OPENTYPE, advanceOf, glyphOf, parseFaceAdvances, parseFaceMetrics, readTable, readTableDir } from '../sfnt'
import { readerOf } from './covers-text'

export interface EmbeddableFace {
  postscriptName: string
  unitsPerEm: 1000
  ascent: number
  descent: number
  bbox: { minX: number; minY: number; maxX: number; maxY: number }
  italicAngle: number
  /** The font's outlines are not TrueType. */
  cff: boolean
  post: { isFixedPitch: boolean }
  head: { macStyle: { italic: boolean } }
  characterSet: number[]
  glyphForCodePoint: (codePoint: number) => EmbeddableGlyph
  layout: (text: string) => { glyphs: EmbeddableGlyph[] }
}

interface EmbeddableGlyph {
  id: number
  advanceWidth: number
  codePoints: number[]
}

const HEADER_MAX = 512

/** The measures of a font that was cut down to this text, in thousandths of its size. Nothing for one that cannot be measured. */
export function embeddableFace(font: Uint8Array, text: string): EmbeddableFace | undefined {
  const readAt = readerOf(font)
  const advances = parseFaceAdvances(readAt, 0)
  const metrics = parseFaceMetrics(readAt, 0)
  const tables = readTableDir(readAt, 0)
  const head = tables && readTable(readAt, tables, 'head', HEADER_MAX)
  if (!advances || !metrics || !head) return undefined
  const scaled = (length: number): number => (length * 1000) / metrics.unitsPerEm
  const glyphForCodePoint = (codePoint: number): EmbeddableGlyph => {
    const id = glyphOf(advances.cmap, codePoint)
    return { id, advanceWidth: scaled(advanceOf(advances, id)), codePoints: [codePoint] }
  }
  const codesOf = (words: string): number[] => Array.from(words, character => character.codePointAt(0)!)
  const [minX, minY, maxX, maxY] = [36, 38, 40, 42].map(at => scaled(head.readInt16BE(at))) as [number, number, number, number]
  return {
    postscriptName: 'Entry',
    unitsPerEm: 1000,
    ascent: scaled(metrics.hheaAscender),
    descent: scaled(metrics.hheaDescender),
    bbox: { minX, minY, maxX, maxY },
    italicAngle: 0,
    cff: readAt(0, 4).readUInt32BE() === OPENTYPE,
    post: { isFixedPitch: false },
    head: { macStyle: { italic: false } },
    characterSet: [...new Set(codesOf(text))],
    glyphForCodePoint,
    layout: words => ({ glyphs: codesOf(words).map(glyphForCodePoint) }),
  }
}
