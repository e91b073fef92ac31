// Analysing a PDF of 100 pages, and making other documents of it, beside PDFium's own extraction of its plain text.

import { homedir } from 'node:os'
import { setFlagsFromString } from 'node:v8'
import { SystemFonts, fontFolders } from '../main/fonts/system'
import { startInstalledPdfium } from '../main/pdf/installed-pdfium'
import { extractIrDocument } from '../main/pdf/layout'
import { rebuildDocx } from '../main/pdf/to-docx'
import { rebuildPptx } from '../main/pdf/to-pptx'
import { rebuildXlsx } from '../main/pdf/to-xlsx'
import { withAlloc, withPdfDocument, type Pdfium } from '../main/pdf/pdfium'
import { lines, pdfBytes, rule, text } from '../test/fakes/pdf'
import { measure, row } from '../tools/measure'

const PAGES = 100
const WORDS =
  'the seller shall deliver to buyer all documents that relate to said property within thirty days after notice by either party hereto'.split(
    ' ',
  )

export async function bench(): Promise<void> {
  // As in the thread that does this work for the program.
  setFlagsFromString('--max-semi-space-size=64')
  const pdfium = await startInstalledPdfium()
  const pdf = pdfBytes(Array.from({ length: PAGES }, (_, page) => pageOf(page)))
  const least = await measure(async () => plainText(pdfium, pdf))
  const analysis = await measure(async () => extractIrDocument(pdf, { pdfium }))
  row('plain text of PDFium', least)
  row('extractIrDocument', analysis, least, 5)

  const fonts = new SystemFonts({ folders: fontFolders(homedir()).installed })
  fonts.getFontIndex()
  for (const [name, reading, rebuild] of [
    ['a Word document', {}, rebuildDocx],
    ['a presentation', { keepRepeatedLines: true }, rebuildPptx],
    ['a workbook', { cellData: true }, rebuildXlsx],
  ] as const) {
    row(name, await measure(() => rebuild(extractIrDocument(pdf, { pdfium, ...reading }), { fonts })), least, 10)
  }
}

function plainText(pdfium: Pdfium, pdf: Uint8Array): number {
  return withPdfDocument(pdfium, pdf, doc => {
    let length = 0
    for (let index = 0; index < pdfium.FPDF_GetPageCount(doc); index++) {
      const page = pdfium.FPDF_LoadPage(doc, index)
      const textPage = pdfium.FPDFText_LoadPage(page)
      const count = pdfium.FPDFText_CountChars(textPage)
      length += withAlloc(pdfium, 2 * (count + 1), buffer => pdfium.FPDFText_GetText(textPage, 0, count, buffer))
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
  const paragraph = (y: number, count: number) =>
    lines(60, y, [...Array.from({ length: count }, (_, at) => sentence(17, page + at + y)), 'and ends here.'])
  const items = [0, 1, 2].map(item => text(72, 340 - item * 12, `${item + 1}. ${sentence(9, page + item)}`)).join('')
  const cells = [0, 1, 2, 3].flatMap(line => [0, 1, 2].map(column => text(64 + column * 160, 266 - line * 16, sentence(2, line + column))))
  const grid = [0, 1, 2, 3, 4]
    .map(line => rule(60, 278 - line * 16, 540, 278 - line * 16))
    .concat([60, 220, 380, 540].map(x => rule(x, 214, x, 278)))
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
