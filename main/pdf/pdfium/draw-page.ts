// A page, or a part of it, as pixels.

import type { RgbaImage } from './bitmap'
import { FPDF_ANNOT_WIDGET } from './constants'
import { withAlloc } from './memory'
import type { Pdfium } from './module'

export interface PageDrawing {
  /** The width of the picture, in pixels. */
  width: number
  height: number
  /** Where the whole page lies in the picture, which it fills when this is not given. */
  place?: { left: number; top: number; width: number; height: number }
  /** The picture has no paper, which is white otherwise. */
  isTransparent?: boolean
  hasAnnotations?: boolean
  /** What forms were filled in with, buttons and visible signatures. */
  hasFields?: boolean
}

/** The page's own turn counts all the same. */
const UPRIGHT = 0
const DRAW_ANNOTATIONS = 0x01
const RED_FIRST = 0x10
const WHITE = 0xffffffff
const TRANSPARENT = 0
/** Hidden everywhere, or on screens. */
const UNSEEN = 2 | 32

/** Nothing when there is no room for the picture. */
export function drawPage(
  pdfium: Pdfium,
  page: number,
  { width, height, place = { left: 0, top: 0, width, height }, isTransparent, hasAnnotations, hasFields }: PageDrawing,
): RgbaImage | undefined {
  const bitmap = pdfium.FPDFBitmap_Create(width, height, 1)
  if (bitmap === 0) return undefined
  try {
    pdfium.FPDFBitmap_FillRect(bitmap, 0, 0, width, height, isTransparent ? TRANSPARENT : WHITE)
    const flags = RED_FIRST | (hasAnnotations ? DRAW_ANNOTATIONS : 0)
    pdfium.FPDF_RenderPageBitmap(bitmap, page, place.left, place.top, place.width, place.height, UPRIGHT, flags)
    if (hasFields) drawFields(pdfium, page, bitmap, place)
    const pixels = pdfium.FPDFBitmap_GetBuffer(bitmap)
    return { rgba: pdfium.memory.HEAPU8.slice(pixels, pixels + width * height * 4), width, height }
  } finally {
    pdfium.FPDFBitmap_Destroy(bitmap)
  }
}

/** PDFium leaves them to the program in which forms are filled in. */
function drawFields(pdfium: Pdfium, page: number, bitmap: number, { left, top, width, height }: NonNullable<PageDrawing['place']>): void {
  const [across, down] = [width / pdfium.FPDF_GetPageWidthF(page), height / pdfium.FPDF_GetPageHeightF(page)]
  withAlloc(pdfium, 24, matrix => {
    pdfium.memory.HEAPF32.set([across, 0, 0, down, left, top], matrix / 4)
    const count = pdfium.FPDFPage_GetAnnotCount(page)
    for (let at = 0; at < count; at++) {
      const annotation = pdfium.FPDFPage_GetAnnot(page, at)
      if (annotation === 0) continue
      const isField = pdfium.FPDFAnnot_GetSubtype(annotation) === FPDF_ANNOT_WIDGET
      const isSeen = isField && (pdfium.FPDFAnnot_GetFlags(annotation) & UNSEEN) === 0
      if (isSeen) pdfium.EPDF_RenderAnnotBitmap(bitmap, page, annotation, 0, matrix, RED_FIRST)
      pdfium.FPDFPage_CloseAnnot(annotation)
    }
  })
}
