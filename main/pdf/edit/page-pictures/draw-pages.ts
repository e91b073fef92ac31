// What the page shows while pictures are edited: a picture by itself, and the page without it.

import { bitmapToRgba, drawPage, objectBounds } from '../../pdfium'
import { pngOf } from '../../png'
import type { PageImageRequest } from '../channels'
import { visitPages, type OpenDocument } from '../page-content'
import { matchImage } from './page-images'

const RENDER_MAX_PX = 2400
/** A page taken over by others may ask for any size. */
const PAGE_MAX_PIXELS = 24_000_000

/** Nothing when there is no picture at this place. */
export function drawPageImage(document: OpenDocument, { pageIndex, rect, scale = 1 }: PageImageRequest): Uint8Array | undefined {
  const { pdfium, doc } = document
  let png: Uint8Array | undefined
  visitPages(document, [{ pageIndex }], {
    unreadable: () => {},
    visit(page) {
      const found = matchImage(page, rect)
      if (!found) return
      const { x0, y0, x1, y1 } = objectBounds(pdfium, found.obj)!
      const side = Math.max(x1 - x0, y1 - y0)
      const factor = Math.min(Math.max(1, scale), side > 0 ? RENDER_MAX_PX / side : 1)
      if (factor > 1) pdfium.FPDFPageObj_Transform(found.obj, factor, 0, 0, factor, 0, 0)
      const bitmap = pdfium.FPDFImageObj_GetRenderedBitmap(doc, page.page, found.obj)
      if (bitmap === 0) return
      const image = bitmapToRgba(pdfium, bitmap)
      png = image && pngOf(image).data
      pdfium.FPDFBitmap_Destroy(bitmap)
    },
  })
  return png
}

/** A whole page with its annotations, `scale` pixels for each point. */
export function drawWholePage(document: OpenDocument, pageIndex: number, scale: number): Uint8Array {
  const { pdfium } = document
  let png: Uint8Array | undefined
  visitPages(document, [{ pageIndex }], {
    visit({ page }) {
      const sides = [pdfium.FPDF_GetPageWidthF(page), pdfium.FPDF_GetPageHeightF(page)]
      const [width, height] = sides.map(side => Math.max(1, Math.round(side * scale))) as [number, number]
      if (!(width * height <= PAGE_MAX_PIXELS)) throw new RangeError('pdf: the picture of the page is too large')
      const image = drawPage(pdfium, page, { width, height, hasAnnotations: true, hasFields: true })
      png = image && pngOf(image).data
    },
  })
  if (!png) throw new Error('page does not exist')
  return png
}
