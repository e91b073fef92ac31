// Areas that are filled with a gradient or a pattern. PDFium calls the colour of each white, so it is made to draw them.

import { FPDF_PAGEOBJ_PATH, drawPage, fillColor, topObjects, withAlloc, type Pdfium } from '../../pdfium'
import { drawMode } from './read-path'
import { drawingParts, isNearWhiteImage } from './renders'

/** Enough to see a box of 20 points. */
const PROBE_PIXELS = 200
/** A page with more white areas is a table. */
const MOST_PROBED = 200

/** Those among the page's own objects, by PDFium's handles. */
export function findPatternFills(pdfium: Pdfium, page: number): ReadonlySet<number> {
  const objects = topObjects(pdfium, page)
  const white = objects.filter(object => pdfium.FPDFPageObj_GetType(object) === FPDF_PAGEOBJ_PATH && isFilledWhite(pdfium, object))
  if (white.length === 0 || white.length > MOST_PROBED) return new Set()
  return withoutBorders(pdfium, white, () =>
    drawingParts(pdfium, page, drawOnly => {
      const isWhite = (shown: readonly number[]): boolean => {
        const image = drawOnly(shown, () => drawPage(pdfium, page, { width: PROBE_PIXELS, height: PROBE_PIXELS }))
        return !image || isNearWhiteImage(image)
      }
      return new Set(isWhite(white) ? [] : white.filter(object => !isWhite([object])))
    }),
  )
}

/** A white box with a border, such as a cell or a field, is white all the same. */
function withoutBorders<Result>(pdfium: Pdfium, paths: readonly number[], use: () => Result): Result {
  const bordered = paths.filter(path => drawMode(pdfium, path).stroked)
  const fills = bordered.map(path => fillMode(pdfium, path))
  const setBorders = (isStroked: number): void => {
    for (const [at, path] of bordered.entries()) pdfium.FPDFPath_SetDrawMode(path, fills[at]!, isStroked)
  }
  setBorders(0)
  try {
    return use()
  } finally {
    setBorders(1)
  }
}

/** By which rule it fills what its lines enclose more than once. */
function fillMode(pdfium: Pdfium, path: number): number {
  return withAlloc(pdfium, 8, buffer => {
    pdfium.FPDFPath_GetDrawMode(path, buffer, buffer + 4)
    return pdfium.memory.HEAP32[buffer >> 2]!
  })
}

function isFilledWhite(pdfium: Pdfium, path: number): boolean {
  const color = fillColor(pdfium, path)
  return color !== undefined && Math.min(color.red, color.green, color.blue) === 255 && color.alpha > 0 && drawMode(pdfium, path).filled
}
