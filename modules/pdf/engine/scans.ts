// Scanned pages: pictures of text, with next to no letters of their own.

import { FPDF_PAGEOBJ_FORM, FPDF_PAGEOBJ_IMAGE, objectBounds, topObjects, type Pdfium } from '../../../main/pdf/pdfium'
import type { PageShape } from './messages'

/** Courts and programs stamp numbers onto scans. */
const MOST_LETTERS = 80
/** Of the page; the margins may be left out, and strips count together. */
const LEAST_SHARE = 0.5
const DOTS_PER_PT = 3
const MOST_PIXELS = 24_000_000

export function isScanned(pdfium: Pdfium, page: number, text: string, { width, height }: PageShape): boolean {
  if (text.trim().length > MOST_LETTERS) return false
  const areas = topObjects(pdfium, page).map(object => {
    const isPicture = [FPDF_PAGEOBJ_IMAGE, FPDF_PAGEOBJ_FORM].includes(pdfium.FPDFPageObj_GetType(object))
    const bounds = isPicture ? objectBounds(pdfium, object) : undefined
    return bounds ? (bounds.x1 - bounds.x0) * (bounds.y1 - bounds.y0) : 0
  })
  return areas.reduce((sum, area) => sum + area, 0) >= LEAST_SHARE * width * height
}

/** Large enough for small print. */
export function scanScale({ width, height }: PageShape): number {
  return Math.min(DOTS_PER_PT, Math.sqrt(MOST_PIXELS / (width * height)))
}

export async function pngOf(picture: ImageData): Promise<Uint8Array> {
  const canvas = new OffscreenCanvas(picture.width, picture.height)
  canvas.getContext('2d')!.putImageData(picture, 0, 0)
  return new Uint8Array(await (await canvas.convertToBlob({ type: 'image/png' })).arrayBuffer())
}
