// Pixels as PNG.

import { crc32, deflateSync } from 'node:zlib'

const SIGNATURE = [137, 80, 78, 71, 13, 10, 26, 10]
const TRUECOLOUR_WITH_ALPHA = 6

interface Pixels {
  /** The rows from the top, four bytes a pixel. */
  rgba: Uint8Array
  width: number
  height: number
}

export interface Png {
  data: Uint8Array
  mime: 'image/png'
  pixelWidth: number
  pixelHeight: number
}

export function pngOf({ rgba, width, height }: Pixels): Png {
  return { data: encodeRgbaPng(rgba, width, height), mime: 'image/png', pixelWidth: width, pixelHeight: height }
}

function encodeRgbaPng(rgba: Uint8Array, width: number, height: number): Uint8Array {
  const rowLength = width * 4
  // Without this check a short buffer would pass silently, its last rows left as zeros, which is
  // transparent black. Two by three pixels need 24 bytes.
  if (rgba.length !== rowLength * height) throw new RangeError(`rgba buffer is ${rgba.length} bytes, expected ${rowLength * height}`)
  const header = Buffer.alloc(13)
  header.writeUInt32BE(width, 0)
  header.writeUInt32BE(height, 4)
  header.set([8, TRUECOLOUR_WITH_ALPHA, 0, 0, 0], 8)
  // A zero before each row says that it is stored as it is.
  const rows = Buffer.alloc((rowLength + 1) * height)
  // With two pixels a row, rowLength is 8 and row 1 fills bytes 10 to 17, so byte 9 keeps its
  // zero.
  for (let row = 0; row < height; row++) rows.set(rgba.subarray(row * rowLength, (row + 1) * rowLength), row * (rowLength + 1) + 1)
  const parts = [chunk('IHDR', header), chunk('IDAT', deflateSync(rows, { level: 1 })), chunk('IEND', new Uint8Array())]
  return new Uint8Array(Buffer.concat([new Uint8Array(SIGNATURE), ...parts]))
}

function chunk(type: string, data: Uint8Array): Uint8Array {
  // Length, type and checksum take four bytes each around the data, so an empty IEND is 12 long.
  const bytes = Buffer.alloc(data.length + 12)
  bytes.writeUInt32BE(data.length, 0)
  bytes.write(type, 4, 'latin1')
  bytes.set(data, 8)
  // The checksum covers type and data but not the length, so both must be written before it is
  // taken.
  bytes.writeUInt32BE(crc32(bytes.subarray(4, -4)), data.length + 8)
  return bytes
}
