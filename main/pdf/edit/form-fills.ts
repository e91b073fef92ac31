// Entries on forms without fields. Their drawing is text of the page; the list in the file tells where they are, so that the page can go on
// with them.

import { PDFHexString, PDFName, type PDFDocument } from '@pdfme/pdf-lib'
import { SAVED_FILLS_KEY, fillsIn } from '../saved-fills'
import { pdfText } from './annotations'
import type { PdfStaticFormFill } from './channels'

const KEY = PDFName.of(SAVED_FILLS_KEY)

export function readStaticFormFills(doc: PDFDocument): PdfStaticFormFill[] {
  const stored = doc.catalog.lookup(KEY)
  return stored instanceof PDFHexString ? fillsIn(stored.decodeText()) : []
}

export function writeStaticFormFills(doc: PDFDocument, fills: readonly PdfStaticFormFill[]): void {
  if (fills.length === 0) doc.catalog.delete(KEY)
  else doc.catalog.set(KEY, pdfText(JSON.stringify(fills)))
}

/** Entries go where their pages go; nothing for those whose page is deleted. */
export function movedFills(fills: readonly PdfStaticFormFill[], pageOf: (index: number) => number | undefined): PdfStaticFormFill[] {
  return fills.flatMap(fill => {
    const pageIndex = pageOf(fill.pageIndex)
    return pageIndex === undefined ? [] : { ...fill, pageIndex }
  })
}
