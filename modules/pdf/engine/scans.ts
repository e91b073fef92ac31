// Scanned pages: pictures of text, with next to no letters of their own.

import {
  FPDF_PAGEOBJ_FORM,
  FPDF_PAGEOBJ_IMAGE,
  isStamped,
  objectBounds,
  topObjects,
  withAlloc,
  type Pdfium,
} from '../../../main/pdf/pdfium'
import type { PageShape } from './messages'

/** Beside what was stamped onto the scan. */
const MOST_LETTERS = 80
/** A share of the page; the margins may be left out, and strips count together. */
const LEAST_SHARE = 0.5
const DOTS_PER_PT = 3
const MOST_PIXELS = 24_000_000

export function isScanned(pdfium: Pdfium, page: number, text: string, shape: PageShape): boolean {
  const { width, height } = shape
  return hasScan(pdfium, page, width * height) && (text.trim().length <= MOST_LETTERS || ownLetters(pdfium, page, shape) <= MOST_LETTERS)
}

function hasScan(pdfium: Pdfium, page: number, pageArea: number): boolean {
  const areas = topObjects(pdfium, page).map(object => {
    const isPicture = [FPDF_PAGEOBJ_IMAGE, FPDF_PAGEOBJ_FORM].includes(pdfium.FPDFPageObj_GetType(object))
    const bounds = isPicture ? objectBounds(pdfium, object) : undefined
    return bounds ? (bounds.x1 - bounds.x0) * (bounds.y1 - bounds.y0) : 0
  })
  return areas.reduce((sum, area) => sum + area, 0) >= LEAST_SHARE * pageArea
}

/** Without those of stamps; more than enough of them are not counted. */
function ownLetters(pdfium: Pdfium, page: number, shape: PageShape): number {
  // Places are those of the page before it is turned.
  const isOnSide = pdfium.FPDFPage_GetRotation(page) % 2 === 1
  const size = isOnSide ? { width: shape.height, height: shape.width } : shape
  const turn = (pdfium.FPDFPage_GetRotation(page) * Math.PI) / 2
  const textPage = pdfium.FPDFText_LoadPage(page)
  if (textPage === 0) return 0
  try {
    return withAlloc(pdfium, 16, place => {
      let count = 0
      for (let at = 0; at < pdfium.FPDFText_CountChars(textPage) && count <= MOST_LETTERS; at++) {
        if (!pdfium.FPDFText_GetLooseCharBox(textPage, at, place)) continue
        const [left, top, right, bottom] = pdfium.memory.HEAPF32.subarray(place / 4, place / 4 + 4) as unknown as [
          number,
          number,
          number,
          number,
        ]
        const letter = { x: (left + right) / 2, y: (top + bottom) / 2, angle: pdfium.FPDFText_GetCharAngle(textPage, at) - turn }
        if (right > left && !isStamped(letter, size)) count++
      }
      return count
    })
  } finally {
    pdfium.FPDFText_ClosePage(textPage)
  }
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
