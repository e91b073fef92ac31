// Smooth shadings that colour a part of the page are neither pictures nor paths: each becomes a transparent picture.

import { FPDF_PAGEOBJ_SHADING, objectBounds, topObjects } from '../../pdfium'
import { pngOf } from '../../png'
import { intersectRects, mapRect, rectArea, rectHeight, rectWidth, type Rect } from '../measures'
import type { ExtractedImage } from '../records'
import type { OpenPage } from './open-pages'
import { drawingParts, renderPixels } from './renders'

/** A share of the page: larger ones are its ground. */
const DECOR_SHADING_MAX_COVER = 0.85
const DECOR_SHADING_MIN_DIM_PT = 2
const DECOR_RENDER_SCALE = 2

/** What colours a part of the page. */
export interface PlacedShading {
  box: Rect
  /** The objects of the page that draw it, the lowest first. */
  objects: readonly number[]
}

/** Leaves out the page's first `skipped` objects. `patterns` are the areas that a shading fills. */
export function placeShadings(
  { pdfium, page, whole, toDisplay }: OpenPage,
  skipped: number,
  patterns: ReadonlySet<number>,
): PlacedShading[] {
  return topObjects(pdfium, page).flatMap((object, z) => {
    const isShading = pdfium.FPDFPageObj_GetType(object) === FPDF_PAGEOBJ_SHADING || patterns.has(object)
    const bounds = z >= skipped && isShading && objectBounds(pdfium, object)
    const box = bounds && intersectRects(mapRect(toDisplay.matrix, bounds), whole)
    const isDecor =
      box &&
      Math.min(rectWidth(box), rectHeight(box)) >= DECOR_SHADING_MIN_DIM_PT &&
      rectArea(box) < DECOR_SHADING_MAX_COVER * rectArea(whole)
    return isDecor ? { box, objects: [z] } : []
  })
}

export function drawShadings({ pdfium, page }: OpenPage, shadings: readonly PlacedShading[]): ExtractedImage[] {
  if (shadings.length === 0) return []
  const all = topObjects(pdfium, page)
  return drawingParts(pdfium, page, drawOnly =>
    shadings.flatMap(({ box, objects }): ExtractedImage[] => {
      const handles = objects.map(place => all[place]!)
      const image = drawOnly(handles, () => renderPixels(pdfium, page, box, DECOR_RENDER_SCALE, { isTransparent: true }))
      return image ? [{ ...pngOf(image), box, z: objects[0]! }] : []
    }),
  )
}
