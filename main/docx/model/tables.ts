// Tables, as the reader makes them and the writer takes them. Lengths are twips, border widths eighths of a point.

import type { DocTextbox, DrawnRun } from './drawings'
import type { ListKind, ListReference, ParagraphChange, ParagraphFormat, ParagraphIndent } from './paragraphs'
import type { RevisionRecord } from './text'

export interface BorderLine {
  style: string
  szEighths?: number
  color?: string
}

/** `insideH` and `insideV` on tables only. */
export type BorderLines = Partial<Record<'top' | 'left' | 'bottom' | 'right' | 'insideH' | 'insideV', BorderLine>>

export type CellMargins = Partial<Record<'top' | 'left' | 'bottom' | 'right', number>>

export type TableLook = Record<'firstRow' | 'lastRow' | 'firstColumn' | 'lastColumn' | 'bandedRows' | 'bandedColumns', boolean>

export interface FloatPosition {
  xTwips: number
  yTwips: number
  horzAnchor?: 'page' | 'margin' | 'text'
  vertAnchor?: 'page' | 'margin' | 'text'
  distanceTwips?: CellMargins
}

export interface CellParagraph extends ParagraphFormat {
  styleId?: string
  list?: ListReference & { kind: ListKind }
  /** The paragraph was inserted or deleted whole. */
  blockRevision?: RevisionRecord
  /** Only its end was: it was split, or joined with the next one. */
  markRevision?: RevisionRecord
  pPrChangeInfo?: ParagraphChange
  /** Comments that begin, or end, in another paragraph. */
  commentStarts?: string[]
  commentEnds?: string[]
  runs: DrawnRun[]
}

export interface TableCellModel {
  /** All text of each paragraph, field instructions and deleted text included; `richParas` tells them apart. */
  paras: string[]
  colSpan?: number
  vMerge?: 'restart' | 'continue'
  fill?: string
  vAlign?: 'top' | 'center' | 'bottom'
  cellMarTwips?: CellMargins
  textDirection?: 'tbRl' | 'btLr'
  hMerge?: 'restart' | 'continue'
  borders?: BorderLines
  /** From corner to corner: down from the top left, and up to the top right. */
  diagonals?: { down?: BorderLine; up?: BorderLine }
  cellRevision?: RevisionRecord
  anchoredBoxes?: DocTextbox[]
  /** For each anchored box, the index of its paragraph. */
  anchoredBoxAnchors?: number[]
  align?: 'left' | 'center' | 'right' | 'justify'
  richParas?: CellParagraph[]
  nestedTables?: TableModel[]
  /** For each nested table, the number of paragraphs before it. */
  nestedTableAnchors?: number[]
  bold?: boolean
  color?: string
  /** The look of text that names none, as the table's style has it. */
  italic?: boolean
  sizeHalfPoints?: number
  /** The same of paragraphs: their `w:jc`. */
  paraJc?: string
  paraIndent?: ParagraphIndent
  /** The cell's `w:tcPr` as the file has it. */
  rawTcPr?: string
  /** Stands for columns that the row skips before or after its cells. */
  gridGap?: boolean
}

/** The lists by row have one entry for each of `rows`. */
export interface TableModel {
  rows: TableCellModel[][]
  /** Too deep in other tables to be read: one cell shows all of its text, which cannot be edited there. */
  isTextAlone?: true
  /** Percent of the table's width, 100 in all. */
  colWidthsPct?: number[]
  colWidthsTwips?: number[]
  /** Percent of the available width. */
  widthPct?: number
  autoLayout?: boolean
  /** Columns stay as wide as they are, whatever their cells hold. */
  isFixedLayout?: true
  autoFit?: 'fixed' | 'window' | 'contents'
  cellMarTwips?: CellMargins
  cellSpacingTwips?: number
  fill?: string
  borders?: BorderLines
  align?: 'left' | 'center' | 'right'
  /** Empty or null: the writer stops the table floating. */
  floatSide?: 'left' | 'right' | '' | null
  floatPos?: FloatPosition
  indentTwips?: number
  /** Empty: the writer removes the style. */
  tblStyleId?: string
  tableLook?: TableLook
  bidiVisual?: boolean
  rowHeightsTwips?: (number | null)[]
  rowHeightRules?: ('exact' | 'atLeast' | null)[]
  repeatHeaderRows?: (boolean | null)[]
  /** Rows that stay on one page. */
  wholeRows?: boolean[]
  rowRevisions?: (RevisionRecord | null)[]
  /** Each row's `w:trPr` as the file has it. */
  rawTrPrs?: (string | null)[]
}
