// The horizontal lines that a page has drawn: below cells, headings and places to fill in.

import { FPDF_PAGEOBJ_PATH, objectBounds, topObjects, type Pdfium } from '../../../main/pdf/pdfium'
import type { Box, Matrix } from './messages'
import { mapBox } from './places'

const MOST_HEIGHT_PT = 2
const LEAST_WIDTH_PT = 20

export function readPageRules(pdfium: Pdfium, page: number, toView: Matrix): Box[] {
  return topObjects(pdfium, page).flatMap(object => {
    const bounds = pdfium.FPDFPageObj_GetType(object) === FPDF_PAGEOBJ_PATH ? objectBounds(pdfium, object) : undefined
    if (!bounds) return []
    const box = mapBox(toView, [bounds.x0, bounds.y0, bounds.x1, bounds.y1])
    return box[3] - box[1] <= MOST_HEIGHT_PT && box[2] - box[0] >= LEAST_WIDTH_PT ? [box] : []
  })
}
