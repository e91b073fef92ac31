// A page, or a part of it, as pixels.

import type { RgbaImage } from './bitmap'
import type { Pdfium } from './module'

export interface PageDrawing {
  /** Of the picture, in pixels. */
  width: number
  height: number
  /** Where the whole page lies in the picture, which it fills when this is not given. */
  place?: { left: number; top: number; width: number; height: number }
  /** Quarter turns, clockwise; `place` is that of the turned page. */
  turns?: number
  /** Else the paper is white. */
  isTransparent?: boolean
  hasAnnotations?: boolean
}

const DRAW_ANNOTATIONS = 0x01
const RED_FIRST = 0x10
const WHITE = 0xffffffff
const TRANSPARENT = 0

/** Nothing when there is no room for the picture. */
export function drawPage(
  pdfium: Pdfium,
  page: number,
  { width, height, place = { left: 0, top: 0, width, height }, turns = 0, isTransparent = false, hasAnnotations = false }: PageDrawing,
): RgbaImage | undefined {
  const bitmap = pdfium.FPDFBitmap_Create(width, height, 1)
  if (bitmap === 0) return undefined
  try {
    pdfium.FPDFBitmap_FillRect(bitmap, 0, 0, width, height, isTransparent ? TRANSPARENT : WHITE)
    const flags = RED_FIRST | (hasAnnotations ? DRAW_ANNOTATIONS : 0)
    pdfium.FPDF_RenderPageBitmap(bitmap, page, place.left, place.top, place.width, place.height, turns, flags)
    const pixels = pdfium.FPDFBitmap_GetBuffer(bitmap)
    return { rgba: pdfium.memory.HEAPU8.slice(pixels, pixels + width * height * 4), width, height }
  } finally {
    pdfium.FPDFBitmap_Destroy(bitmap)
  }
}
