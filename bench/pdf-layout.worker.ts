// What the benchmark of PDF layout measures, in a thread such as the program has for this work.

import { answerWorkerCall } from '../main/files'
import { installedFonts } from '../main/fonts/system'
import { startInstalledPdfium } from '../main/pdf/installed-pdfium'
import { extractIrDocument } from '../main/pdf/layout'
import { rebuildDocx } from '../main/pdf/to-docx'
import { rebuildPptx } from '../main/pdf/to-pptx'
import { rebuildXlsx } from '../main/pdf/to-xlsx'
import { withAlloc, withPdfDocument, type Pdfium } from '../main/pdf/pdfium'
import { FONT_PLACES } from '../test/fakes/font-places'
import { lines, pdfBytes, rule, text } from '../test/fakes/pdf'
import { measure } from '../tools/measure'

const PAGES = 100
const WORDS =
  'the seller shall deliver to buyer all documents that relate to said property within thirty days after notice by either party hereto'.split(
    ' ',
  )

/**
 * The caller names a job by its key here, so renaming one changes the type that the benchmark
 * calls through.
 */
const jobs = {
  /** In milliseconds. */
  async measureLayout() {
    const pdfium = await startInstalledPdfium()
    const pdf = pdfBytes(Array.from({ length: PAGES }, (_, page) => pageOf(page)))
    const fonts = installedFonts(FONT_PLACES)
    // Asked for once ahead, so that the first conversion measured does not bear the cost of the
    // index.
    fonts.getFontIndex()
    // The measurements are awaited one after another and never overlap. Each of the three
    // conversions analyses the PDF anew with its own options, so its time contains an analysis as
    // well.
    return {
      plainText: await measure(async () => plainText(pdfium, pdf)),
      analysis: await measure(() => extractIrDocument(pdf, { pdfium })),
      document: await measure(async () => rebuildDocx(await extractIrDocument(pdf, { pdfium }), { fonts })),
      presentation: await measure(async () => rebuildPptx(await extractIrDocument(pdf, { pdfium, areSlides: true }), { fonts })),
      workbook: await measure(async () => rebuildXlsx(await extractIrDocument(pdf, { pdfium, cellData: true }), { fonts })),
    }
  },
}

export type PdfLayoutJobs = typeof jobs

/**
 * Gives the summed length of all pages, and opens and closes each page within its turn, so only
 * one is loaded at a time.
 */
function plainText(pdfium: Pdfium, pdf: Uint8Array): number {
  return withPdfDocument(pdfium, pdf, doc => {
    let length = 0
    for (let index = 0; index < pdfium.FPDF_GetPageCount(doc); index++) {
      const page = pdfium.FPDF_LoadPage(doc, index)
      const textPage = pdfium.FPDFText_LoadPage(page)
      const count = pdfium.FPDFText_CountChars(textPage)
      // PDFium writes UTF-16 with a closing zero, two bytes for each: 3,500 characters need 7,002
      // bytes. The number it returns counts that zero too.
      length += withAlloc(pdfium, 2 * (count + 1), buffer => pdfium.FPDFText_GetText(textPage, 0, count, buffer))
      // The text page is built on the page, so it is closed first.
      pdfium.FPDFText_ClosePage(textPage)
      pdfium.FPDF_ClosePage(page)
    }
    return length
  })
}

/** A header, paragraphs, a list, a ruled table on every second page, and the page's number: about 3,500 characters. */
function pageOf(page: number): string {
  const sentence = (count: number, seed: number) =>
    Array.from({ length: count }, (_, at) => WORDS[(at * 7 + seed) % WORDS.length]).join(' ')
  // Gives one line more than the count, the last one short, as at the end of a real paragraph: a
  // count of 8 makes nine lines. The height goes into the seed as well, so the paragraphs of a
  // page begin at different words.
  const paragraph = (y: number, count: number) =>
    lines(60, y, [...Array.from({ length: count }, (_, at) => sentence(17, page + at + y)), 'and ends here.'])
  const items = [0, 1, 2].map(item => text(72, 340 - item * 12, `${item + 1}. ${sentence(9, page + item)}`)).join('')
  // Text and rules must keep the same step of 16. The first row's text stands at 266, between the
  // rules at 278 and 262; four rows reach down to 214, where the upright rules end. The columns
  // begin 4 to the right of the rules at 60, 220 and 380.
  const cells = [0, 1, 2, 3].flatMap(line => [0, 1, 2].map(column => text(64 + column * 160, 266 - line * 16, sentence(2, line + column))))
  const grid = [0, 1, 2, 3, 4]
    .map(line => rule(60, 278 - line * 16, 540, 278 - line * 16))
    .concat([60, 220, 380, 540].map(x => rule(x, 214, x, 278)))
  // The table takes the place of the paragraph at 280, so the pages with and without one fill the
  // same space.
  return [
    text(60, 770, 'Agreement on the sale of shares', 8),
    text(60, 730, `${page + 1}. ${sentence(4, page)}`, 12, 'F2'),
    paragraph(710, 8),
    paragraph(590, 8),
    paragraph(470, 8),
    items,
    ...(page % 2 ? [...cells, ...grid] : [paragraph(280, 5)]),
    paragraph(190, 8),
    text(280, 30, `Page ${page + 1} of ${PAGES}`, 8),
  ].join('')
}

// Runs as soon as the thread loads the module, and makes the jobs answer calls from outside.
answerWorkerCall(jobs)
