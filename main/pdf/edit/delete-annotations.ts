// Marks and notes that the file has, deleted. The page knows them by their object's number, and by where they are.

import { readUtf16, withAlloc, withText, type Pdfium } from '../pdfium'
import type { PdfAnnotDelete, PdfRect } from './channels'
import { visitPages, type EditedPage, type OpenDocument } from './page-content'

/** PDFium's numbers. */
const SUBTYPE_CODE: Readonly<Record<PdfAnnotDelete['subtype'], number>> = {
  note: 1,
  highlight: 9,
  underline: 10,
  strikeout: 12,
  ink: 15,
}
const RECT_TOL = 2

/** Answers how many were there. */
export function deleteAnnotations(document: OpenDocument, deletes: readonly PdfAnnotDelete[]): number {
  let count = 0
  visitPages(document, deletes, {
    unreadable: () => {},
    visit: (page, onPage) => void (count += removeAnnotations(page, onPage)),
  })
  return count
}

export function removeAnnotations(page: EditedPage, deletes: readonly PdfAnnotDelete[]): number {
  return deletes.filter(wanted => removeByNumber(page, wanted) || removeByMatch(page, wanted)).length
}

function removeByNumber({ pdfium, page }: EditedPage, wanted: PdfAnnotDelete): boolean {
  const { objNum } = wanted
  if (objNum === undefined) return false
  const isIt = isMatching(pdfium, pdfium.EPDFPage_GetAnnotByObjectNumber(page, objNum), wanted)
  return isIt && pdfium.EPDFPage_RemoveAnnotByObjectNumber(page, objNum) !== 0
}

/** The first one, if there are several. */
function removeByMatch({ pdfium, page }: EditedPage, wanted: PdfAnnotDelete): boolean {
  const count = pdfium.FPDFPage_GetAnnotCount(page)
  for (let index = 0; index < count; index++) {
    if (isMatching(pdfium, pdfium.FPDFPage_GetAnnot(page, index), wanted)) return pdfium.FPDFPage_RemoveAnnot(page, index) !== 0
  }
  return false
}

/** Closes the annotation, which may be none. */
function isMatching(pdfium: Pdfium, annotation: number, { subtype, rect, contents }: PdfAnnotDelete): boolean {
  if (annotation === 0) return false
  try {
    if (pdfium.FPDFAnnot_GetSubtype(annotation) !== SUBTYPE_CODE[subtype]) return false
    const own = rectOf(pdfium, annotation)
    if (!own || !isSamePlace(subtype, own, rect)) return false
    return contents === undefined || contentsOf(pdfium, annotation) === contents
  } finally {
    pdfium.FPDFPage_CloseAnnot(annotation)
  }
}

/** Readers draw the icon of a note in sizes of their own, from its upper left corner. */
function isSamePlace(subtype: PdfAnnotDelete['subtype'], one: PdfRect, other: PdfRect): boolean {
  const edges = ([x1, y1, x2, y2]: PdfRect): number[] => {
    const [left, top] = [Math.min(x1, x2), Math.max(y1, y2)]
    return subtype === 'note' ? [left, top] : [left, top, Math.max(x1, x2), Math.min(y1, y2)]
  }
  const others = edges(other)
  return edges(one).every((edge, at) => Math.abs(edge - others[at]!) <= RECT_TOL)
}

function rectOf(pdfium: Pdfium, annotation: number): PdfRect | undefined {
  return withAlloc(pdfium, 16, buffer =>
    pdfium.FPDFAnnot_GetRect(annotation, buffer)
      ? ([...pdfium.memory.HEAPF32.subarray(buffer >> 2, (buffer >> 2) + 4)] as PdfRect)
      : undefined,
  )
}

function contentsOf(pdfium: Pdfium, annotation: number): string {
  return withText(pdfium, 'Contents', key =>
    readUtf16(pdfium, (buffer, size) => pdfium.FPDFAnnot_GetStringValue(annotation, key, buffer, size)),
  )
}
