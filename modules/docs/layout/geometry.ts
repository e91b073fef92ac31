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
  const {
    pageWidth,
    pageHeight,
    marginTop,
    marginRight,
    marginBottom,
    marginLeft,
    gutter = 0,
    headerDist = 720,
    footerDist = 720,
  } = settings
  const [width, height] = [Math.max(96, pixels(pageWidth)), Math.max(96, pixels(pageHeight))]
  // Margins of damaged files may leave nothing between them.
  const fit = (margin: number, length: number): number => Math.min(Math.max(0, pixels(Math.abs(margin))), (length - MIN_TEXT) / 2)
  return {
    width,
    height,
    top: fit(marginTop, height),
    right: fit(marginRight, width),
    bottom: fit(marginBottom, height),
    left: fit(Math.abs(marginLeft) + gutter, width),
    header: fit(headerDist, height),
    footer: fit(footerDist, height),
  }
}

export interface Column {
  /** From the edge of the page's text. */
  leftPx: number
  widthPx: number
}

const MIN_COLUMN = 24

/** Beside each other, from the left. The widths that the file gives to single ones leave the same room between all. */
export function columnsOf({ settings: { columns, colSpace, colWidths = [] } }: DocSection, box: PageBox): readonly Column[] {
  const width = textWidth(box)
  const given = colWidths.map(pixels)
  const left = width - given.reduce((sum, one) => sum + one, 0)
  const isGiven = given.length === columns && left >= 0 && given.every(one => one >= MIN_COLUMN)
  const gapPx = isGiven ? left / Math.max(1, columns - 1) : pixels(Math.max(0, colSpace ?? 720))
  const count = isGiven ? columns : Math.max(1, Math.min(columns, Math.floor((width + gapPx) / (MIN_COLUMN + gapPx))))
  const widths = isGiven ? given : Array<number>(count).fill((width - (count - 1) * gapPx) / count)
  let leftPx = 0
  return widths.map(widthPx => {
    const column = { leftPx, widthPx }
    leftPx += widthPx + gapPx
    return column
  })
}

export function widestOf(columns: readonly Column[]): number {
  return Math.max(...columns.map(({ widthPx }) => widthPx))
}

export function textWidth({ width, left, right }: PageBox): number {
  return width - left - right
}
