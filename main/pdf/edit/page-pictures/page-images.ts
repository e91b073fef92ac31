// The pictures that a page itself draws, found again by where they are. Those inside of forms belong to the forms.

import type { Rect } from '../../layout/measures'
import { FPDF_PAGEOBJ_IMAGE, FPDF_PAGEOBJ_TEXT, objectBounds, topObjects } from '../../pdfium'
import type { PageImageEntry, PdfRect } from '../channels'
import { rectOf, visitPages, type EditedPage, type OpenDocument, type PdfVerifyFailure } from '../page-content'

export interface PageImage {
  /** PDFium's handle. */
  obj: number
  /** The place of the picture in the order of drawing. */
  index: number
  bounds: Rect
}

/** A page may have moved a picture by so much since it was listed. */
const MATCH_PT = 2
/** Rules and dots are often pictures. */
const LEAST_PT = 3

export function imagesOf({ pdfium, page }: EditedPage): PageImage[] {
  return topObjects(pdfium, page).flatMap((obj, index) => {
    const bounds = pdfium.FPDFPageObj_GetType(obj) === FPDF_PAGEOBJ_IMAGE && objectBounds(pdfium, obj)
    return bounds ? [{ obj, index, bounds }] : []
  })
}

/** The nearest one. */
export function matchImage(page: EditedPage, rect: PdfRect): PageImage | undefined {
  const place = rectOf(rect)
  const [nearest] = imagesOf(page).toSorted((a, b) => distance(a.bounds, place) - distance(b.bounds, place))
  return nearest && distance(nearest.bounds, place) <= MATCH_PT ? nearest : undefined
}

export function isSamePlace(one: PdfRect, other: PdfRect): boolean {
  return distance(rectOf(one), rectOf(other)) <= MATCH_PT
}

/** Between the edges that are farthest apart. */
function distance(one: Rect, other: Rect): number {
  return Math.max(...(['x0', 'y0', 'x1', 'y1'] as const).map(edge => Math.abs(one[edge] - other[edge])))
}

/** After a save: what of `places` has no picture. */
export function verifyImages(document: OpenDocument, places: readonly { pageIndex: number; rect: PdfRect }[]): PdfVerifyFailure[] {
  const failures: PdfVerifyFailure[] = []
  const fail = ({ pageIndex }: { pageIndex: number }, reason: string): void => void failures.push({ pageIndex, reason })
  visitPages(document, places, {
    missing: place => fail(place, 'page missing from saved output'),
    unreadable: onPage => onPage.forEach(place => fail(place, 'page unreadable in saved output')),
    visit(page, onPage) {
      for (const place of onPage) if (!matchImage(page, place.rect)) fail(place, 'image missing from saved output')
    },
  })
  return failures
}

/** In the order of drawing; -1 without text. */
export function firstTextIndex({ pdfium, page }: EditedPage): number {
  return topObjects(pdfium, page).findIndex(obj => pdfium.FPDFPageObj_GetType(obj) === FPDF_PAGEOBJ_TEXT)
}

export function listPageImages(document: OpenDocument): PageImageEntry[] {
  const pages = Array.from({ length: document.pdfium.FPDF_GetPageCount(document.doc) }, (_, pageIndex) => ({ pageIndex }))
  const found: PageImageEntry[] = []
  visitPages(document, pages, {
    unreadable: () => {},
    visit(page) {
      const text = firstTextIndex(page)
      for (const {
        index,
        bounds: { x0, y0, x1, y1 },
      } of imagesOf(page)) {
        const isLarge = x1 - x0 >= LEAST_PT && y1 - y0 >= LEAST_PT
        if (isLarge) found.push({ pageIndex: page.pageIndex, rect: [x0, y0, x1, y1], aboveText: text >= 0 && index > text })
      }
    },
  })
  return found
}
