// The intermediate document: what the analysis found, and what documents of every kind are rebuilt from. Lengths are points, boxes lie
// on the page as shown, colours are six upper-case hexadecimal digits. A field that does not apply is absent.

import type { NumberFormat } from '../../labels'
import type { Rect, Script } from '../measures'
import type { TextTag } from '../../pdfium'
import type { PageRender } from './extracted-page'
import type { PageShapes, ShapeOutline, ShapeStroke } from './shapes'

export interface IrDocument {
  irPages: IrPage[]
  /** Notes for a person, in page order. */
  warnings: string[]
  pageResults: PageResult[]
  /** Lines that stand at the head or foot of all pages, taken out of them. */
  furnitureHf: FurnitureEntry[]
  /** By family. */
  fontKinds?: Readonly<Record<string, FontKind>>
}

export type FontKind = 'serif' | 'sans' | 'mono'

export interface PageResult {
  /** From 1. */
  page: number
  /** "scanned" and "degraded" pages are given as pictures; "ocr" pages were, until their text was recognised. */
  status: 'ok' | 'ocr' | 'scanned' | 'degraded'
  reason?: DegradedReason
  /** Something that the page shows is not in its blocks, and in no picture either. */
  hasLostContent?: true
  /** From 0 to 1: of the recognised text, else of the layout. */
  confidence?: number
}

export type DegradedReason = 'bad-tounicode' | 'vertical-text' | 'crowded' | 'low-confidence' | 'content-lost' | 'graphics-lost'

/** A running header or footer. */
export interface FurnitureEntry {
  band: 'top' | 'bottom'
  /** With PAGE_MARK in place of the page number, if `pageNo`. */
  text: string
  pageNo: boolean
  fontSizePt: number
  fontFamily: string
  bold: boolean
  italic: boolean
  color: string
  x0: number
  x1: number
  /** From the line's baseline to the edge of the page in its band. */
  edgeDistPt: number
  /** The pages that it stands on, when not on all. The document's first is an odd one. */
  side?: PageSide
  /** Whether it also stands on the first of its pages that has text. */
  coversFirstPage: boolean
}

/** The first page may have a head of its own in the place of the others'. */
export type PageSide = 'odd' | 'even' | 'first'

/** A scanned or degraded page has a `render` and no content; every other page has sections. */
export interface IrPage {
  /** From 0. */
  index: number
  widthPt: number
  heightPt: number
  /** The blocks of all sections in reading order: the same records. */
  blocks: IrBlock[]
  sections?: IrSection[]
  scanned: boolean
  degraded: boolean
  degradedReason?: DegradedReason
  render?: PageRender
  /** What no detector could explain of the page's drawings. */
  shapes?: PageShapes
  /** The lines of a slide that belong to no text and no table. */
  rules?: ShapeStroke[]
  outlines?: ShapeOutline[]
  bgColor?: string
  /** Pictures behind the text. */
  bgPanels?: IrImageBlock[]
  /** A line around the whole page. */
  frame?: PageFrame
  /** Behind everything. */
  bgRender?: PageRender
  decorImages?: IrImageBlock[]
  footnotes?: IrFootnote[]
  /** The end of a note that begins on the page before, until the pages are joined. */
  noteRest?: IrTextBlock[]
  cards?: IrCard[]
  warnings?: string[]
  ignoredVerticalDecor?: number
  /** From 0 to 1; below 0.5 a page is better shown as a picture. */
  confidence?: number
  ocrRecovered?: true
  /** The page's tables are none: each text stands at its place, and never wraps. */
  isDenseForm?: true
  /** The page is rebuilt with everything at its place, not as flowing text. */
  canvas?: true
  /** The page's text goes on from the one before; a paragraph that began there has gone back to it. */
  flowsFromPrev?: true
  /** The same of the page before. */
  flowsToNext?: true
}

export interface PageFrame {
  box: Rect
  color: string
  widthPt: number
}

export interface IrSection {
  box: Rect
  /** In reading order: from the right in a right-to-left section. */
  columns: IrColumn[]
  /** Between the columns, always from left to right. */
  gutterWidthsPt: number[]
  dir: Direction
  /** A rule stands between columns. */
  colSep?: true
}

export interface IrColumn {
  box: Rect
  /** From the top, floating pictures among them. */
  blocks: IrBlock[]
}

export type Direction = 'ltr' | 'rtl'

export type IrBlock = IrTextBlock | IrTable | IrImageBlock

export interface IrTextBlock {
  kind: 'text'
  /** Without any, the block is a rule: its top border. */
  lines: IrLine[]
  box: Rect
  align: 'left' | 'right' | 'center' | 'justify'
  /** The indent of the first line against the others; in some cells of the block against the cell. */
  firstLineIndentPt: number
  dir: Direction
  list?: IrListInfo
  tocEntry?: IrTocEntry
  /** From 1, where the document itself names it as a heading. */
  headingLevel?: number
  border?: IrBorder
  spacingBeforePt?: number
  /** From baseline to baseline; absent where no text of its size has several lines. */
  linePitchPt?: number
  /** Index into the page's cards. */
  cardId?: number
  /** The first line that came from the next page. */
  stitchedFromLine?: number
  /** The text's line ends and blanks are its own, and no number or sign in it is a label. */
  isCode?: true
  /** The text lies over another one, at its place. */
  isOverlaid?: true
  /** On a slide: how far its lines are turned, clockwise in radians. */
  angle?: number
  /** The text runs up or down the page, as stamps in the margin do. */
  turn?: 'up' | 'down'
}

export interface IrLine {
  /** In logical order. */
  spans: IrSpan[]
  box: Rect
  baseline: number
  /** The line's last hyphen breaks a word. */
  endsWithHyphen: boolean
  /** The tag of the first word that has one: the label of an item may have none. */
  tag?: TextTag
  /** The room that it would have taken on the line before. */
  firstWordPt?: number
  /** How wide its blanks are; missing with only a few. */
  blankEms?: number
  /** The line is a new one within its paragraph, wherever text is wrapped. */
  hardBreakBefore?: true
}

/** Text of one style and one script. */
export interface IrSpan {
  text: string
  box: Rect
  fontSize: number
  fontFamily: string
  bold: boolean
  italic: boolean
  color: string
  dir: Direction
  script: Script
  highlight?: string
  underline?: true
  strike?: true
  invisible?: true
  /** How much wider than its font has it, when not 1. */
  charScale?: number
  /** Between characters; negative for tighter text. */
  charSpacingPt?: number
  /** A gap before it is as wide as tabs make them; its text, and the blank that ends the one before, do not show that. */
  isApart?: true
  /** The span stands for the reference to the footnote with this id, and its text is empty; a blank for a note without a number. */
  noteRef?: string
}

/** The marker is taken out of the item's text. */
export interface IrListInfo {
  kind: 'bullet' | 'ordered'
  /** 0 for the outermost. */
  level: number
  marker: string
  /** The look of a bullet that looks other than its text. */
  look?: { color: string; sizeRatio: number }
  /** Items that are counted together share it, wherever they stand. */
  seqId?: number
  /** The levels of the numbering that they belong to, from the outermost level. */
  levels?: readonly IrListLevel[]
}

export interface IrListLevel {
  format: NumberFormat
  /** With a percent sign and a digit, from 1, for the number of each level. */
  text: string
  start: number
}

/** The leader and the page number are taken out of the entry's text. */
export interface IrTocEntry {
  /** 1 for the outermost. */
  level: number
  pageNumber: string
  /** Dots lead to the number. */
  hasLeader?: true
}

export interface IrBorder {
  /** One that is around its text tells where, in `frame`. */
  side: 'top' | 'bottom' | 'left' | 'around'
  frame?: Rect
  color: string
  widthPt: number
  /** Between the rule and the text. */
  spacePt: number
  /** From the edges of the column. */
  indentLeftPt?: number
  indentRightPt?: number
}

export interface IrTable {
  kind: 'table'
  box: Rect
  colWidthsPt: number[]
  rows: IrTableCell[][]
  borderColor?: string
  /** The confidence of a table found without rules; a ruled table has none, and is known by that. */
  confidence?: number
  /** Rows of boxes to tick. */
  form?: true
  /** Two cells beside a vertical rule. */
  sepRule?: 'single' | 'double'
  spacingBeforePt?: number
}

export interface IrTableCell {
  box: Rect
  gridSpan: number
  blocks: IrTextBlock[]
  /** Cells that a vertical merge covers stand in their rows, without text. */
  vMerge?: 'restart' | 'continue'
  vAlign?: 'center' | 'bottom'
  fill?: string
  /** The colour of the rule below it, in a table that has no others. */
  ruleBelow?: string
  /** Sides without a border. */
  softEdges?: { left?: true; right?: true; top?: true; bottom?: true }
}

export interface IrImageBlock {
  kind: 'image'
  box: Rect
  data: Uint8Array
  mime: 'image/png' | 'image/jpeg'
  pixelWidth: number
  pixelHeight: number
  /** Paint order. */
  z?: number
  /** Where a picture stands that takes no part in the flow of the text. */
  float?: ImageFloat
  cardId?: number
  spacingBeforePt?: number
}

export interface ImageFloat {
  wrap: 'behind' | 'square-left' | 'square-right'
  /** From the left edge of the text for a picture that text flows around, else from the left edge of the page. */
  xOffsetPt: number
}

export interface IrFootnote {
  id: string
  /** The number as printed. */
  marker: string
  blocks: IrTextBlock[]
}

/** A coloured panel that carries text of its own. */
export interface IrCard {
  box: Rect
  color: string
  rounded?: true
  z?: number
}
