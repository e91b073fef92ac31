// Pages go from one file to another, and take along what they are drawn with.

import { EncryptedPDFError, PDFDocument, type PDFPage } from '@pdfme/pdf-lib'
import { CodedError, errorText } from '../../../../common'
import { movedFills, readStaticFormFills, writeStaticFormFills } from '../form-fills'
import { arrangePages, placeOf } from './arrange-pages'

export class PageError extends CodedError<'no-pages' | 'empty-crop' | 'protected-file' | 'damaged-file'> {}

export interface PagesInserted {
  bytes: Uint8Array
  inserted: number
}

export async function extractPages(bytes: Uint8Array, indices: readonly number[]): Promise<Uint8Array> {
  const source = await openPdf(bytes)
  const wanted = indices.filter(index => index in source.getPages())
  if (wanted.length === 0) throw new PageError('no-pages', 'none of these pages is in the document')
  return copyOf(source, wanted)
}

export async function splitPdf(bytes: Uint8Array, pagesPerPart: number): Promise<Uint8Array[]> {
  const source = await openPdf(bytes)
  const size = Math.max(1, Math.floor(pagesPerPart))
  const indices = source.getPageIndices()
  const parts: Uint8Array[] = []
  for (let start = 0; start < indices.length; start += size) parts.push(await copyOf(source, indices.slice(start, start + size)))
  return parts
}

export async function mergePdfs(bytes: Uint8Array, others: readonly Uint8Array[]): Promise<PagesInserted> {
  const doc = await openPdf(bytes)
  let inserted = 0
  for (const other of others) inserted += (await insertAll(doc, other, doc.getPageCount())).length
  return { bytes: await save(doc), inserted }
}

/** After the page `after`; -1 for the beginning. */
export async function insertPdf(bytes: Uint8Array, other: Uint8Array, after: number): Promise<PagesInserted> {
  const doc = await openPdf(bytes)
  const at = placeAfter(doc, after)
  const { length } = await insertAll(doc, other, at)
  return { bytes: await save(doc), inserted: length }
}

/** As large as the page before it, and turned alike. */
export async function insertBlankPage(bytes: Uint8Array, after: number): Promise<Uint8Array> {
  const doc = await openPdf(bytes)
  const model = doc.getPage(Math.min(Math.max(0, after), doc.getPageCount() - 1))
  const at = placeAfter(doc, after)
  const { width, height } = model.getSize()
  doc.insertPage(at, [width, height]).setRotation(model.getRotation())
  moveFills(doc, index => (index < at ? index : index + 1))
  return save(doc)
}

/** All pages of the other file come to where the first of the replaced ones stood. */
export async function replacePages(
  bytes: Uint8Array,
  other: Uint8Array,
  indices: readonly number[],
): Promise<PagesInserted & { removed: number }> {
  const doc = await openPdf(bytes)
  const replaced = [...new Set(indices)].filter(index => index in doc.getPages()).toSorted((one, next) => one - next)
  const [first] = replaced
  if (first === undefined) throw new PageError('no-pages', 'replacePages: no valid pages to replace')
  const { length } = await insertAll(doc, other, first)
  const pages = doc.getPages()
  const arranged = arrangePages(doc, { deletedPages: replaced.map(index => index + length) })
  moveFills(doc, index => placeOf(arranged, pages[index]))
  return { bytes: await save(doc), inserted: length, removed: replaced.length }
}

export async function openPdf(bytes: Uint8Array): Promise<PDFDocument> {
  try {
    const doc = await PDFDocument.load(bytes, { updateMetadata: false })
    // A damaged tree of pages shows here.
    doc.getPages()
    return doc
  } catch (error) {
    throw new PageError(error instanceof EncryptedPDFError ? 'protected-file' : 'damaged-file', errorText(error))
  }
}

export function save(doc: PDFDocument): Promise<Uint8Array> {
  return doc.save({ useObjectStreams: false, updateFieldAppearances: false })
}

export function newPdf(): Promise<PDFDocument> {
  return PDFDocument.create({ updateMetadata: false })
}

async function copyOf(source: PDFDocument, indices: number[]): Promise<Uint8Array> {
  const copy = await newPdf()
  for (const page of await copy.copyPages(source, indices)) copy.addPage(page)
  return save(copy)
}

async function insertAll(doc: PDFDocument, other: Uint8Array, at: number): Promise<PDFPage[]> {
  const source = await openPdf(other)
  const pages = await doc.copyPages(source, source.getPageIndices())
  pages.forEach((page, index) => doc.insertPage(at + index, page))
  moveFills(doc, index => (index < at ? index : index + pages.length))
  return pages
}

function placeAfter(doc: PDFDocument, after: number): number {
  return Math.min(Math.max(0, after + 1), doc.getPageCount())
}

/** Entries on a form stay on their page. */
function moveFills(doc: PDFDocument, pageOf: (index: number) => number | undefined): void {
  const fills = readStaticFormFills(doc)
  if (fills.length > 0) writeStaticFormFills(doc, movedFills(fills, pageOf))
}
