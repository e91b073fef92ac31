// Pixels that PDFium drew.

import { BITMAP_FORMAT_BGR, BITMAP_FORMAT_BGRA, BITMAP_FORMAT_BGRX, BITMAP_FORMAT_GRAY } from './constants'
import type { Pdfium } from './module'

/** Rows from top to bottom, each pixel red, green, blue, alpha. */
export interface RgbaImage {
  rgba: Uint8Array
  width: number
  height: number
}

/**
 * Bytes from one pixel to the next. A format without an entry makes `bitmapToRgba` return nothing.
 */
const BYTES_PER_PIXEL: Readonly<Record<number, number>> = {
  [BITMAP_FORMAT_GRAY]: 1,
  [BITMAP_FORMAT_BGR]: 3,
  [BITMAP_FORMAT_BGRX]: 4,
  [BITMAP_FORMAT_BGRA]: 4,
}

/** Nothing for a bitmap without pixels or in a format that is not listed. */
export function bitmapToRgba(pdfium: Pdfium, bitmap: number): RgbaImage | undefined {
  const width = pdfium.FPDFBitmap_GetWidth(bitmap)
  const height = pdfium.FPDFBitmap_GetHeight(bitmap)
  const format = pdfium.FPDFBitmap_GetFormat(bitmap)
  const buffer = pdfium.FPDFBitmap_GetBuffer(bitmap)
  const step = BYTES_PER_PIXEL[format]
  // A buffer of 0 is a null pointer; reading on would copy bytes from the start of the memory.
  if (width <= 0 || height <= 0 || buffer === 0 || step === undefined) return undefined
  const stride = pdfium.FPDFBitmap_GetStride(bitmap)
  const source = pdfium.memory.HEAPU8
  const rgba = new Uint8Array(width * height * 4)
  // Offsets within a pixel, whose first byte is blue. Grey has one byte, so all three colours read
  // it.
  const [red, green] = format === BITMAP_FORMAT_GRAY ? [0, 0] : [2, 1]
  let to = 0
  for (let row = 0; row < height; row++) {
    // Rows start a stride apart, which can be more than width times step when rows are padded.
    let from = buffer + row * stride
    for (let column = 0; column < width; column++, from += step, to += 4) {
      rgba[to] = source[from + red]!
      rgba[to + 1] = source[from + green]!
      rgba[to + 2] = source[from]!
      // Only BGRA carries alpha; the fourth byte of BGRX is ignored and the pixel made opaque.
      rgba[to + 3] = format === BITMAP_FORMAT_BGRA ? source[from + 3]! : 255
    }
  }
  return { rgba, width, height }
}
