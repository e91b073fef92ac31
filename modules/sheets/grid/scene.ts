// All that is needed to paint a sheet once.

import type { CellStyle } from '../../../main/xlsx/contract'
import type { FormatSettings } from '../../../main/xlsx/number-format'
import type { Book } from '../book/book'
import type { Sheet } from '../model/workbook'
import type { Box, Layout } from './layout'
import type { Palette } from './palette'
import type { TextMeasure } from './text-measure'

export interface Scene {
  context: CanvasRenderingContext2D
  layout: Layout
  book: Book
  sheet: Sheet
  palette: Palette
  measure: TextMeasure
  format: FormatSettings
  /** What tables, pivot tables and conditional formats give to cells. */
  looks: readonly CellLooks[]
  /** On paper; on the screen the sheet says so itself. */
  hasGridlines?: boolean
}

/** Those that come later in the list count more. */
export interface CellLooks {
  /** Asked for each shown cell. */
  at: (row: number, column: number) => CellLook | undefined
}

export interface CellLook {
  /** Lies under what the cell itself has; else over it. */
  isUnderlay?: boolean
  style?: Partial<CellStyle>
  /** Drawn between the cell's colour and its text. */
  paint?: (context: CanvasRenderingContext2D, box: Box) => void
  /** Only what `paint` draws is shown. */
  hidesText?: boolean
  /** Room that the text leaves to what was drawn, in pixels. */
  indentPx?: number
}

/** What lies under the cell's own style shows only where that says nothing: a colour of the default format is none of its own. */
export function styleWithLook(style: CellStyle, { style: look = {}, isUnderlay }: CellLook, usual: CellStyle): CellStyle {
  if (!isUnderlay) return { ...style, ...look }
  const next = { ...style }
  for (const [name, value] of Object.entries(look) as [keyof CellStyle, never][]) {
    if (style[name] === undefined || style[name] === false || style[name] === usual[name]) next[name] = value
  }
  return next
}
