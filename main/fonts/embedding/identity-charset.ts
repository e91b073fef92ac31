// PDF files name the glyphs of a CID font by its charset. PDFium writes the glyphs' own numbers, so the charset has to say the same.

import { CodedError } from '../../../common'
import { OPENTYPE, readTableDir } from '../sfnt'
import { readerOf } from './covers-text'

export class FontCharsetError extends CodedError<'no-charset'> {}

/** Operators of the font's first dictionary; those of two bytes begin with 12. */
const CHARSET = 15
const CHAR_STRINGS = 17
const ROS = 1230
/** Charsets that every reader knows, instead of a place in the file. */
const LAST_KNOWN_CHARSET = 2

/** The font itself when it has no CIDs. */
export function identityCffCharset(font: Uint8Array): Uint8Array {
  const bytes = Buffer.from(font.buffer, font.byteOffset, font.byteLength)
  if (bytes.length < 12 || bytes.readUInt32BE() !== OPENTYPE) return font
  const start = readTableDir(readerOf(font), 0)?.get('CFF ')?.off
  if (start === undefined) return font
  try {
    const cff = bytes.subarray(start)
    const names = readCffIndex(cff, cff.readUInt8(2))
    const [top] = readCffIndex(cff, names.end).items
    if (!top) throw new FontCharsetError('no-charset', 'CFF top DICT missing')
    const dict = parseCffDict(cff.subarray(...top))
    if (!dict.has(ROS)) return font
    const [charset = 0] = dict.get(CHARSET) ?? []
    const [charStrings = 0] = dict.get(CHAR_STRINGS) ?? []
    if (!(charset > LAST_KNOWN_CHARSET) || !(charStrings > 0)) {
      throw new FontCharsetError('no-charset', 'CID-keyed CFF without a custom charset')
    }
    const glyphs = cff.readUInt16BE(charStrings)
    const identity = identityCharset(glyphs, charsetSize(cff, charset, glyphs))
    const changed = Buffer.from(bytes)
    identity.copy(changed, start + charset)
    return changed
  } catch (error) {
    if (error instanceof RangeError) throw new FontCharsetError('no-charset', 'CFF table cut off')
    throw error
  }
}

interface CffIndex {
  items: [from: number, to: number][]
  end: number
}

function readCffIndex(cff: Buffer, at: number): CffIndex {
  const count = cff.readUInt16BE(at)
  if (count === 0) return { items: [], end: at + 2 }
  const size = cff.readUInt8(at + 2)
  const data = at + 2 + (count + 1) * size
  const offsets = Array.from({ length: count + 1 }, (_, item) => data + cff.readUIntBE(at + 3 + item * size, size))
  return { items: offsets.slice(1).map((to, item) => [offsets[item]!, to]), end: offsets.at(-1)! }
}

/** The operands of each operator. Real numbers are not decoded. */
function parseCffDict(dict: Buffer): Map<number, number[]> {
  const found = new Map<number, number[]>()
  let operands: number[] = []
  for (let at = 0; at < dict.length; at++) {
    const byte = dict[at]!
    if (byte <= 21) {
      found.set(byte === 12 ? 1200 + dict.readUInt8(++at) : byte, operands)
      operands = []
    } else if (byte === 28) {
      operands.push(dict.readInt16BE(at + 1))
      at += 2
    } else if (byte === 29) {
      operands.push(dict.readInt32BE(at + 1))
      at += 4
    } else if (byte === 30) {
      const last = dict.findIndex((digits, place) => place > at && ((digits & 15) === 15 || digits >> 4 === 15))
      operands.push(Number.NaN)
      at = last < 0 ? dict.length : last
    } else if (byte >= 32 && byte <= 246) operands.push(byte - 139)
    else if (byte >= 247 && byte <= 250) operands.push((byte - 247) * 256 + dict.readUInt8(++at) + 108)
    else if (byte >= 251 && byte <= 254) operands.push(-(byte - 251) * 256 - dict.readUInt8(++at) - 108)
  }
  return found
}

/** Glyph 0 is in no charset. */
function charsetSize(cff: Buffer, at: number, glyphs: number): number {
  const format = cff.readUInt8(at)
  if (format === 0) return 1 + 2 * (glyphs - 1)
  if (format > 2) throw new FontCharsetError('no-charset', `unknown CFF charset format ${format}`)
  let size = 1
  for (let told = 1; told < glyphs; size += 2 + format) told += 1 + cff.readUIntBE(at + size + 2, format)
  return size
}

/** One range from 1 on, in no more bytes than the old charset has. */
function identityCharset(glyphs: number, size: number): Buffer {
  const left = glyphs - 2
  if (glyphs <= 1) return Buffer.alloc(0)
  if (size >= 5) return Buffer.from([2, 0, 1, left >> 8, left & 0xff])
  if (size === 4 && left <= 0xff) return Buffer.from([1, 0, 1, left])
  throw new FontCharsetError('no-charset', 'CFF charset too small for an in-place identity rewrite')
}
