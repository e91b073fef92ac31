// Bitmaps as records hold them: a header, a table of colours or masks, and rows of pixels, mostly from the bottom up.

import type { Bytes } from '../bytes'
import type { Canvas, DrawingTools } from '../surface'

export interface Dib {
  /** Up to where the table of colours ends, or further. */
  header: Bytes
  bits: Bytes
  /** The bitmap's two colours are those of text and background at the time when it is painted. */
  isMask?: boolean
}

interface Header {
  size: number
  width: number
  height: number
  isTopDown: boolean
  bitCount: number
  compression: number
  colours: number
}

interface DibOptions {
  /** The fourth byte of each pixel says how much it covers, and the others are already less by as much. */
  isTranslucent?: boolean
  /** What dark and light pixels of a bitmap with two colours become; nothing for transparent. */
  twoColours?: readonly [string | undefined, string | undefined]
  /** Pixels of this colour become transparent: red in the lowest byte, then green and blue. */
  clearColour?: number
}

/** A page of A4 scanned at 600 dots an inch has 35 million. */
const MAX_PIXELS = 40_000_000
/** What a byte can hold: a pixel for each bit, or half of a long run. Where there are more, a short record asks for much memory. */
const PIXELS_OF_BYTE = 8
const PIXELS_OF_PACKED_BYTE = 128
/** Small bitmaps may be as empty as they like. */
const FREE_PIXELS = 65_536

const OLD_HEADER = 12
const PLAIN_HEADER = 40
const RLE8 = 1
const RLE4 = 2
const MASKED = 3

/** Nothing for a kind of bitmap that is not known. Rows that are missing stay transparent. */
export function dibCanvas(tools: DrawingTools, dib: Dib, { isTranslucent, twoColours, clearColour }: DibOptions = {}): Canvas | undefined {
  const header = readHeader(dib.header)
  if (!header || header.width * header.height > MAX_PIXELS) return undefined
  const { width, height, bitCount, compression } = header
  const isPacked = compression === RLE8 || compression === RLE4
  if (width * height > FREE_PIXELS + dib.bits.length * (isPacked ? PIXELS_OF_PACKED_BYTE : PIXELS_OF_BYTE)) return undefined
  const context = tools.canvas(width, height)
  const image = context.createImageData(width, height)
  const pixels = new Uint32Array(image.data.buffer)
  if (bitCount <= 8) {
    const colours = readColours(dib.header, header, bitCount === 1 ? twoColours : undefined)
    if (isPacked) readPacked(dib.bits, header, colours, pixels)
    else readIndexed(dib.bits, header, colours, pixels)
  } else if (bitCount === 24) readTriples(dib.bits, header, pixels)
  else readMasked(dib.bits, header, masksOf(dib.header, header), pixels)
  if (isTranslucent && bitCount === 32) readAlpha(dib.bits, header, image.data)
  if (clearColour !== undefined) {
    const clear = pixelWord(clearColour & 255, (clearColour >> 8) & 255, (clearColour >> 16) & 255)
    for (let at = 0; at < pixels.length; at++) if (pixels[at] === clear) pixels[at] = 0
  }
  context.putImageData(image, 0, 0)
  return context.canvas
}

export function isBottomUp({ header }: Dib): boolean {
  return readHeader(header)?.isTopDown === false
}

/** Where a bitmap lies in one piece, its pixels begin after its colours or masks. */
export function packedDib(bytes: Bytes): Dib {
  const header = readHeader(bytes)
  if (!header) return { header: bytes, bits: bytes.part(bytes.length) }
  const { size, bitCount, compression, colours } = header
  const table = bitCount <= 8 ? colours * (size === OLD_HEADER ? 3 : 4) : 0
  const masks = compression === MASKED && size === PLAIN_HEADER ? 12 : 0
  return { header: bytes, bits: bytes.part(Math.min(bytes.length, size + table + masks)) }
}

function readHeader(bytes: Bytes): Header | undefined {
  const size = bytes.uint32(0)
  if (size === OLD_HEADER) {
    const [width, height, bitCount] = [bytes.uint16(4), bytes.uint16(6), bytes.uint16(10)]
    return isKnown(bitCount, 0) && width > 0 && height > 0
      ? { size, width, height, isTopDown: false, bitCount, compression: 0, colours: 2 ** bitCount }
      : undefined
  }
  if (size < PLAIN_HEADER) return undefined
  const [width, signedHeight, bitCount, compression] = [bytes.int32(4), bytes.int32(8), bytes.uint16(14), bytes.uint32(16)]
  const height = Math.abs(signedHeight)
  if (!isKnown(bitCount, compression) || width <= 0 || height === 0) return undefined
  const all = 2 ** Math.min(8, bitCount)
  return { size, width, height, isTopDown: signedHeight < 0, bitCount, compression, colours: Math.min(bytes.uint32(32) || all, all) }
}

function isKnown(bitCount: number, compression: number): boolean {
  if (compression === RLE8) return bitCount === 8
  if (compression === RLE4) return bitCount === 4
  if (compression === MASKED) return bitCount === 16 || bitCount === 32
  return compression === 0 && [1, 4, 8, 16, 24, 32].includes(bitCount)
}

/** A pixel as canvases hold it on all machines that browsers run on: red in the lowest byte, and covering. */
function pixelWord(red: number, green: number, blue: number): number {
  return ((255 << 24) | (blue << 16) | (green << 8) | red) >>> 0
}

function colourWord(hex: string | undefined): number {
  if (hex === undefined) return 0
  const colour = parseInt(hex.slice(1), 16)
  return pixelWord(colour >> 16, (colour >> 8) & 255, colour & 255)
}

function readColours(bytes: Bytes, { size, colours }: Header, twoColours: DibOptions['twoColours']): number[] {
  const step = size === OLD_HEADER ? 3 : 4
  // A bitmap without a table is black where its bits are not set, and white where they are.
  if (twoColours && bytes.length < size + 2 * step) return twoColours.map(colourWord)
  return Array.from({ length: colours }, (_, index) => {
    const [blue, green, red] = bytes.list('uint8', size + index * step, 3) as [number, number, number]
    return twoColours ? colourWord(twoColours[red + green + blue > 382 ? 1 : 0]) : pixelWord(red, green, blue)
  })
}

/** Calls with the row of the picture, counted from the top, and where its bytes begin. */
function eachRow(bits: Bytes, { width, height, bitCount, isTopDown }: Header, read: (row: number, at: number) => void): void {
  const stride = Math.ceil((width * bitCount) / 32) * 4
  const padding = stride - Math.ceil((width * bitCount) / 8)
  // The last row may lack what only fills it up.
  const stored = Math.min(height, Math.floor((bits.length + padding) / stride))
  for (let row = 0; row < stored; row++) read(isTopDown ? row : height - 1 - row, row * stride)
}

const BLACK = pixelWord(0, 0, 0)

function readIndexed(bits: Bytes, header: Header, colours: readonly number[], pixels: Uint32Array): void {
  const { width, bitCount } = header
  const { array } = bits
  const [perByte, mask] = [8 / bitCount, (1 << bitCount) - 1]
  eachRow(bits, header, (row, start) => {
    for (let x = 0; x < width; x++) {
      const byte = array[start + Math.floor(x / perByte)]!
      pixels[row * width + x] = colours[(byte >> (8 - bitCount * ((x % perByte) + 1))) & mask] ?? BLACK
    }
  })
}

function readTriples(bits: Bytes, header: Header, pixels: Uint32Array): void {
  const { array } = bits
  eachRow(bits, header, (row, start) => {
    for (let x = 0, at = start; x < header.width; x++, at += 3) {
      pixels[row * header.width + x] = pixelWord(array[at + 2]!, array[at + 1]!, array[at]!)
    }
  })
}

type Masks = readonly [red: number, green: number, blue: number]

/** Longer headers hold their masks themselves, at the place where others are followed by them. */
function masksOf(bytes: Bytes, { compression, bitCount }: Header): Masks {
  if (compression === MASKED) return [bytes.uint32(PLAIN_HEADER), bytes.uint32(PLAIN_HEADER + 4), bytes.uint32(PLAIN_HEADER + 8)]
  return bitCount === 16 ? [0x7c00, 0x3e0, 0x1f] : [0xff0000, 0xff00, 0xff]
}

function readMasked(bits: Bytes, header: Header, masks: Masks, pixels: Uint32Array): void {
  const { width, bitCount } = header
  const channels = masks.map(mask => {
    const shift = mask === 0 ? 0 : 31 - Math.clz32(mask & -mask)
    return { mask, shift, scale: 255 / (mask >>> shift || 1) }
  })
  eachRow(bits, header, (row, start) => {
    for (let x = 0; x < width; x++) {
      const word = bitCount === 16 ? bits.uint16(start + x * 2) : bits.uint32(start + x * 4)
      const [red, green, blue] = channels.map(({ mask, shift, scale }) => Math.round(((word & mask) >>> shift) * scale))
      pixels[row * width + x] = pixelWord(red!, green!, blue!)
    }
  })
}

/** Canvases want colours as they were before they were made less. */
function readAlpha(bits: Bytes, header: Header, data: Uint8ClampedArray): void {
  const { width } = header
  eachRow(bits, header, (row, start) => {
    for (let x = 0; x < width; x++) {
      const [at, alpha] = [(row * width + x) * 4, bits.uint8(start + x * 4 + 3)]
      for (let channel = at; channel < at + 3; channel++) data[channel] = alpha === 0 ? 0 : (data[channel]! * 255) / alpha
      data[at + 3] = alpha
    }
  })
}

/** Runs of pixels, always from the bottom up. What is passed over stays transparent. */
function readPacked(bits: Bytes, { width, height, compression }: Header, colours: readonly number[], pixels: Uint32Array): void {
  const { array } = bits
  const isFour = compression === RLE4
  let [x, line, at] = [0, 0, 0]
  const set = (index: number): void => {
    const colour = colours[index]
    if (x < width && colour !== undefined) pixels[(height - 1 - line) * width + x] = colour
    x++
  }
  while (line < height && at + 1 < array.length) {
    const [count, value] = [array[at]!, array[at + 1]!]
    at += 2
    if (count > 0) for (let index = 0; index < count; index++) set(isFour ? (index % 2 === 0 ? value >> 4 : value & 15) : value)
    else if (value === 0) [x, line] = [0, line + 1]
    else if (value === 1) return
    else if (value === 2) [x, line, at] = [x + (array[at] ?? 0), line + (array[at + 1] ?? 0), at + 2]
    else {
      const length = isFour ? Math.ceil(value / 2) : value
      for (let index = 0; index < value; index++) {
        const byte = array[at + (isFour ? index >> 1 : index)] ?? 0
        set(isFour ? (index % 2 === 0 ? byte >> 4 : byte & 15) : byte)
      }
      at += length + (length % 2)
    }
  }
}
