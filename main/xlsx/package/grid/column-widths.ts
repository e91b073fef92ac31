// Widths of columns: files count them in digits of the workbook's normal font, screens and drawings in pixels.

import type { WorksheetMetadata } from '../../contract'

export interface WidthUnit {
  /** The widest digit of the workbook's normal font. */
  digitPx: number
}

/** Of the font that most workbooks have. */
export const USUAL_WIDTH_UNIT: WidthUnit = { digitPx: 7 }

/** The format allows no more. A damaged file may, and would show nothing but one cell. */
export const MOST_CHARACTERS = 255

const DEFAULT_CHARACTERS = 8
const PADDING_PX = 5

/** Of columns without a width of their own, as in a new sheet. */
export function usualColumnPx(
  { defaultColumnWidth, baseColumnWidth }: Partial<Pick<WorksheetMetadata, 'defaultColumnWidth' | 'baseColumnWidth'>>,
  unit: WidthUnit,
): number {
  if (defaultColumnWidth) return charactersToPx(defaultColumnWidth, unit)
  // Room for so many digits and the margins, in whole steps of eight pixels.
  return Math.ceil(((baseColumnWidth ?? DEFAULT_CHARACTERS) * unit.digitPx + PADDING_PX) / 8) * 8
}

export function charactersToPx(characters: number, { digitPx }: WidthUnit): number {
  return Math.trunc(((256 * Math.min(characters, MOST_CHARACTERS) + Math.trunc(128 / digitPx)) / 256) * digitPx)
}

export function pxToCharacters(px: number, { digitPx }: WidthUnit): number {
  return Math.min(Math.trunc((px / digitPx) * 256) / 256, MOST_CHARACTERS)
}
