// What somebody has put onto the pages: a signature, a stamp, a typed-in text, a drawing. Here they become a part of the page, so that they
// are found like everything else on it. Fields, links and comments are read for themselves.

import { FPDF_ANNOT_WIDGET, readEntry, setObjectMatrix, withAlloc, withBytes, type Pdfium } from '../../pdfium'
import { pngOf } from '../../png'

/** By PDFium's numbers. Of free text the letters count, of lines, boxes, ellipses, polygons, stamps and ink what they look like. */
const FREE_TEXT = 3
const DRAWINGS = new Set([4, 5, 6, 7, 8, 13, 15])
const PIXELS_PER_PT = 3
const MOST_PIXELS = 4_000_000
const RED_FIRST = 0x10
/** Hidden everywhere, or on screens. */
const UNSEEN = 2 | 32

/** Changes the document in PDFium's memory. */
export function drawAnnotations(pdfium: Pdfium, doc: number): void {
  for (let index = 0; index < pdfium.FPDF_GetPageCount(doc); index++) {
    if (pdfium.EPDFPage_GetAnnotCountRaw(doc, index) <= 0) continue
    const page = pdfium.FPDF_LoadPage(doc, index)
    if (page === 0) continue
    let hasDrawn = false
    // From the end, since each leaves the list.
    for (let at = pdfium.FPDFPage_GetAnnotCount(page) - 1; at >= 0; at--) {
      const annotation = pdfium.FPDFPage_GetAnnot(page, at)
      if (annotation === 0) continue
      const kind = (pdfium.FPDFAnnot_GetFlags(annotation) & UNSEEN) === 0 ? pdfium.FPDFAnnot_GetSubtype(annotation) : 0
      // On a page that is shown turned, the place of a picture would be another.
      const isDrawing = DRAWINGS.has(kind) || (kind === FPDF_ANNOT_WIDGET && isSignature(pdfium, annotation))
      const isPicture = isDrawing && pdfium.FPDFPage_GetRotation(page) === 0
      if (isPicture) hasDrawn = drawPicture(pdfium, { doc, page, annotation }) || hasDrawn
      else if (kind === FREE_TEXT || isDrawing) hasDrawn = pdfium.EPDFAnnot_Flatten(page, annotation) !== 0 || hasDrawn
      pdfium.FPDFPage_CloseAnnot(annotation)
    }
    if (hasDrawn) pdfium.FPDFPage_GenerateContent(page)
    pdfium.FPDF_ClosePage(page)
  }
}

/** The field of a digital signature shows a seal or a name. */
function isSignature(pdfium: Pdfium, annotation: number): boolean {
  return readEntry(pdfium, annotation, 'FT') === 'Sig'
}

/** The analysis knows lines and boxes, but no handwriting. */
function drawPicture(pdfium: Pdfium, { doc, page, annotation }: { doc: number; page: number; annotation: number }): boolean {
  const [left, top, right, bottom] = withAlloc(pdfium, 16, place => {
    pdfium.FPDFAnnot_GetRect(annotation, place)
    return [...pdfium.memory.HEAPF32.subarray(place / 4, place / 4 + 4)]
  }) as [number, number, number, number]
  const [across, up] = [right - left, top - bottom]
  if (!(across > 0 && up > 0)) return false
  const scale = Math.min(PIXELS_PER_PT, Math.sqrt(MOST_PIXELS / (across * up)))
  const [width, height] = [Math.max(1, Math.round(across * scale)), Math.max(1, Math.round(up * scale))]
  const bitmap = pdfium.FPDFBitmap_Create(width, height, 1)
  if (bitmap === 0) return false
  try {
    pdfium.FPDFBitmap_FillRect(bitmap, 0, 0, width, height, 0)
    // From the page to the bitmap, whose rows go down.
    const drawn = withAlloc(pdfium, 24, matrix => {
      const pageTop = pdfium.FPDF_GetPageHeightF(page)
      pdfium.memory.HEAPF32.set([scale, 0, 0, scale, -left * scale, (top - pageTop) * scale], matrix / 4)
      return pdfium.EPDF_RenderAnnotBitmap(bitmap, page, annotation, 0, matrix, RED_FIRST)
    })
    const pixels = pdfium.FPDFBitmap_GetBuffer(bitmap)
    const rgba = pdfium.memory.HEAPU8.slice(pixels, pixels + 4 * width * height)
    // A field that nobody has signed shows nothing.
    if (!rgba.some((value, place) => place % 4 === 3 && value > 0)) return false
    const { data } = pngOf({ rgba, width, height })
    const picture = drawn ? pdfium.FPDFPageObj_NewImageObj(doc) : 0
    if (picture === 0) return false
    withBytes(pdfium, data, bytes => pdfium.EPDFImageObj_SetPng(0, 0, picture, bytes, data.length))
    setObjectMatrix(pdfium, picture, { a: across, b: 0, c: 0, d: up, e: left, f: bottom })
    pdfium.FPDFPage_InsertObject(page, picture)
    return true
  } finally {
    pdfium.FPDFBitmap_Destroy(bitmap)
  }
}
