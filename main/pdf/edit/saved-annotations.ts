// Marks and notes that the file has, deleted or in another colour. The page knows them by their object's number, and by where they are.

import { readEntry, readUtf16, withAlloc, withUtf16, type Pdfium } from '../pdfium'
import { ANNOT_NUMBERS, type PdfAnnotColor, type PdfAnnotDelete, type PdfColor, type PdfRect } from './channels'
import { visitPages, type EditedPage, type OpenDocument } from './page-content'

const RECT_TOL = 2
const NORMAL_LOOK = 0
const [BORDER, INSIDE] = [0, 1]
/** The words below are seen. */
const MULTIPLY = 1
/** How this program's own lines begin: with the pen, and then its colour. */
const OWN_PEN = /^([\d.]+ w 1 J 1 j )?[\d.]+ [\d.]+ [\d.]+ RG\b/

/** Answers the numbers of their objects, which are still in the document. */
export function deleteAnnotations(document: OpenDocument, deletes: readonly PdfAnnotDelete[]): number[] {
  const deleted: number[] = []
  visitPages(document, deletes, {
    unreadable: () => {},
    visit: (page, onPage) => void deleted.push(...removeAnnotations(page, onPage)),
  })
  return deleted
}

/** Answers how many there were. */
export function recolorAnnotations(document: OpenDocument, colors: readonly PdfAnnotColor[]): number {
  let count = 0
  visitPages(document, colors, {
    unreadable: () => {},
    visit(page, onPage) {
      for (const wanted of onPage) {
        const isFound = withAnnotation(page, wanted, annotation => recolor(page.pdfium, annotation, wanted.color))
        if (isFound) count++
      }
    },
  })
  return count
}

function removeAnnotations(page: EditedPage, deletes: readonly PdfAnnotDelete[]): number[] {
  const { pdfium, page: handle } = page
  return deletes.flatMap(wanted => {
    const found = withAnnotation(page, wanted, annotation => ({
      place: pdfium.FPDFPage_GetAnnotIndex(handle, annotation),
      objNum: pdfium.EPDFAnnot_GetObjectNumber(annotation),
    }))
    return found && pdfium.FPDFPage_RemoveAnnot(handle, found.place) ? found.objNum : []
  })
}

/** The one with the wanted number, else the first that matches. */
function withAnnotation<Result>(
  { pdfium, page }: EditedPage,
  wanted: PdfAnnotDelete,
  use: (annotation: number) => Result,
): Result | undefined {
  const tryOne = (annotation: number): { result: Result } | undefined => {
    if (annotation === 0) return undefined
    try {
      return isWanted(pdfium, annotation, wanted) ? { result: use(annotation) } : undefined
    } finally {
      pdfium.FPDFPage_CloseAnnot(annotation)
    }
  }
  let found = wanted.objNum === undefined ? undefined : tryOne(pdfium.EPDFPage_GetAnnotByObjectNumber(page, wanted.objNum))
  const count = found ? 0 : pdfium.FPDFPage_GetAnnotCount(page)
  for (let place = 0; place < count && !found; place++) found = tryOne(pdfium.FPDFPage_GetAnnot(page, place))
  return found?.result
}

/** The drawing of the annotation follows. Notes have none, and each reader draws its own icon. */
function recolor(pdfium: Pdfium, annotation: number, color: PdfColor): true {
  const drawing = readUtf16(pdfium, (buffer, size) => pdfium.FPDFAnnot_GetAP(annotation, NORMAL_LOOK, buffer, size))
  const [red, green, blue] = color.map(part => Math.round(part * 255)) as PdfColor
  const isFilled = withAlloc(pdfium, 12, place => pdfium.EPDFAnnot_GetColor(annotation, INSIDE, place, place + 4, place + 8))
  for (const part of isFilled ? [BORDER, INSIDE] : [BORDER]) pdfium.EPDFAnnot_SetColor(annotation, part, red, green, blue)
  if (OWN_PEN.test(drawing)) {
    // PDFium knows no arrow heads here, and makes boxes larger.
    const repainted = drawing.replace(OWN_PEN, (_, pen = '') => `${pen}${color.join(' ')} RG`)
    withUtf16(pdfium, repainted, text => pdfium.FPDFAnnot_SetAP(annotation, NORMAL_LOOK, text))
  } else if (isFilled) pdfium.EPDFAnnot_GenerateAppearanceWithBlend(annotation, MULTIPLY)
  else if (drawing !== '') pdfium.EPDFAnnot_GenerateAppearance(annotation)
  return true
}

function isWanted(pdfium: Pdfium, annotation: number, { subtype, rect, contents }: PdfAnnotDelete): boolean {
  if (pdfium.FPDFAnnot_GetSubtype(annotation) !== ANNOT_NUMBERS[subtype]) return false
  const own = rectOf(pdfium, annotation)
  if (!own || !isSamePlace(subtype, own, rect)) return false
  return contents === undefined || readEntry(pdfium, annotation, 'Contents') === contents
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

export function rectOf(pdfium: Pdfium, annotation: number): PdfRect | undefined {
  return withAlloc(pdfium, 16, buffer =>
    pdfium.FPDFAnnot_GetRect(annotation, buffer)
      ? ([...pdfium.memory.HEAPF32.subarray(buffer >> 2, (buffer >> 2) + 4)] as PdfRect)
      : undefined,
  )
}
