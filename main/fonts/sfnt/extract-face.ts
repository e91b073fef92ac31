// One face of a collection as a font file of its own.

import { COLLECTION, FontFileError } from './tables'

const HEADER = 12
const RECORD = 16

/**
 * A file with one face is answered as it is. The face keeps its search fields and checksums: callers compare the result of two
 * look-ups byte for byte.
 */
export function extractFace(file: Uint8Array, offset: number): Uint8Array {
  const source = viewOf(file)
  if (source.readUInt32BE() !== COLLECTION) return file
  return rebuild(source, offset, new Set(), header => header)
}

/** For parsers that fail on a table they do not need: `drop` names those to leave out. */
export function extractFaceWithout(file: Uint8Array, offset: number, drop: readonly string[]): Uint8Array {
  const source = viewOf(file)
  if (source.readUInt32BE() !== COLLECTION && drop.length === 0) return file
  return rebuild(source, offset, new Set(drop), withSearchFields)
}

function rebuild(source: Buffer, offset: number, drop: ReadonlySet<string>, finishHeader: (header: Buffer) => Buffer): Uint8Array {
  const count = source.readUInt16BE(offset + 4)
  const records = Array.from({ length: count }, (_, table) => source.subarray(offset + HEADER + RECORD * table).subarray(0, RECORD))
  const kept = records.filter(record => !drop.has(record.toString('latin1', 0, 4)))
  if (kept.length === 0) throw new FontFileError('a face without tables')
  const start = HEADER + RECORD * kept.length
  const size = kept.reduce((sum, record) => sum + padded(record.readUInt32BE(12)), start)
  // Tables may run past the end of the file or share bytes, but no real face holds more than its file.
  if (size > 2 * source.length + start) throw new FontFileError('tables longer than the file')

  const header = Buffer.from(source.subarray(offset, offset + HEADER))
  header.writeUInt16BE(kept.length, 4)
  const face = Buffer.alloc(size)
  finishHeader(header).copy(face)
  let end = start
  for (const [table, record] of kept.entries()) {
    const from = record.readUInt32BE(8)
    const length = record.readUInt32BE(12)
    if (from > source.length) throw new FontFileError('a table outside the file')
    const at = HEADER + RECORD * table
    record.copy(face, at)
    face.writeUInt32BE(end, at + 8)
    source.copy(face, end, from, Math.min(from + length, source.length))
    end += padded(length)
  }
  return face
}

function withSearchFields(header: Buffer): Buffer {
  const count = header.readUInt16BE(4)
  const selector = Math.floor(Math.log2(count))
  header.writeUInt16BE(RECORD * 2 ** selector, 6)
  header.writeUInt16BE(selector, 8)
  header.writeUInt16BE(RECORD * (count - 2 ** selector), 10)
  return header
}

function padded(length: number): number {
  return Math.ceil(length / 4) * 4
}

function viewOf(bytes: Uint8Array): Buffer {
  return Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength)
}
