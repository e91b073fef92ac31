// The text of a PDF, page by page.

import { CodedError } from '../../../common'
import { startInstalledPdfium } from '../../pdf/installed-pdfium'
import { PdfLoadError, readPlainText, withPdfDocument, type Pdfium } from '../../pdf/pdfium'

/** As PDFium tells a word that goes on in the next line, with or without the end of its line. */
const DIVIDED = /[\u0002\ufffe](?:\r\n)?/g

/** What `FPDFPage_Flatten` makes a part of the page. */
const AS_SHOWN = 0

/** Fonts without a list of their letters give some, and each line ends in two. */
const CONTROLS = /[\0-\u0008\u000b-\u001f]/g

export async function pdfToText(bytes: Uint8Array): Promise<string> {
  const pdfium = await startInstalledPdfium()
  try {
    return withPdfDocument(pdfium, bytes, doc => {
      const pages = Array.from({ length: pdfium.FPDF_GetPageCount(doc) }, (_, index) => pageText(pdfium, doc, index))
      // As open files are told, so that a page can be named.
      return pages.some(Boolean) ? pages.map((text, index) => `[Page ${index + 1}]\n${text}`).join('\n\n') : ''
    })
  } catch (cause) {
    if (cause instanceof PdfLoadError && cause.code === 'password-required')
      throw new CodedError('encrypted', 'The file has a password', { cause })
    throw cause
  }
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
