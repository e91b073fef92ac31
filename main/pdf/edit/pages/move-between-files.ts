// Pages go from one file to another, and take along what they are drawn with.

import { PDFDocument, type PDFPage } from '@pdfme/pdf-lib'
import { CodedError, errorCode, errorText } from '../../../../common'
import type { Pdfium } from '../../pdfium'
import { movedFills, readStaticFormFills, writeStaticFormFills } from '../form-fills'
import { openDocument } from '../open-document'
import { writeDocument } from '../write-document'
import { arrangePages, placeOf } from './arrange-pages'
import { copyAttachments, settleAttachments } from './attachments'
import { WHOLE_PAGE, addBookmarks, gatherBookmarks } from './bookmarks'
import { NO_LABEL, countedLabels, pageLabels, setPageLabels } from './page-labels'
import { PageSource } from './page-source'

export class PageError extends CodedError<'no-pages' | 'empty-crop'> {}

export interface PagesInserted {
  bytes: Uint8Array
  inserted: number
}

/** Counts pages or files. A total of 0: what is left cannot be counted. */
export type Counter = (done: number, total: number) => void

export async function extractPages(pdfium: Pdfium, bytes: Uint8Array, indices: readonly number[]): Promise<Uint8Array> {
  const source = await openDocument(pdfium, bytes)
  const wanted = indices.filter(index => index in source.getPages())
  if (wanted.length === 0) throw new PageError('no-pages', 'none of these pages is in the document')
  return copyOf(new PageSource(source), wanted)
}

/** `parts`: so many pages each, or lists of pages. */
export async function splitPdf(
  pdfium: Pdfium,
  bytes: Uint8Array,
  parts: number | readonly (readonly number[])[],
  onFile?: Counter,
): Promise<Uint8Array[]> {
  const doc = await openDocument(pdfium, bytes)
  const source = new PageSource(doc)
  const files: Uint8Array[] = []
  const wanted = typeof parts === 'number' ? equalParts(doc.getPageIndices(), parts) : parts
  for (const part of wanted) {
    files.push(await copyOf(source, part))
    onFile?.(files.length, wanted.length)
  }
  return files
}

function equalParts(indices: readonly number[], pagesPerPart: number): number[][] {
  const size = Math.max(1, Math.floor(pagesPerPart))
  return Array.from({ length: Math.ceil(indices.length / size) }, (_, at) => indices.slice(at * size, (at + 1) * size))
}

export interface NamedPdf {
  name: string
  bytes: Uint8Array
}

/** Each file has a bookmark with its name, and its own bookmarks below that. */
export async function mergePdfs(
  pdfium: Pdfium,
  { name, bytes }: NamedPdf,
  others: readonly NamedPdf[],
  onFile?: Counter,
): Promise<PagesInserted> {
  const doc = await openDocument(pdfium, bytes)
  gatherBookmarks(doc, name)
  let inserted = 0
  for (const [index, other] of others.entries()) {
    const pages = await insertAll(pdfium, doc, other.bytes, doc.getPageCount(), { name: other.name }).catch((error: unknown) => {
      // One of many: the user has to know which.
      throw new CodedError(errorCode(error) ?? 'failed', errorText(error), { about: other.name, cause: error })
    })
    inserted += pages.length
    onFile?.(index + 1, others.length)
  }
  settleAttachments(doc, doc.getPages())
  return { bytes: await writeDocument(doc), inserted }
}

/** Behind all others, so that no page of the document gets another number; their bookmarks before those of the page `before`. */
export async function insertPdf(pdfium: Pdfium, bytes: Uint8Array, other: Uint8Array, before: number): Promise<PagesInserted> {
  const doc = await openDocument(pdfium, bytes)
  const { length } = await insertAll(pdfium, doc, other, doc.getPageCount(), { bookmarksBefore: before })
  return { bytes: await writeDocument(doc), inserted: length }
}

/** Behind all others, as large as the page `like` is shown, and turned alike. */
export async function insertBlankPage(pdfium: Pdfium, bytes: Uint8Array, like: number): Promise<Uint8Array> {
  const doc = await openDocument(pdfium, bytes)
  const model = doc.getPage(Math.min(Math.max(0, like), doc.getPageCount() - 1))
  const { width, height } = model.getCropBox()
  const labels = pageLabels(doc)
  if (labels) setPageLabels(doc, [...labels, NO_LABEL])
  doc.addPage([width, height]).setRotation(model.getRotation())
  return writeDocument(doc)
}

/** All pages of the other file come to where the first of the replaced ones stood. */
export async function replacePages(
  pdfium: Pdfium,
  bytes: Uint8Array,
  other: Uint8Array,
  indices: readonly number[],
): Promise<PagesInserted & { removed: number }> {
  const doc = await openDocument(pdfium, bytes)
  const replaced = [...new Set(indices)].filter(index => index in doc.getPages()).toSorted((one, next) => one - next)
  const [first] = replaced
  if (first === undefined) throw new PageError('no-pages', 'replacePages: no valid pages to replace')
  const { length } = await insertAll(pdfium, doc, other, first)
  const pages = doc.getPages()
  const arranged = arrangePages(doc, { deletedPages: replaced.map(index => index + length) })
  moveFills(doc, index => placeOf(arranged, pages[index]))
  return { bytes: await writeDocument(doc), inserted: length, removed: replaced.length }
}

export function newPdf(): Promise<PDFDocument> {
  return PDFDocument.create({ updateMetadata: false })
}

async function copyOf(source: PageSource, indices: readonly number[]): Promise<Uint8Array> {
  const copy = await newPdf()
  const { pages, bookmarks, labels } = source.copyTo(copy, indices)
  for (const page of pages) copy.addPage(page)
  if (labels) setPageLabels(copy, labels)
  addBookmarks(copy, bookmarks)
  return writeDocument(copy)
}

/** Their bookmarks go below one with the `name`, if there is one. */
async function insertAll(
  pdfium: Pdfium,
  doc: PDFDocument,
  other: Uint8Array,
  at: number,
  { name, bookmarksBefore = at }: { name?: string; bookmarksBefore?: number } = {},
): Promise<PDFPage[]> {
  const source = await openDocument(pdfium, other)
  const { pages, bookmarks, labels } = new PageSource(source).copyTo(doc, source.getPageIndices())
  const ownLabels = pageLabels(doc)
  if (labels || ownLabels) {
    setPageLabels(doc, (ownLabels ?? countedLabels(doc.getPageCount())).toSpliced(at, 0, ...(labels ?? countedLabels(pages.length))))
  }
  const named = name === undefined ? bookmarks : [{ title: name, page: pages[0]!.ref, view: WHOLE_PAGE, children: bookmarks }]
  addBookmarks(doc, named, bookmarksBefore)
  copyAttachments(source, doc, pages)
  pages.forEach((page, index) => doc.insertPage(at + index, page))
  moveFills(doc, index => (index < at ? index : index + pages.length))
  return pages
}

/** Entries on a form stay on their page. */
function moveFills(doc: PDFDocument, pageOf: (index: number) => number | undefined): void {
  const fills = readStaticFormFills(doc)
  if (fills.length > 0) writeStaticFormFills(doc, movedFills(fills, pageOf))
}
