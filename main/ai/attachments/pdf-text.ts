// The whole text of a PDF, page by page; the assistant is given it in slices (`TEXT_SLICE_CHARS`). Scans are read as in open files.

import { CodedError } from '../../../common'
import { startInstalledPdfium } from '../../pdf/installed-pdfium'
import { drawPages } from '../../pdf/layout'
import { isLegible, readLines } from '../../pdf/ocr'
import { PdfLoadError, readPlainText, withPdfDocument, type Pdfium } from '../../pdf/pdfium'
import { findOcrEngine } from '../../pdf/recognition'

/** As PDFium tells a word that goes on in the next line, with or without the end of its line. */
const DIVIDED = /[\u0002\ufffe](?:\r\n)?/g

/** What `FPDFPage_Flatten` makes a part of the page. */
const AS_SHOWN = 0

/** Fonts without a list of their letters give some, and each line ends in two. */
const CONTROLS = /[\0-\u0008\u000b-\u001f]/g

/** Each takes seconds, and somebody waits to ask his question. */
const MOST_SCANS = 10
/** 200 dots an inch. */
const SCALE = 200 / 72
const UNREAD = '[A scan that was not read]'

export async function pdfToText(bytes: Uint8Array): Promise<string> {
  const pdfium = await startInstalledPdfium()
  try {
    const pages = withPdfDocument(pdfium, bytes, doc =>
      Array.from({ length: pdfium.FPDF_GetPageCount(doc) }, (_, index) => pageText(pdfium, doc, index)),
    )
    const told = await withScans(pdfium, bytes, pages)
    // As open files are told, so that a page can be named.
    return told.some(text => text !== '' && text !== UNREAD) ? told.map((text, index) => `[Page ${index + 1}]\n${text}`).join('\n\n') : ''
  } catch (cause) {
    if (cause instanceof PdfLoadError && cause.code === 'password-required')
      throw new CodedError('encrypted', 'The file has a password', { cause })
    throw cause
  }
}

async function withScans(pdfium: Pdfium, bytes: Uint8Array, pages: readonly string[]): Promise<string[]> {
  const scans = pages.flatMap((text, index) => (text === '' ? index : []))
  const read = findOcrEngine('')
  const pictures = drawPages(pdfium, bytes, SCALE, { pages: scans.slice(0, MOST_SCANS) })
  const found = await Promise.all(
    pictures.map(async (picture, at) => {
      const { lines = [] } = (await read(picture, { index: scans[at]!, widthPt: 0, heightPt: 0 })) ?? {}
      return isLegible(lines)
        ? readLines(lines)
            .map(({ text }) => text)
            .join('\n')
        : UNREAD
    }),
  )
  return pages.map((text, index) => text || (scans.includes(index) ? (found[scans.indexOf(index)] ?? UNREAD) : ''))
}

/** With what is filled into its form, and written over it. */
function pageText(pdfium: Pdfium, doc: number, index: number): string {
  const asStored = pdfium.FPDF_LoadPage(doc, index)
  pdfium.FPDFPage_Flatten(asStored, AS_SHOWN)
  pdfium.FPDF_ClosePage(asStored)
  const page = pdfium.FPDF_LoadPage(doc, index)
  const text = pdfium.FPDFText_LoadPage(page)
  try {
    return readPlainText(pdfium, text).replaceAll(DIVIDED, '-\n').replaceAll(CONTROLS, '').trim()
  } finally {
    pdfium.FPDFText_ClosePage(text)
    pdfium.FPDF_ClosePage(page)
  }
}
