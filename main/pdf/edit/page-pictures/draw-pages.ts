// What the page shows while pictures are edited: a picture by itself, and what lies behind it.

import { bitmapToRgba, drawPage, objectBounds, type PageDrawing, type Pdfium } from '../../pdfium'
import { pngOf } from '../../png'
import type { PageImageRequest, PagePreviewRequest } from '../channels'
import { removeObjects, visitPages, type OpenDocument } from '../page-content'
import { removeAnnotations } from '../saved-annotations'
import { matchImage } from './page-images'

const RENDER_MAX_PX = 2400
/** A page taken over by others may ask for any size. */
const PREVIEW_MAX_PIXELS = 24_000_000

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

/** Nothing when there is nothing to draw. */
export function drawPagePreview(document: OpenDocument, request: PagePreviewRequest): Uint8Array | undefined {
  const { pageIndex, excludeRects, excludeAnnots = [], clip, pxWidth, rotate } = request
  if (!(clip.width > 0) || !(clip.height > 0) || !(pxWidth > 0)) return undefined
  const { pdfium } = document
  let png: Uint8Array | undefined
  visitPages(document, [{ pageIndex }], {
    unreadable: () => {},
    visit(page) {
      for (const rect of excludeRects) {
        const found = matchImage(page, rect)
        if (found) removeObjects(page, [found.obj])
      }
      removeAnnotations(
        page,
        excludeAnnots.filter(annotation => annotation.pageIndex === pageIndex),
      )
      png = drawClip(pdfium, page.page, {
        clip,
        scale: pxWidth / clip.width,
        rotate,
        hasAnnotations: excludeAnnots.length > 0,
      })
    },
  })
  return png
}

/** A whole page with its annotations. */
export function drawWholePage(document: OpenDocument, pageIndex: number, scale: number): Uint8Array {
  const { pdfium } = document
  let png: Uint8Array | undefined
  visitPages(document, [{ pageIndex }], {
    visit({ page }) {
      const clip = { x: 0, y: 0, width: pdfium.FPDF_GetPageWidthF(page), height: pdfium.FPDF_GetPageHeightF(page) }
      png = drawClip(pdfium, page, { clip, scale, rotate: 0, hasAnnotations: true, hasFields: true })
    },
  })
  if (!png) throw new Error('page does not exist')
  return png
}

interface Drawn extends Pick<PagePreviewRequest, 'clip' | 'rotate'>, Pick<PageDrawing, 'hasAnnotations' | 'hasFields'> {
  /** Pixels for each point. */
  scale: number
}

function drawClip(pdfium: Pdfium, page: number, { clip, scale, rotate, ...look }: Drawn): Uint8Array | undefined {
  const [width, height] = [clip.width, clip.height].map(length => Math.max(1, Math.round(length * scale))) as [number, number]
  if (!(width * height <= PREVIEW_MAX_PIXELS)) throw new RangeError('pdf: the picture of the page is too large')
  const turns = ((rotate % 4) + 4) % 4
  const size = [pdfium.FPDF_GetPageWidthF(page), pdfium.FPDF_GetPageHeightF(page)].map(length => Math.round(length * scale))
  const [shownWidth, shownHeight] = (turns % 2 === 1 ? size.toReversed() : size) as [number, number]
  const place = { left: Math.round(-clip.x * scale), top: Math.round(-clip.y * scale), width: shownWidth, height: shownHeight }
  const image = drawPage(pdfium, page, { width, height, place, turns, ...look })
  return image && pngOf(image).data
}
