// Edits of what is drawn on pages go page by page, because PDFium has a page's objects only while it is open.

import { groupedBy } from '../../../../common'
import type { Rect } from '../../layout/measures'
import type { Pdfium } from '../../pdfium'
import type { PdfRect } from '../channels'
import type { ChangedPages } from './changed-pages'

/** A document that is open, and what is there to edit it with. */
export interface OpenDocument {
  readonly pdfium: Pdfium
  readonly doc: number
  /** The pages of a document that is being changed: they stay open, since their changes are in no file yet. */
  readonly changed?: ChangedPages
}

export interface EditedPage extends OpenDocument {
  readonly page: number
  readonly pageIndex: number
}

/** What a save says to have written, and the file does not have. */
export interface PdfVerifyFailure {
  pageIndex: number
  reason: string
}

interface Visits<Item> {
  visit: (page: EditedPage, items: Item[]) => void
  /** Gets what names a page that the document does not have. */
  missing?: (item: Item) => void
  /** Gets what lies on a page that cannot be opened; without it the work fails. */
  unreadable?: (items: Item[], reason: string) => void
}

/** Opens each page that an item names, in the order in which they are named first. */
export function visitPages<Item extends { pageIndex: number }>(
  document: OpenDocument,
  items: readonly Item[],
  { visit, missing, unreadable }: Visits<Item>,
): void {
  const { pdfium, doc, changed } = document
  const count = pdfium.FPDF_GetPageCount(doc)
  const isThere = ({ pageIndex }: Item): boolean => Number.isInteger(pageIndex) && pageIndex >= 0 && pageIndex < count
  for (const item of items) if (!isThere(item)) missing?.(item)
  for (const [pageIndex, onPage] of groupedBy(items.filter(isThere), item => item.pageIndex)) {
    const page = changed ? changed.open(pageIndex) : pdfium.FPDF_LoadPage(doc, pageIndex)
    if (page === 0) {
      const reason = `could not load page ${pageIndex + 1}`
      if (!unreadable) throw new Error(reason)
      unreadable(onPage, reason)
      continue
    }
    try {
      visit({ ...document, page, pageIndex }, onPage)
    } finally {
      if (!changed) pdfium.FPDF_ClosePage(page)
    }
  }
}

export function removeObjects({ pdfium, page, changed }: EditedPage, objects: readonly number[]): void {
  for (const object of objects) {
    if (!pdfium.FPDFPage_RemoveObject(page, object)) throw new Error('FPDFPage_RemoveObject failed')
    if (changed) changed.keepRemoved(object)
    else pdfium.FPDFPageObj_Destroy(object)
  }
}

type Numbers = [a: number, b: number, c: number, d: number, e: number, f: number]

/** With what clips the object, which would hide it at its new place. */
export function transformObject({ pdfium }: OpenDocument, object: number, ...matrix: Numbers): void {
  pdfium.FPDFPageObj_Transform(object, ...matrix)
  pdfium.FPDFPageObj_TransformClipPath(object, ...matrix)
}

/** From the corners in any order. */
export function rectOf([x1, y1, x2, y2]: PdfRect): Rect {
  return { x0: Math.min(x1, x2), y0: Math.min(y1, y2), x1: Math.max(x1, x2), y1: Math.max(y1, y2) }
}
