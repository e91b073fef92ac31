// One PDFium for all tests of a worker: a document is closed again by whoever opens it.

import type { PdfTools } from '../../main/pdf/edit'
import { installedEditFonts, startPdfTools } from '../../main/pdf/installed-pdf-tools'
import { startInstalledPdfium } from '../../main/pdf/installed-pdfium'
import { withAlloc, withPdfDocument, type Pdfium } from '../../main/pdf/pdfium'
import { FONT_PLACES } from './font-places'

/** Raised letters belong to the line below them. */
const RAISED_PT = 5

let starting: Promise<Pdfium> | undefined

export function testPdfium(): Promise<Pdfium> {
  return (starting ??= startInstalledPdfium())
}

let startingTools: Promise<PdfTools> | undefined

/** They have a PDFium of their own. */
export function testPdfTools(): Promise<PdfTools> {
  return (startingTools ??= startPdfTools(installedEditFonts(FONT_PLACES)))
}

/** The letters on each line of each page, from left to right. */
export function linesOfPdf(pdfium: Pdfium, bytes: Uint8Array): string[] {
  return withPdfDocument(pdfium, bytes, doc =>
    Array.from({ length: pdfium.FPDF_GetPageCount(doc) }, (_, index) => {
      const page = pdfium.FPDF_LoadPage(doc, index)
      const text = pdfium.FPDFText_LoadPage(page)
      const lines = new Map<number, { x: number; letter: string }[]>()
      withAlloc(pdfium, 16, place => {
        for (let at = 0; at < pdfium.FPDFText_CountChars(text); at++) {
          const code = pdfium.FPDFText_GetUnicode(text, at) >>> 0
          // PDFium's mark for a hyphen at the end of a line.
          const letter = code === 2 ? '-' : String.fromCodePoint(code)
          if (!letter.trim() || !pdfium.FPDFText_GetCharOrigin(text, at, place, place + 8)) continue
          const [x, y] = [pdfium.memory.HEAPF64[place / 8]!, pdfium.memory.HEAPF64[place / 8 + 1]!]
          const known = [...lines.keys()].find(other => Math.abs(other - y) < RAISED_PT)
          lines.set(known ?? y, [...(lines.get(known ?? y) ?? []), { x, letter }])
        }
      })
      pdfium.FPDFText_ClosePage(text)
      pdfium.FPDF_ClosePage(page)
      return [...lines.values()].map(line => line.toSorted((a, b) => a.x - b.x).reduce((all, { letter }) => all + letter, ''))
    }).flat(),
  )
}

/** Its size in points, and its text without blanks. */
export async function firstPageOf(bytes: Uint8Array): Promise<{ size: number[]; text: string }> {
  const pdfium = await testPdfium()
  const size = withPdfDocument(pdfium, bytes, doc => {
    const page = pdfium.FPDF_LoadPage(doc, 0)
    const sides = [pdfium.FPDF_GetPageWidthF(page), pdfium.FPDF_GetPageHeightF(page)].map(Math.floor)
    pdfium.FPDF_ClosePage(page)
    return sides
  })
  return { size, text: linesOfPdf(pdfium, bytes).join('') }
}

/** Where the letters of the first page begin that stand furthest to the right, in points. */
export async function rightmostLetterOf(bytes: Uint8Array): Promise<number> {
  const pdfium = await testPdfium()
  return withPdfDocument(pdfium, bytes, doc => {
    const page = pdfium.FPDF_LoadPage(doc, 0)
    const text = pdfium.FPDFText_LoadPage(page)
    const rightmost = withAlloc(pdfium, 16, place => {
      const places = Array.from({ length: pdfium.FPDFText_CountChars(text) }, (_, at) =>
        pdfium.FPDFText_GetCharOrigin(text, at, place, place + 8) ? pdfium.memory.HEAPF64[place / 8]! : 0,
      )
      return Math.max(...places)
    })
    pdfium.FPDFText_ClosePage(text)
    pdfium.FPDF_ClosePage(page)
    return rightmost
  })
}
