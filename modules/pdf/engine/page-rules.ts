// The horizontal and vertical lines that a page has drawn: around cells, and below headings and places to fill in.

import { FPDF_PAGEOBJ_PATH, objectBounds, topObjects, type Pdfium } from '../../../main/pdf/pdfium'
import type { Box, Matrix } from './messages'
import { mapBox } from './places'

const MOST_THICK_PT = 2
const LEAST_WIDTH_PT = 20
const LEAST_HEIGHT_PT = 8

export function readPageRules(pdfium: Pdfium, page: number, toView: Matrix): Box[] {
  return topObjects(pdfium, page).flatMap(object => {
    const bounds = pdfium.FPDFPageObj_GetType(object) === FPDF_PAGEOBJ_PATH ? objectBounds(pdfium, object) : undefined
    if (!bounds) return []
    const box = mapBox(toView, [bounds.x0, bounds.y0, bounds.x1, bounds.y1])
    const [width, height] = [box[2] - box[0], box[3] - box[1]]
    const isRule = (height <= MOST_THICK_PT && width >= LEAST_WIDTH_PT) || (width <= MOST_THICK_PT && height >= LEAST_HEIGHT_PT)
    return isRule ? [box] : []
  })
}
