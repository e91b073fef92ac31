// The pictures of an old workbook. Their bytes stand once for the whole workbook; sheets say where which one lies.

import { inflateSync } from 'node:zlib'

export interface OldPicture {
  extension: string
  bytes: Uint8Array
}

/** Columns and rows with the parts of them that the picture leaves free, from 0 to 1. */
export interface OldPicturePlace {
  /** The picture's number among those of the workbook, from 0. */
  picture: number
  from: { column: number; columnPart: number; row: number; rowPart: number }
  to: { column: number; columnPart: number; row: number; rowPart: number }
}

interface DrawingRecord {
  type: number
  instance: number
  data: Buffer
}

const [STORE, ENTRY, SHAPE, PROPERTIES, ANCHOR] = [0xf001, 0xf007, 0xf004, 0xf00b, 0xf010]
const PICTURE_PROPERTY = 0x0104
const ENTRY_HEADER = 36
const EXTENSIONS = new Map([
  [0xf01a, 'emf'],
  [0xf01b, 'wmf'],
  [0xf01d, 'jpeg'],
  [0xf01e, 'png'],
  [0xf029, 'tiff'],
  [0xf02a, 'jpeg'],
])
const MARK = 16
const METAFILE_HEADER = 34
/** Windows wants its old pictures to begin like this; what comes between are their bounds. */
const WMF_KEY = 0x9ac6cdd7

/** In the order in which shapes count them. Undefined for one that no browser and no program could show. */
export function readOldPictures(drawings: Buffer): (OldPicture | undefined)[] {
  return recordsOf(drawings, STORE)
    .flatMap(({ data }) => recordsOf(data, ENTRY))
    .map(({ data }) => {
      // The name of the picture may stand before it.
      const [blip] = [...records(data.subarray(ENTRY_HEADER + (data[33] ?? 0)))]
      return blip && readPicture(blip)
    })
}

export function readPicturePlaces(drawings: Buffer): OldPicturePlace[] {
  return recordsOf(drawings, SHAPE).flatMap(({ data }) => {
    const shape = [...records(data)]
    const properties = shape.find(({ type }) => type === PROPERTIES)
    const anchor = shape.find(({ type }) => type === ANCHOR)?.data
    const picture = properties && pictureOf(properties)
    if (!picture || !anchor || anchor.length < 18) return []
    const corner = (at: number) => ({
      column: anchor.readUInt16LE(at),
      columnPart: anchor.readUInt16LE(at + 2) / 1024,
      row: anchor.readUInt16LE(at + 4),
      rowPart: anchor.readUInt16LE(at + 6) / 256,
    })
    return [{ picture: picture - 1, from: corner(2), to: corner(10) }]
  })
}

function pictureOf({ instance, data }: DrawingRecord): number | undefined {
  for (let at = 0; at < instance * 6 && at + 6 <= data.length; at += 6) {
    if ((data.readUInt16LE(at) & 0x3fff) === PICTURE_PROPERTY) return data.readUInt32LE(at + 2)
  }
  return undefined
}

function readPicture({ type, instance, data }: DrawingRecord): OldPicture | undefined {
  const extension = EXTENSIONS.get(type)
  if (!extension) return undefined
  // An odd instance has a second mark.
  const marks = MARK * (1 + (instance & 1))
  if (extension !== 'emf' && extension !== 'wmf') return { extension, bytes: data.subarray(marks + 1) }
  const header = data.subarray(marks, marks + METAFILE_HEADER)
  const stored = data.subarray(marks + METAFILE_HEADER)
  const bytes = header[32] === 0 ? inflateSync(stored, { maxOutputLength: Math.max(1, header.readUInt32LE(0)) }) : stored
  return { extension, bytes: extension === 'wmf' ? Buffer.concat([placeableHeader(header), bytes]) : bytes }
}

function placeableHeader(header: Buffer): Buffer {
  const start = Buffer.alloc(22)
  start.writeUInt32LE(WMF_KEY, 0)
  for (let at = 0; at < 4; at++) start.writeInt16LE(Math.max(-32_768, Math.min(32_767, header.readInt32LE(4 + at * 4))), 6 + at * 2)
  start.writeUInt16LE(96, 14)
  let sum = 0
  for (let at = 0; at < 20; at += 2) sum ^= start.readUInt16LE(at)
  start.writeUInt16LE(sum, 20)
  return start
}

/** All of one type, at any depth. Only containers hold others. */
function recordsOf(bytes: Buffer, wanted: number): DrawingRecord[] {
  return [...records(bytes)].flatMap(record => {
    if (record.type === wanted) return [record]
    const isContainer = record.type >= 0xf000 && record.type <= SHAPE
    return isContainer ? recordsOf(record.data, wanted) : []
  })
}

function* records(bytes: Buffer): Generator<DrawingRecord> {
  for (let at = 0; at + 8 <= bytes.length;) {
    const end = at + 8 + bytes.readUInt32LE(at + 4)
    yield { instance: bytes.readUInt16LE(at) >> 4, type: bytes.readUInt16LE(at + 2), data: bytes.subarray(at + 8, end) }
    at = end
  }
}
