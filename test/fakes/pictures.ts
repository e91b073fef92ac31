// Small pictures of the kinds that no browser reads, and something to draw them on.

import { createCanvas, loadImage, type SKRSContext2D } from '@napi-rs/canvas'
import type { Canvas, DrawingTools } from '../../main/office-graphics/metafile'

export const TOOLS: DrawingTools = {
  canvas: (width, height) => createCanvas(width, height).getContext('2d') as unknown as ReturnType<DrawingTools['canvas']>,
  picture: async bytes => (await loadImage(Buffer.from(bytes))) as unknown as Canvas,
  fontFamily: name => `'${name}','Liberation Sans',sans-serif`,
}

/** The colour of a pixel as three digits, of which there are six, or "" where nothing was painted: soft edges differ between machines. */
export function colourAt(canvas: Canvas, x: number, y: number): string {
  const context = (canvas as unknown as { getContext(kind: '2d'): SKRSContext2D }).getContext('2d')
  const [red, green, blue, alpha] = context.getImageData(x, y, 1, 1).data
  return alpha === 0 ? '' : [red!, green!, blue!].map(channel => (Math.round(channel / 51) * 3).toString(16)).join('')
}

/** Its number, and its fields: whole numbers take four bytes, others are given as bytes. */
export type EmfRecord = readonly [type: number, ...fields: (number | Uint8Array)[]]

/** A picture of 100 by 100 units of a device that has ten in a millimetre. */
export function emfBytes(records: readonly EmfRecord[]): Uint8Array {
  const header = emfRecord([1, 0, 0, 99, 99, 0, 0, 1000, 1000, 0x464d4520, 0x10000, 0, 0, 0, 0, 0, 0, 1000, 1000, 100, 100])
  return Buffer.concat([header, ...records.map(emfRecord), emfRecord([14, 0, 0, 20])])
}

function emfRecord([type, ...fields]: EmfRecord): Buffer {
  const data = Buffer.concat(fields.map(field => (typeof field === 'number' ? int32(field) : field)))
  const padding = Buffer.alloc((4 - (data.length % 4)) % 4)
  return Buffer.concat([int32(type), int32(8 + data.length + padding.length), data, padding])
}

export function int32(...numbers: number[]): Buffer {
  const bytes = Buffer.alloc(numbers.length * 4)
  numbers.forEach((number, index) => bytes.writeInt32LE(number | 0, index * 4))
  return bytes
}

export function float32(...numbers: number[]): Buffer {
  return Buffer.from(Float32Array.from(numbers).buffer)
}

export function int16(...numbers: number[]): Buffer {
  return Buffer.from(Int16Array.from(numbers).buffer)
}

/** A comment with records of EMF+: number, flags and data of each. */
export function plusComment(...records: readonly (readonly [type: number, flags: number, data?: Uint8Array])[]): EmfRecord {
  const all = Buffer.concat(
    records.flatMap(([type, flags, data = new Uint8Array()]) => [int16(type, flags), int32(12 + data.length, data.length), data]),
  )
  return [70, all.length + 4, 0x2b464d45, all]
}

/** A picture of 100 by 100 units. Records are their numbers and short numbers. */
export function wmfBytes(records: readonly (readonly [type: number, ...fields: number[]])[]): Uint8Array {
  const box = Buffer.concat([int32(0x9ac6cdd7 | 0), int16(0, 0, 0, 100, 100, 96, 0, 0, 0)])
  const all = [...records, [0]].map(([type, ...fields]) => Buffer.concat([int32(3 + fields.length), int16(type!, ...fields)]))
  return Buffer.concat([box, int16(1, 9, 0x300, 0, 0, 0, 0, 0, 0), ...all])
}

export interface TiffImage {
  width: number
  height: number
  data: Uint8Array
  /** In how many strips of the same length the data lie; one when absent. */
  strips?: number
  /** By their numbers, each with short numbers. */
  fields?: Readonly<Record<number, readonly number[]>>
}

/** Without other fields, three bytes for each pixel. */
export function tiffBytes(...images: readonly TiffImage[]): Uint8Array {
  const parts: Buffer[] = [Buffer.from('II*\0'), int32(8)]
  let at = 8
  for (const [index, { width, height, data, strips = 1, fields }] of images.entries()) {
    const all = { 256: [width], 257: [height], 258: [8, 8, 8], 259: [1], 262: [2], 277: [3], 278: [height], ...fields }
    const entries = Object.entries(all).map(([tag, values]) => ({
      tag: Number(tag),
      type: 3,
      values: int16(...values),
      count: values.length,
    }))
    const size = 2 + (entries.length + 2) * 12 + 4
    const later: Buffer[] = []
    let free = at + size
    const place = (values: Buffer): Buffer => {
      if (values.length <= 4) return Buffer.concat([values, Buffer.alloc(4 - values.length)])
      later.push(values)
      free += values.length
      return int32(free - values.length)
    }
    const rows = entries.map(({ tag, type, values, count }) => Buffer.concat([int16(tag, type), int32(count), place(values)]))
    const length = data.length / strips
    const start = free + (strips > 1 ? strips * 8 : 0)
    const offsets = Array.from({ length: strips }, (_, strip) => start + strip * length)
    for (const [tag, values] of [
      [273, offsets],
      [279, offsets.map(() => length)],
    ] as const) {
      rows.push(Buffer.concat([int16(tag, 4), int32(strips), place(int32(...values))]))
    }
    const end = free + data.length
    parts.push(int16(rows.length), ...rows, int32(index === images.length - 1 ? 0 : end), ...later, Buffer.from(data))
    at = end
  }
  return Buffer.concat(parts)
}

/** Half a billion pixels, as a file of 60 kB can hold. */
export function endlessPng(): Uint8Array {
  const file = Buffer.alloc(60_000)
  file.write('\x89PNG\r\n\x1a\n\0\0\0\rIHDR', 'latin1')
  for (const at of [16, 20]) file.writeUInt32BE(23_000, at)
  return file
}
