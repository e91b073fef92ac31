// Pages in pixels, as the sections of the document want them.

import type { DocSection } from '../../../main/docx'
import { pixels } from '../look/css'

export interface PageBox {
  width: number
  height: number
  top: number
  right: number
  bottom: number
  left: number
  header: number
  footer: number
}

/** Between two pages on the screen. */
export const PAGE_GAP = 20

const MIN_TEXT = 48

export function pageBoxOf({ settings }: DocSection): PageBox {
  const { pageWidth, pageHeight, marginTop, marginRight, marginBottom, marginLeft, headerDist = 720, footerDist = 720 } = settings
  const [width, height] = [Math.max(96, pixels(pageWidth)), Math.max(96, pixels(pageHeight))]
  // Margins of damaged files may leave nothing between them.
  const fit = (margin: number, length: number): number => Math.min(Math.max(0, pixels(Math.abs(margin))), (length - MIN_TEXT) / 2)
  return {
    width,
    height,
    top: fit(marginTop, height),
    right: fit(marginRight, width),
    bottom: fit(marginBottom, height),
    left: fit(marginLeft, width),
    header: fit(headerDist, height),
    footer: fit(footerDist, height),
  }
}

/** Columns of text that stand beside each other, all of one width. */
export interface Columns {
  count: number
  widthPx: number
  gapPx: number
}

const MIN_COLUMN = 24

export function columnsOf({ settings: { columns, colSpace } }: DocSection, box: PageBox): Columns {
  const width = textWidth(box)
  const gapPx = pixels(Math.max(0, colSpace ?? 720))
  const count = Math.max(1, Math.min(columns, Math.floor((width + gapPx) / (MIN_COLUMN + gapPx))))
  return { count, widthPx: (width - (count - 1) * gapPx) / count, gapPx }
}

export function textWidth({ width, left, right }: PageBox): number {
  return width - left - right
}
