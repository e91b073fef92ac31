// The samples of a TIFF, which lie in strips or tiles that are packed one by one.

import decoder, { type IFD } from 'utif2'
import type { Fields } from './directories'
import type { Samples } from './pixels'

/** Rows over the whole width, unpacked. */
export interface Band {
  rows: number
  planes: readonly Uint8Array[]
}

/** The layout of a whole picture, or of a piece of it. */
interface Layout extends Pick<Samples, 'bits' | 'count'> {
  width: number
  height: number
}

export const OLD_JPEG = 6
export const JPEG = 7
const DIFFERENCES = 2
const FLOAT_DIFFERENCES = 3
/** What a band may unpack to, whatever the file claims. */
const MAX_BAND = 256 * 2 ** 20
/** Room before the bytes of a piece, for a header that tells their order. */
const HEADER = 8

export function* readBands(bytes: Uint8Array, fields: Fields, layout: Layout & Pick<Samples, 'isPlanar'>): Iterable<Band> {
  const { width, height, bits, isPlanar } = layout
  const count = isPlanar ? 1 : layout.count
  const bytesOf = (pixels: number): number => Math.ceil((pixels * count * bits) / 8)
  if (fields.t259?.[0] === OLD_JPEG) {
    if (bytesOf(width) * height > MAX_BAND) throw new RangeError('the picture is too large')
    const whole = { ...fields } as unknown as IFD
    decoder.decodeImage(bytes.slice().buffer, whole)
    yield { rows: height, planes: [whole.data] }
    return
  }
  const isTiled = fields.t322 !== undefined
  const [tileWidth, tileHeight] = isTiled
    ? [fields.t322![0]!, fields.t323?.[0] ?? 0]
    : [width, Math.min(height, fields.t278?.[0] || height)]
  const [offsets, sizes] = isTiled ? [fields.t324, fields.t325] : [fields.t273, fields.t279]
  const across = Math.ceil(width / tileWidth)
  const down = Math.ceil(height / tileHeight)
  if (!offsets || !(bytesOf(across * tileWidth) * tileHeight <= MAX_BAND)) throw new RangeError('the picture has no pieces that fit')
  for (let band = 0; band < down; band++) {
    const rows = Math.min(tileHeight, height - band * tileHeight)
    const planes = Array.from({ length: isPlanar ? layout.count : 1 }, (_, plane) => {
      const pieces = Array.from({ length: across }, (_, column) => {
        const index = (plane * down + band) * across + column
        const [offset, size] = [offsets[index] ?? 0, sizes?.[index] ?? bytes.length]
        return unpacked(
          bytes.subarray(offset, offset + size),
          fields,
          { width: tileWidth, height: isTiled ? tileHeight : rows, bits, count },
          bytes[0]!,
        )
      })
      return pieces.length === 1 && !isTiled ? pieces[0]! : joinedRows(pieces, rows, bytesOf(tileWidth), bytesOf(width))
    })
    yield { rows, planes }
  }
}

function joinedRows(pieces: readonly Uint8Array[], rows: number, pieceStride: number, stride: number): Uint8Array {
  const band = new Uint8Array(stride * rows)
  for (const [column, piece] of pieces.entries()) {
    for (let row = 0; row < rows; row++) {
      const from = row * pieceStride
      const length = Math.min(pieceStride, stride - column * pieceStride)
      band.set(piece.subarray(from, from + length), row * stride + column * pieceStride)
    }
  }
  return band
}

/** The decoder gets each piece as a picture of its own. `order` is the first letter of the file, which says how its numbers are written. */
function unpacked(packed: Uint8Array, fields: Fields, { width, height, bits, count }: Layout, order: number): Uint8Array {
  if (fields.t259?.[0] === JPEG) return photograph(packed, fields)
  const bytes = new Uint8Array(HEADER + packed.length)
  bytes.fill(order, 0, 2)
  bytes.set(packed, HEADER)
  const { t317: predictor, t322: _, ...others } = fields
  const piece = {
    ...others,
    t256: [width],
    t257: [height],
    t258: Array.from({ length: count }, () => bits),
    t262: [...(fields.t262 ?? [0])],
    t273: [HEADER],
    t277: [count],
    t278: [height],
    t279: [packed.length],
    t284: [1],
    ...(predictor?.[0] === DIFFERENCES && { t317: predictor }),
  } as unknown as IFD
  decoder.decodeImage(bytes.buffer, piece)
  if (predictor?.[0] === FLOAT_DIFFERENCES) addDifferences(piece.data, width * count, bits / 8)
  return piece.data
}

/** The decoder of photographs is a part of the other one, which its types do not tell. */
interface PhotographDecoder {
  width: number
  height: number
  parse(bytes: Uint8Array): void
  getData(options: { width: number; height: number; forceRGB: boolean; isSourcePDF: boolean }): Uint8ClampedArray
}
const { JpegDecoder } = decoder as unknown as { JpegDecoder: new () => PhotographDecoder }
const MARKER = 2

/** Colours, whatever the samples were. Tables that all pieces need stand only once in the file, between the same two marks as each piece. */
function photograph(packed: Uint8Array, fields: Fields): Uint8Array {
  const tables = fields.t347?.slice(0, -MARKER) ?? []
  const bytes = new Uint8Array(tables.length + packed.length)
  bytes.set(tables)
  bytes.set(tables.length > 0 ? packed.subarray(MARKER) : packed, tables.length)
  const picture = new JpegDecoder()
  picture.parse(bytes)
  const { width, height } = picture
  const data = picture.getData({ width, height, forceRGB: true, isSourcePDF: true })
  return new Uint8Array(data.buffer, data.byteOffset, data.length)
}

/** The bytes of a row's numbers lie apart, all highest ones first, and each is less by the one before it. */
function addDifferences(data: Uint8Array, numbers: number, size: number): void {
  const stride = numbers * size
  for (let start = 0; start + stride <= data.length; start += stride) {
    const row = data.subarray(start, start + stride)
    for (let at = 1; at < stride; at++) row[at] = (row[at]! + row[at - 1]!) & 255
    const apart = row.slice()
    for (let at = 0; at < stride; at++) row[at] = apart[(size - 1 - (at % size)) * numbers + Math.floor(at / size)]!
  }
}
