// One face of a collection as a font file of its own.

import { COLLECTION, FontFileError } from './tables'

const HEADER = 12
const RECORD = 16

/** A file with one face is answered as it is. Nothing is computed anew: callers compare the results of two look-ups byte for byte. */
export function extractFace(file: Uint8Array, offset: number): Uint8Array {
  const source = Buffer.from(file.buffer, file.byteOffset, file.byteLength)
  if (source.readUInt32BE() !== COLLECTION) return file

  const start = HEADER + RECORD * source.readUInt16BE(offset + 4)
  const header = source.subarray(offset, offset + start)
  if (header.length < start) throw new FontFileError('a face without its tables')
  const records = Array.from({ length: (start - HEADER) / RECORD }, (_, table) => HEADER + RECORD * table)
  const size = records.reduce((sum, record) => sum + padded(header.readUInt32BE(record + 12)), start)
  // Tables may run past the end of the file or share bytes, but no real face holds more than its file.
  if (size > 2 * source.length + start) throw new FontFileError('tables longer than the file')

  const face = Buffer.alloc(size)
  header.copy(face)
  let end = start
  for (const record of records) {
    const from = header.readUInt32BE(record + 8)
    const length = header.readUInt32BE(record + 12)
    if (from > source.length) throw new FontFileError('a table outside the file')
    face.writeUInt32BE(end, record + 8)
    source.copy(face, end, from, Math.min(from + length, source.length))
    end += padded(length)
  }
  return face
}

function padded(length: number): number {
  return Math.ceil(length / 4) * 4
}
