import { topObjects, withAlloc, type Pdfium } from '../../pdfium'
import type { EditedPage } from './edited-pages'

type Color = [red: number, green: number, blue: number, alpha: number]

/** The page's drawing is written from its objects, once for all of its edits. */
export function writePageContent(edited: EditedPage): void {
  generateContent(edited)
  if (giveLostColors(edited)) generateContent(edited)
}

function generateContent({ pdfium, page, pageIndex }: EditedPage): void {
  if (!pdfium.FPDFPage_GenerateContent(page)) throw new Error(`could not regenerate page ${pageIndex + 1}`)
}

/** PDFium leaves out colours of rare kinds, such as those of printing inks, and what had them is black. Answers whether there were any. */
function giveLostColors({ pdfium, doc, page, pageIndex }: EditedPage): boolean {
  const written = pdfium.FPDF_LoadPage(doc, pageIndex)
  if (written === 0) return false
  try {
    const objects = topObjects(pdfium, page)
    const writtenObjects = topObjects(pdfium, written)
    if (objects.length !== writtenObjects.length) return false
    let hasLost = false
    for (const [at, object] of objects.entries()) {
      for (const [read, set] of [
        [pdfium.FPDFPageObj_GetFillColor, pdfium.FPDFPageObj_SetFillColor],
        [pdfium.FPDFPageObj_GetStrokeColor, pdfium.FPDFPageObj_SetStrokeColor],
      ] as const) {
        const color = readColor(pdfium, read, object)
        if (!color || isBlack(color) || color.join() === readColor(pdfium, read, writtenObjects[at]!)?.join()) continue
        set(object, ...color)
        hasLost = true
      }
    }
    return hasLost
  } finally {
    pdfium.FPDF_ClosePage(written)
  }
}

/** So are patterns for PDFium, and these it writes. */
function isBlack([red, green, blue]: Color): boolean {
  return red + green + blue === 0
}

function readColor(pdfium: Pdfium, read: Pdfium['FPDFPageObj_GetFillColor'], object: number): Color | undefined {
  return withAlloc(pdfium, 16, place =>
    read(object, place, place + 4, place + 8, place + 12)
      ? ([...pdfium.memory.HEAPU32.subarray(place >> 2, (place >> 2) + 4)] as Color)
      : undefined,
  )
}
