// The outer structure of font files: collections, and each face's directory of tables. Nothing in a file is believed.

/** Answers exactly `length` bytes at `position` of a font file, or throws. */
export type ReadAt = (position: number, length: number) => Buffer

export interface TablePlace {
  off: number
  len: number
}

export type TableDirectory = ReadonlyMap<string, TablePlace>

export const COLLECTION = 0x74746366
/** The face's outlines are CFF. */
export const OPENTYPE = 0x4f54544f
const FLAVOURS = [0x00010000, 0x74727565, OPENTYPE]
const MAX_TABLES = 64
const MAX_FACES = 64

export class FontFileError extends Error {}

/** Where the faces of a file begin; a file that holds more than `most` gives none. */
export function faceOffsets(readAt: ReadAt, most = MAX_FACES): number[] {
  if (readAt(0, 4).readUInt32BE() !== COLLECTION) return [0]
  const count = readAt(8, 4).readUInt32BE()
  if (count > most) return []
  const offsets = readAt(12, 4 * count)
  return Array.from({ length: count }, (_, face) => offsets.readUInt32BE(4 * face))
}

/** Nothing for what is no face. */
export function readTableDir(readAt: ReadAt, faceOffset: number): TableDirectory | undefined {
  const header = readAt(faceOffset, 12)
  const count = header.readUInt16BE(4)
  if (!FLAVOURS.includes(header.readUInt32BE()) || count === 0 || count > MAX_TABLES) return undefined
  const records = readAt(faceOffset + 12, 16 * count)
  const tables = new Map<string, TablePlace>()
  for (let at = 0; at < records.length; at += 16) {
    tables.set(records.toString('latin1', at, at + 4), { off: records.readUInt32BE(at + 8), len: records.readUInt32BE(at + 12) })
  }
  return tables
}

/** A table that is longer than the caller can use counts as missing. */
export function readTable(readAt: ReadAt, tables: TableDirectory, tag: string, maximumLength: number): Buffer | undefined {
  const table = tables.get(tag)
  if (!table || table.len < 2 || table.len > maximumLength) return undefined
  return readAt(table.off, table.len)
}
