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

/** Answers the numbers of their objects, which are still in the document. */
export function deleteAnnotations(document: OpenDocument, deletes: readonly PdfAnnotDelete[]): number[] {
  const deleted: number[] = []
  visitPages(document, deletes, {
    unreadable: () => {},
    visit: (page, onPage) => void deleted.push(...removeAnnotations(page, onPage)),
  })
  return deleted
}

export function removeAnnotations(page: EditedPage, deletes: readonly PdfAnnotDelete[]): number[] {
  return deletes.flatMap(wanted => removeByNumber(page, wanted) ?? removeByMatch(page, wanted) ?? [])
}

function removeByNumber({ pdfium, page }: EditedPage, wanted: PdfAnnotDelete): number | undefined {
  const { objNum } = wanted
  if (objNum === undefined) return undefined
  const found = matching(pdfium, pdfium.EPDFPage_GetAnnotByObjectNumber(page, objNum), wanted)
  return found !== undefined && pdfium.EPDFPage_RemoveAnnotByObjectNumber(page, objNum) !== 0 ? found : undefined
}

/** The first one, if there are several. */
function removeByMatch({ pdfium, page }: EditedPage, wanted: PdfAnnotDelete): number | undefined {
  const count = pdfium.FPDFPage_GetAnnotCount(page)
  for (let index = 0; index < count; index++) {
    const found = matching(pdfium, pdfium.FPDFPage_GetAnnot(page, index), wanted)
    if (found !== undefined) return pdfium.FPDFPage_RemoveAnnot(page, index) === 0 ? undefined : found
  }
  return undefined
}

/** The number of its object, when it is the wanted one. Closes the annotation, which may be none. */
function matching(pdfium: Pdfium, annotation: number, { subtype, rect, contents }: PdfAnnotDelete): number | undefined {
  if (annotation === 0) return undefined
  try {
    if (pdfium.FPDFAnnot_GetSubtype(annotation) !== SUBTYPE_CODE[subtype]) return undefined
    const own = rectOf(pdfium, annotation)
    if (!own || !isSamePlace(subtype, own, rect)) return undefined
    return contents === undefined || contentsOf(pdfium, annotation) === contents ? pdfium.EPDFAnnot_GetObjectNumber(annotation) : undefined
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
