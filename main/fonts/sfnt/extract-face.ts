// One face as a font file of its own: whole, or as much of it as shaping needs.

import { COLLECTION, FontFileError, readTableDir, type ReadAt } from './tables'

interface Table {
  /** The tag and checksum of the table, as its record begins. */
  start: Buffer
  length: number
  /** May end early, where the file does. */
  bytes: Buffer
}

const HEADER = 12
const RECORD = 16

/** What draws the letters, and the names of glyphs: by far the largest part of most fonts. */
const UNSHAPED =
  'glyf,loca,gvar,CFF ,CFF2,VORG,sbix,COLR,CPAL,CBDT,CBLC,EBDT,EBLC,EBSC,SVG ,cvt ,cvar,fpgm,prep,gasp,hdmx,VDMX,LTSH,PCLT,DSIG,post,meta,name'.split(
    ',',
  )
const SHAPING_MAX = 2 ** 24

/** A file with one face is answered as it is. Nothing is computed anew: callers compare the results of two look-ups byte for byte. */
export function extractFace(file: Uint8Array, offset: number): Uint8Array {
  const source = Buffer.from(file.buffer, file.byteOffset, file.byteLength)
  if (source.readUInt32BE() !== COLLECTION) return file
  const tables = Array.from({ length: source.readUInt16BE(offset + 4) }, (_, table): Table => {
    const record = offset + HEADER + RECORD * table
    const from = source.readUInt32BE(record + 8)
    const length = source.readUInt32BE(record + 12)
    if (from > source.length) throw new FontFileError('a table outside the file')
    return { start: source.subarray(record, record + 8), length, bytes: source.subarray(from, from + length) }
  })
  // Tables may share bytes, but no real face holds more than its file.
  return writeFace(source.subarray(offset, offset + HEADER), tables, 2 * source.length)
}

/** For the shaping engine; a face of a large collection is read in a moment. */
export function extractForShaping(readAt: ReadAt, offset: number): Uint8Array {
  const kept = [...(readTableDir(readAt, offset) ?? [])].filter(([tag]) => !UNSHAPED.includes(tag))
  if (kept.reduce((sum, [, { len }]) => sum + len, 0) > SHAPING_MAX) throw new FontFileError('tables too long')
  const tables = kept.map(([tag, { off, len }]): Table => ({
    start: Buffer.from(`${tag}\0\0\0\0`, 'latin1'),
    length: len,
    bytes: readAt(off, len),
  }))
  const header = Buffer.from(readAt(offset, HEADER))
  header.writeUInt16BE(tables.length, 4)
  return writeFace(header, tables, 2 * SHAPING_MAX)
}

function writeFace(header: Buffer, tables: readonly Table[], most: number): Buffer {
  const start = HEADER + RECORD * tables.length
  const size = tables.reduce((sum, { length }) => sum + padded(length), start)
  if (size > most + start) throw new FontFileError('tables longer than the file')
  const face = Buffer.alloc(size)
  header.copy(face)
  let end = start
  for (const [at, table] of tables.entries()) {
    const record = HEADER + RECORD * at
    table.start.copy(face, record)
    face.writeUInt32BE(end, record + 8)
    face.writeUInt32BE(table.length, record + 12)
    table.bytes.copy(face, end)
    end += padded(table.length)
  }
  return face
}

function padded(length: number): number {
  return Math.ceil(length / 4) * 4
}
