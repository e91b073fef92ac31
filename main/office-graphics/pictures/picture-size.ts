// The size of a picture, read from the head of its file.

import { fromBase64 } from '../base64'
import { jpegSegments } from './jpeg-segments'

export interface PictureSize {
  width: number
  height: number
}

type Reader = (view: DataView) => PictureSize | undefined

/** By what the files begin with. */
const READERS: readonly (readonly [start: RegExp, read: Reader])[] = [
  [/^\x89PNG/, view => ({ width: view.getUint32(16), height: view.getUint32(20) })],
  [/^GIF8/, view => ({ width: view.getUint16(6, true), height: view.getUint16(8, true) })],
  // Rows that are stored from the top down have a height below 0.
  [/^BM/, view => ({ width: view.getInt32(18, true), height: Math.abs(view.getInt32(22, true)) })],
  [/^\xff\xd8\xff/, jpegSize],
  [/^RIFF[^]{4}WEBP/, webpSize],
]
const START_LENGTH = 16
/** Letters of a file in base64. The picture's size stands near the start, behind what cameras tell. */
const HEAD_LENGTH = 87_380
const BASE64_MARK = ';base64,'

const PIXELS_PER_INCH = 96
const CM_PER_INCH = 2.54
/** Less is no resolution, but a mistake. */
const LEAST_DENSITY = 10
const JPEG_START = 0xffd8
const APPLICATION_DATA = 0xe0
/** "JFIF" */
const JFIF = 0x4a464946
const PNG_START = 0x89504e47
/** "pHYs" */
const DENSITY = 0x70485973
/** "IDAT" */
const PIXELS = 0x49444154

/** In pixels. Nothing for files that are damaged or of other kinds. A text is a data URL. */
export function pictureSize(picture: Uint8Array | string): PictureSize | undefined {
  const bytes = typeof picture === 'string' ? headOf(picture) : picture
  if (!bytes) return undefined
  const start = String.fromCharCode(...bytes.subarray(0, START_LENGTH))
  const read = READERS.find(([pattern]) => pattern.test(start))?.[1]
  try {
    const size = read?.(new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength))
    return size && size.width > 0 && size.height > 0 ? size : undefined
  } catch (error) {
    // The file ends before its size.
    if (error instanceof RangeError) return undefined
    throw error
  }
}

/** In pixels of 1/96 inch, by the resolution that the file tells. A text is a data URL. */
export function naturalSize(picture: Uint8Array | string): PictureSize | undefined {
  const bytes = typeof picture === 'string' ? headOf(picture) : picture
  const size = bytes && pictureSize(bytes)
  if (!size) return undefined
  const scale = PIXELS_PER_INCH / (dotsPerInch(new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)) ?? PIXELS_PER_INCH)
  return { width: size.width * scale, height: size.height * scale }
}

function headOf(dataUrl: string): Uint8Array | undefined {
  const mark = dataUrl.indexOf(BASE64_MARK)
  const start = mark + BASE64_MARK.length
  return mark < 0 ? undefined : fromBase64(dataUrl.slice(start, start + HEAD_LENGTH))
}

/** The density of a JPEG or PNG that tells it. */
function dotsPerInch(view: DataView): number | undefined {
  const found = view.getUint16(0) === JPEG_START ? jpegDensity(view) : pngDensity(view)
  return found !== undefined && found >= LEAST_DENSITY ? found : undefined
}

function jpegDensity(view: DataView): number | undefined {
  for (const { marker, at } of jpegSegments(view)) {
    if (marker !== APPLICATION_DATA || view.getUint32(at) !== JFIF) continue
    const unit = view.getUint8(at + 7)
    return unit === 0 ? undefined : view.getUint16(at + 8) * (unit === 2 ? CM_PER_INCH : 1)
  }
  return undefined
}

/** The density stands before the pixels. */
function pngDensity(view: DataView): number | undefined {
  if (view.getUint32(0) !== PNG_START) return undefined
  for (let at = 8; at + 17 <= view.byteLength; at += 12 + view.getUint32(at)) {
    const kind = view.getUint32(at + 4)
    if (kind === PIXELS) return undefined
    if (kind === DENSITY) return view.getUint8(at + 16) === 1 ? (view.getUint32(at + 8) * CM_PER_INCH) / 100 : undefined
  }
  return undefined
}

function jpegSize(view: DataView): PictureSize | undefined {
  for (const { marker, at } of jpegSegments(view)) {
    // Start of frame: all but the tables of codes, and one that is reserved.
    const isFrame = marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker)
    if (isFrame) return { width: view.getUint16(at + 3), height: view.getUint16(at + 1) }
  }
  return undefined
}

function webpSize(view: DataView): PictureSize | undefined {
  switch (view.getUint32(12)) {
    // "VP8X"
    case 0x56503858:
      return { width: 1 + uint24(view, 24), height: 1 + uint24(view, 27) }
    // "VP8L"
    case 0x5650384c: {
      const bits = view.getUint32(21, true)
      return { width: 1 + (bits & 0x3fff), height: 1 + ((bits >>> 14) & 0x3fff) }
    }
    // "VP8 "
    case 0x56503820:
      return { width: view.getUint16(26, true) & 0x3fff, height: view.getUint16(28, true) & 0x3fff }
    default:
      return undefined
  }
}

function uint24(view: DataView, at: number): number {
  return view.getUint16(at, true) + (view.getUint8(at + 2) << 16)
}
