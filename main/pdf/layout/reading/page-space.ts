// From the coordinates that a page's content is written in to those of the page as shown.

import type { Pdfium } from '../../pdfium'
import { withAlloc } from '../../pdfium'
import type { Rect } from '../measures'
import type { ExtractedPath } from '../records'
import { composeMatrix, mapPoint, mapRect, type Matrix } from '../measures'
import type { PageTurn } from '../text'
import type { PlacedImage } from './read-image'

/** What PDFium gives lies in the page's own coordinates; its width and height are those of the page as shown. */
export function turnToDisplay(pdfium: Pdfium, page: number): PageTurn {
  const { x0, y0 } = boundingBox(pdfium, page)
  const turn = quarterTurns(pdfium.FPDFPage_GetRotation(page), pdfium.FPDF_GetPageWidthF(page), pdfium.FPDF_GetPageHeightF(page))
  return { ...turn, matrix: composeMatrix(turn.matrix, { a: 1, b: 0, c: 0, d: 1, e: -x0, f: -y0 }) }
}

/** Clockwise. Width and height are those after the turn. */
export function quarterTurns(count: number, widthPt: number, heightPt: number): PageTurn {
  const matrices: readonly Matrix[] = [
    { a: 1, b: 0, c: 0, d: 1, e: 0, f: 0 },
    { a: 0, b: -1, c: 1, d: 0, e: 0, f: heightPt },
    { a: -1, b: 0, c: 0, d: -1, e: widthPt, f: heightPt },
    { a: 0, b: 1, c: -1, d: 0, e: widthPt, f: 0 },
  ]
  return { matrix: matrices[count & 3]!, angle: ((count & 3) * Math.PI) / 2 }
}

export function turnImages({ matrix }: PageTurn, images: readonly PlacedImage[]): void {
  for (const image of images) {
    image.matrix = composeMatrix(matrix, image.matrix)
    image.wholeBox = mapRect(matrix, image.wholeBox)
    image.box = mapRect(matrix, image.box)
  }
}

export function turnPaths({ matrix }: PageTurn, paths: readonly ExtractedPath[]): void {
  for (const path of paths) {
    if (path.clipBox) path.clipBox = mapRect(matrix, path.clipBox)
    for (const subpath of [...path.subpaths, ...(path.clipOutline ?? [])])
      subpath.points = subpath.points.map(point => mapPoint(matrix, point))
  }
}

/** The part of the page that is shown, with what it inherits from the tree of pages. */
function boundingBox(pdfium: Pdfium, page: number): Rect {
  return withAlloc(pdfium, 16, buffer => {
    if (!pdfium.FPDF_GetPageBoundingBox(page, buffer)) return { x0: 0, y0: 0, x1: 0, y1: 0 }
    // Left, top, right, bottom.
    const [x0, y1, x1, y0] = pdfium.memory.HEAPF32.subarray(buffer >> 2, (buffer >> 2) + 4)
    return { x0: x0!, y0: y0!, x1: x1!, y1: y1! }
  })
}
