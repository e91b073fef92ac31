// Smooth shadings that colour a part of the page are neither pictures nor paths: each becomes a transparent picture.

import { FPDF_PAGEOBJ_SHADING, type Pdfium } from '../../pdfium'
import { encodeRgbaPng } from '../../png'
import { holdsCenterOf, intersectRects, rectArea, rectHeight, rectWidth, mapRect, type Rect, type Matrix } from '../measures'
import type { ExtractedImage } from '../records'
import { objectBounds, topObjects } from './page-objects'
import { keepObjects, renderPixels, wholePage, withPageCopy } from './renders'

/** Of the page: larger ones are its ground. */
const DECOR_SHADING_MAX_COVER = 0.85
const DECOR_SHADING_MIN_DIM_PT = 2
const DECOR_RENDER_SCALE = 2

/** Leaves out what lies in regions that are pictures already, and the page's first `skipped` objects. */
export function readShadingDecor(
  pdfium: Pdfium,
  doc: number,
  page: number,
  pageIndex: number,
  toDisplay: Matrix,
  skipped: number,
  vectorRegions: readonly Rect[],
): ExtractedImage[] {
  const whole = wholePage(pdfium, page)
  const shadings = topObjects(pdfium, page).flatMap((object, z) => {
    const bounds = z >= skipped && pdfium.FPDFPageObj_GetType(object) === FPDF_PAGEOBJ_SHADING && objectBounds(pdfium, object)
    const box = bounds && intersectRects(mapRect(toDisplay, bounds), whole)
    const isDecor =
      box &&
      Math.min(rectWidth(box), rectHeight(box)) >= DECOR_SHADING_MIN_DIM_PT &&
      rectArea(box) < DECOR_SHADING_MAX_COVER * rectArea(whole) &&
      !vectorRegions.some(region => holdsCenterOf(region, box))
    return isDecor ? { box, z } : []
  })
  if (shadings.length === 0) return []
  const drawn = withPageCopy(pdfium, doc, pageIndex, copy => {
    keepObjects(pdfium, copy, index => shadings.some(({ z }) => z === index))
    return shadings.flatMap(({ box, z }): ExtractedImage[] => {
      const image = renderPixels(pdfium, copy, box, DECOR_RENDER_SCALE, { isTransparent: true })
      if (!image) return []
      const { rgba, width, height } = image
      return [{ box, data: encodeRgbaPng(rgba, width, height), mime: 'image/png', pixelWidth: width, pixelHeight: height, z }]
    })
  })
  return drawn ?? []
}
