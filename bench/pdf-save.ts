// Saving a highlight in PDF files, from the start of the thread's tools, and what reading the result back takes of that.

import { PDFDocument } from '@pdfme/pdf-lib'
import { applySaveRequest } from '../main/pdf/edit'
import type { PdfSaveRequest } from '../main/pdf/edit/channels'
import { readBack } from '../main/pdf/edit/read-back'
import { installedEditFonts, startPdfTools } from '../main/pdf/installed-pdf-tools'
import { FONT_PLACES } from '../test/fakes/font-places'
import { lines, pdfBytes } from '../test/fakes/pdf'
import { measureInTurns, row } from '../tools/measure'

const WORDS = 'the seller shall deliver to the buyer all documents that relate to said property within thirty days after notice'
/**
 * Four corners as pairs of x and y: upper left, upper right, lower left, lower right. They enclose
 * the first line of the page, which is written at a height of 740.
 */
const QUAD = [50, 750, 300, 750, 50, 735, 300, 735]
const MOST = 0.25

export async function bench(): Promise<void> {
  // These tools serve only the reading back; each save starts its own.
  const tools = await startPdfTools(installedEditFonts(FONT_PLACES))
  for (const count of [20, 200, 1_000]) {
    const pdf = pdfBytes(Array.from({ length: count }, (_, page) => lines(50, 740, Array<string>(48).fill(`${page + 1} ${WORDS}`), 9, 14)))
    const request: PdfSaveRequest = {
      path: '',
      formValues: [],
      markups: [{ type: 'highlight', pageIndex: 0, quads: [QUAD], color: [1, 1, 0] }],
    }
    // Starting the tools is part of every save measured. The fixed time keeps the clock out of the
    // result.
    const apply = async () => applySaveRequest(pdf, request, { nowMs: 0 }, await startPdfTools(installedEditFonts(FONT_PLACES)))
    const { bytes } = await apply()
    const pages = (await PDFDocument.load(bytes)).getPages()
    // Tells readBack what the save did to the pages. The changed page 0 has to agree with the
    // pageIndex of the highlight above.
    const written = {
      pages,
      // No page was moved, so its place before is its present one.
      placeBefore: (page: (typeof pages)[number]) => pages.indexOf(page),
      changed: new Set([0]),
      // A highlight takes no words away.
      wordsTaken: () => '',
    }
    const [save, reading] = await measureInTurns(apply, async () => readBack(tools.pdfium, pdf, bytes, written))
    row(`a highlight on one of ${count} pages`, save!)
    row('  of which it is read back', reading!, save, MOST)
  }
}
