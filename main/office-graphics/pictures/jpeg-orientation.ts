// Cameras store how a photograph was held. Presentations show the pixels as they are stored, and browsers would turn them.

import type { ReadonlyBytes } from '../../../common'
import { jpegSegments } from './jpeg-segments'

const APP1 = 0xe1
const EXIF = [0x45, 0x78, 0x69, 0x66, 0, 0]
const ORIENTATION = 0x0112
const ENTRY_LENGTH = 12

/** The same bytes where there is nothing to take back. */
export function withoutOrientation(jpeg: ReadonlyBytes): ReadonlyBytes {
  const view = new DataView(jpeg.buffer, jpeg.byteOffset, jpeg.byteLength)
  try {
    const place = orientationPlace(view)
    if (!place || view.getUint16(place.at, place.isLittle) <= 1) return jpeg
    // `slice` of a Buffer is a window onto the opened file, not a copy.
    const upright = new Uint8Array(jpeg)
    new DataView(upright.buffer).setUint16(place.at, 1, place.isLittle)
    return upright
  } catch (error) {
    // The file ends too early, which is for whoever shows it to tell.
    if (error instanceof RangeError) return jpeg
    throw error
  }
}

function orientationPlace(view: DataView): { at: number; isLittle: boolean } | undefined {
  for (const { marker, at } of jpegSegments(view)) {
    const isExif = marker === APP1 && EXIF.every((byte, index) => view.getUint8(at + index) === byte)
    if (isExif) return inDirectory(view, at + EXIF.length)
  }
  return undefined
}

/** `tiff` is where the header stands from which the offsets count. */
function inDirectory(view: DataView, tiff: number): { at: number; isLittle: boolean } | undefined {
  const isLittle = view.getUint16(tiff) === 0x4949
  const directory = tiff + view.getUint32(tiff + 4, isLittle)
  const count = view.getUint16(directory, isLittle)
  for (let index = 0; index < count; index++) {
    const entry = directory + 2 + index * ENTRY_LENGTH
    if (view.getUint16(entry, isLittle) === ORIENTATION) return { at: entry + 8, isLittle }
  }
  return undefined
}
