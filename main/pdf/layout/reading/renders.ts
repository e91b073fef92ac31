// Pages as pictures.

import { drawPage, topObjects, withAlloc, withPdfDocument, type PageDrawing, type Pdfium, type RgbaImage } from '../../pdfium'
import { pngOf } from '../../png'
import { mapPoint, rectHeight, rectHolds, rectWidth, type Rect } from '../measures'
import type { PageRender } from '../records'
import { isWritten } from '../text'
import { emptyFields } from './form-fields'
import { textObjects } from './page-objects'
import { turnToDisplay } from './page-space'

/** Pixels per point. */
const RENDER_SCALE = 2
const MAX_PIXELS = 24_000_000
/** All channels from here on are near white. */
export const WHITE_MIN = 242
const PIXEL_SAMPLE_STEP = 4
const LAST_CODE_POINT = 0x10ffff

export function wholePage(pdfium: Pdfium, page: number): Rect {
  return { x0: 0, y0: 0, x1: pdfium.FPDF_GetPageWidthF(page), y1: pdfium.FPDF_GetPageHeightF(page) }
}

/**
 * The pixels of a region of the page as shown, without annotations unless it is to have them. A large one is drawn smaller, so that it
 * fits into memory; nothing when PDFium cannot draw it.
 */
export function renderPixels(
  pdfium: Pdfium,
  page: number,
  region: Rect,
  wantedScale: number,
  look: Pick<PageDrawing, 'isTransparent' | 'hasAnnotations' | 'hasFields'> = {},
): RgbaImage | undefined {
  const [widthPt, heightPt] = [rectWidth(region), rectHeight(region)]
  const scale = Math.min(wantedScale, Math.sqrt(MAX_PIXELS / (widthPt * heightPt)))
  const width = Math.max(1, Math.floor(widthPt * scale))
  const height = Math.max(1, Math.floor(heightPt * scale))
  const whole = wholePage(pdfium, page)
  const place = {
    left: Math.round(-region.x0 * scale),
    top: Math.round((region.y1 - whole.y1) * scale),
    width: Math.round(whole.x1 * scale),
    height: Math.round(whole.y1 * scale),
  }
  return drawPage(pdfium, page, { width, height, place, ...look })
}

/** As a person sees it, with marks and fields. */
export function renderPagePng(pdfium: Pdfium, page: number, scale = RENDER_SCALE): PageRender | undefined {
  const image = renderPixels(pdfium, page, wholePage(pdfium, page), scale, { hasAnnotations: true, hasFields: true })
  return image && pngOf(image)
}

export function renderRegionPng(pdfium: Pdfium, page: number, region: Rect, scale = RENDER_SCALE): PageRender | undefined {
  const image = renderPixels(pdfium, page, region, scale)
  return image && pngOf(image)
}

/** Works on a page of its own, so that objects can be taken out of it. The document stays as it is. */
export function withPageCopy<Result>(pdfium: Pdfium, doc: number, pageIndex: number, use: (page: number) => Result): Result | undefined {
  const page = pdfium.FPDF_LoadPage(doc, pageIndex)
  if (page === 0) return undefined
  try {
    return use(page)
  } finally {
    pdfium.FPDF_ClosePage(page)
  }
}

/** Keeps some of the page's own objects. */
export function keepObjects(pdfium: Pdfium, page: number, stays: (index: number) => boolean): void {
  for (let index = pdfium.FPDFPage_CountObjects(page) - 1; index >= 0; index--) {
    const object = stays(index) ? 0 : pdfium.FPDFPage_GetObject(page, index)
    if (object !== 0 && pdfium.FPDFPage_RemoveObject(page, object)) pdfium.FPDFPageObj_Destroy(object)
  }
}

/** `use` gets a function that draws the page as if it had only some of its own objects, without the words in them. */
export function drawingParts<Result>(
  pdfium: Pdfium,
  page: number,
  use: (drawOnly: <Drawn>(objects: readonly number[], draw: () => Drawn) => Drawn) => Result,
): Result {
  const show = (objects: readonly number[], isShown: boolean): void => {
    for (const object of objects) pdfium.FPDFPageObj_SetIsActive(object, Number(isShown))
  }
  const objects = topObjects(pdfium, page)
  // Those within forms stay hidden.
  const all = [...objects, ...textObjects(pdfium, objects)]
  show(all, false)
  try {
    return use((objects, draw) => {
      show(objects, true)
      const drawn = draw()
      show(objects, false)
      return drawn
    })
  } finally {
    show(all, true)
  }
}

/**
 * With its fields, but without what was written into them, which is gone from then on. In the regions that are `drawn` words stay. Nothing
 * when nothing else is on the page.
 */
export function renderWithoutWords(pdfium: Pdfium, doc: number, pageIndex: number, drawn: readonly Rect[]): PageRender | undefined {
  return withPageCopy(pdfium, doc, pageIndex, page => {
    for (const object of wordsOutside(pdfium, page, drawn)) pdfium.FPDFPageObj_SetIsActive(object, 0)
    emptyFields(pdfium, doc, page)
    const image = renderPixels(pdfium, page, wholePage(pdfium, page), RENDER_SCALE, { hasAnnotations: true, hasFields: true })
    return image && !isNearWhiteImage(image) ? pngOf(image) : undefined
  })
}

function wordsOutside(pdfium: Pdfium, page: number, regions: readonly Rect[]): Set<number> {
  const { matrix } = turnToDisplay(pdfium, page)
  const textPage = pdfium.FPDFText_LoadPage(page)
  const objects = new Set<number>()
  withAlloc(pdfium, 16, origin => {
    for (let at = 0; at < pdfium.FPDFText_CountChars(textPage); at++) {
      const object = pdfium.FPDFText_GetTextObject(textPage, at)
      if (object === 0 || objects.has(object) || !isWord(pdfium.FPDFText_GetUnicode(textPage, at))) continue
      pdfium.FPDFText_GetCharOrigin(textPage, at, origin, origin + 8)
      const { x, y } = mapPoint(matrix, { x: pdfium.memory.HEAPF64[origin / 8]!, y: pdfium.memory.HEAPF64[origin / 8 + 1]! })
      if (!regions.some(region => rectHolds(region, x, y))) objects.add(object)
    }
  })
  pdfium.FPDFText_ClosePage(textPage)
  return objects
}

function isWord(code: number): boolean {
  return code > 0 && code <= LAST_CODE_POINT && isWritten(String.fromCodePoint(code))
}

export function renderPageByIndex(pdfium: Pdfium, doc: number, pageIndex: number, scale?: number): PageRender | undefined {
  return withPageCopy(pdfium, doc, pageIndex, page => renderPagePng(pdfium, page, scale))
}

export function renderPagePixels(pdfium: Pdfium, doc: number, pageIndex: number, scale: number): RgbaImage | undefined {
  return withPageCopy(pdfium, doc, pageIndex, page => renderPixels(pdfium, page, wholePage(pdfium, page), scale))
}

/** Each page as a PNG with its marks; an empty one where PDFium cannot draw it. */
export function drawPages(
  pdfium: Pdfium,
  pdf: Uint8Array,
  scale: number,
  { onPage, pages }: { onPage?: (done: number, total: number) => void; pages?: readonly number[] } = {},
): Uint8Array[] {
  return withPdfDocument(pdfium, pdf, doc => {
    const drawn = pages ?? Array.from({ length: pdfium.FPDF_GetPageCount(doc) }, (_, index) => index)
    return drawn.map((index, at) => {
      const image = withPageCopy(pdfium, doc, index, page =>
        renderPixels(pdfium, page, wholePage(pdfium, page), scale, { hasAnnotations: true, hasFields: true }),
      )
      onPage?.(at + 1, drawn.length)
      return image ? pngOf(image).data : new Uint8Array()
    })
  })
}

export function isNearWhiteImage({ rgba }: RgbaImage): boolean {
  for (let at = 0; at < rgba.length; at += 4 * PIXEL_SAMPLE_STEP) {
    if (Math.min(rgba[at]!, rgba[at + 1]!, rgba[at + 2]!) < WHITE_MIN) return false
  }
  return true
}
