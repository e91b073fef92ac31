import { PDFName, PDFNumber, type PDFDocument, type PDFObject, type PDFPage, type PDFRef } from '@pdfme/pdf-lib'
import type { PdfSaveRequest } from '../channels'
import { forgetWordsOf } from '../structure-words'
import { settleAttachments } from './attachments'
import { dropBookmarks, dropNames } from './bookmarks'
import { annotationsOf, dropLostFields } from './form-tree'
import { pageLabels, setPageLabels } from './page-labels'
import { keepInherited } from './page-source'

type Arrangement = Pick<PdfSaveRequest, 'deletedPages' | 'pageOrder'>

/**
 * Deletes and moves pages, and answers those that are left. One always is, the first if need be; an order that leaves one out is
 * ignored.
 */
export function arrangePages(doc: PDFDocument, { deletedPages = [], pageOrder = [] }: Arrangement): readonly PDFPage[] {
  const pages = doc.getPages()
  const kept = pages.filter((_, index) => !deletedPages.includes(index))
  const left = kept.length > 0 ? kept : pages.slice(0, 1)
  const ordered = pageOrder.flatMap(index => (left.includes(pages[index]!) ? pages[index]! : []))
  const isWhole = ordered.length === left.length && new Set(ordered).size === left.length
  const arranged = isWhole ? ordered : left
  settleAttachments(doc, arranged)
  if (arranged.length === pages.length && arranged.every((page, index) => page === pages[index])) return pages

  const labels = pageLabels(doc)
  // All pages hang on the root from now on, so they need what their branches gave them.
  const root = doc.catalog.Pages()
  const rootRef = doc.catalog.get(PDFName.of('Pages')) as PDFRef
  for (const { node } of arranged) keepInherited(node)
  for (const { node } of arranged) node.setParent(rootRef)
  root.set(PDFName.of('Kids'), doc.context.obj(arranged.map(({ ref }) => ref)))
  root.set(PDFName.of('Count'), PDFNumber.of(arranged.length))
  if (labels) {
    const places = new Map(pages.map((page, place) => [page, place]))
    setPageLabels(
      doc,
      arranged.map(page => labels[places.get(page)!]!),
    )
  }
  forget(
    doc,
    pages.filter(page => !arranged.includes(page)),
    arranged,
  )
  return arranged
}

/** Where a page now stands among those that are left. */
export function placeOf(arranged: readonly PDFPage[], page: PDFPage | undefined): number | undefined {
  const place = page ? arranged.indexOf(page) : -1
  return place < 0 ? undefined : place
}

/** Nobody shall find in the file what was deleted from it. */
function forget(doc: PDFDocument, deleted: readonly PDFPage[], left: readonly PDFPage[]): void {
  if (deleted.length === 0) return
  const kept = new Set(left.flatMap(annotationsOf))
  const refs = new Set<PDFObject>(deleted.map(({ ref }) => ref))
  dropBookmarks(doc, refs)
  dropNames(doc, refs)
  forgetWordsOf(doc, page => refs.has(page))
  // Links and the form still lead there.
  for (const page of deleted) {
    for (const annotation of annotationsOf(page)) if (!kept.has(annotation)) doc.context.delete(annotation)
    doc.context.delete(page.ref)
  }
  dropLostFields(doc)
}
