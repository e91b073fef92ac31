// Entries on forms without fields. Their drawing is text of the page; the list in the file tells where they are, so that the page can go on
// with them.

import { PDFHexString, PDFName, type PDFDocument } from '@pdfme/pdf-lib'
import { pdfText } from './annotations'
import type { PdfStaticFormFill } from './channels'

const STATIC_FORM_FILLS_KEY = PDFName.of('DovetrailStaticFormFills')
const KINDS: readonly unknown[] = ['text', 'check', 'cross'] satisfies PdfStaticFormFill['kind'][]

/** What is damaged is left out. */
export function readStaticFormFills(doc: PDFDocument): PdfStaticFormFill[] {
  const stored = doc.catalog.lookup(STATIC_FORM_FILLS_KEY)
  return stored instanceof PDFHexString ? fillsIn(stored) : []
}

/**
 * The same without reading the whole document, which takes seconds for a large one. It finds the list as saves write it; where another
 * program has packed it, the entries are part of the page like everything else.
 */
export function findStaticFormFills(pdf: Uint8Array): PdfStaticFormFill[] {
  const file = Buffer.from(pdf.buffer, pdf.byteOffset, pdf.length)
  const before = `${STATIC_FORM_FILLS_KEY.asString()} <`
  const at = file.lastIndexOf(before)
  return at < 0 ? [] : fillsIn(PDFHexString.of(file.toString('latin1', at + before.length, file.indexOf('>', at))))
}

function fillsIn(stored: PDFHexString): PdfStaticFormFill[] {
  try {
    const list: unknown = JSON.parse(stored.decodeText())
    return Array.isArray(list) ? list.filter(isStaticFormFill) : []
  } catch {
    return []
  }
}

export function writeStaticFormFills(doc: PDFDocument, fills: readonly PdfStaticFormFill[]): void {
  if (fills.length === 0) doc.catalog.delete(STATIC_FORM_FILLS_KEY)
  else doc.catalog.set(STATIC_FORM_FILLS_KEY, pdfText(JSON.stringify(fills)))
}

/** They go where their pages go; nothing for those whose page is deleted. */
export function movedFills(fills: readonly PdfStaticFormFill[], pageOf: (index: number) => number | undefined): PdfStaticFormFill[] {
  return fills.flatMap(fill => {
    const pageIndex = pageOf(fill.pageIndex)
    return pageIndex === undefined ? [] : { ...fill, pageIndex }
  })
}

function isStaticFormFill(value: unknown): value is PdfStaticFormFill {
  const { id, kind, pageIndex, rect } = (value ?? {}) as Partial<PdfStaticFormFill>
  return typeof id === 'string' && KINDS.includes(kind) && Number.isInteger(pageIndex) && isRect(rect)
}

function isRect(value: unknown): boolean {
  return Array.isArray(value) && value.length === 4 && value.every(Number.isFinite)
}
