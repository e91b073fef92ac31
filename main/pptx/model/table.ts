// Tables. Every cell holds its look in full, the table style included. Lengths are EMU.

import type { Fill, SolidFill, Stroke } from '../../office-graphics/paints'
import type { TextBody } from './text'

export interface TableContent {
  colWidths: number[]
  rowHeights: number[]
  /** Each row has its cells in document order, also those that a merged cell covers. */
  rows: TableCell[][]
  styleFlags: TableFlags
  rtl?: true
  bgFill?: Fill
}

/** Which parts of its style a table shows. */
export type TableFlags = Record<(typeof TABLE_FLAGS)[number], boolean>

export const TABLE_FLAGS = ['firstRow', 'lastRow', 'firstCol', 'lastCol', 'bandRow', 'bandCol'] as const

export interface TableCell {
  text?: TextBody
  fill?: Fill
  borders?: CellBorders
  /** Present above 1. */
  gridSpan?: number
  rowSpan?: number
  /** Covered by a cell to the left or above. */
  merged?: true
}

export type CellBorders = { [side in 'l' | 'r' | 't' | 'b']?: Stroke }

export interface TableStyleDef extends Partial<Record<TableStylePartName, TableStylePart>> {
  tblBg?: SolidFill
  /** A fill style of the theme, in this colour. */
  tblBgRef?: { idx: number; phClr?: string }
}

export type TableStylePartName = 'wholeTbl' | 'band1H' | 'band2H' | 'band1V' | 'band2V' | 'firstRow' | 'lastRow' | 'firstCol' | 'lastCol'

export interface TableStylePart {
  fill?: SolidFill
  bold?: boolean
  textColor?: string
  font?: string
  /** Around the cells of the part and between them; null takes away the lines of other parts. */
  lines?: TableStyleLines
}

export type TableStyleLines = { [edge in keyof CellBorders | 'insideH' | 'insideV']?: Stroke | null }
