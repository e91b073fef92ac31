// What the readers saw on one page, before anybody asked what it means. It never leaves the analysis.

import type { CellTag, TextTag } from '../../pdfium'
import type { Png } from '../../png'
import type { Rect, Script } from '../measures'
import type { ShapeOutline, Subpath } from './shapes'

export interface ExtractedPage {
  /** From 0. */
  index: number
  widthPt: number
  heightPt: number
  /** In the order of the page's content. */
  chars: ExtractedChar[]
  images: ExtractedImage[]
  paths: ExtractedPath[]
  /** A picture of a page, with little or no text under it. */
  scanned: boolean
  /** The page's text cannot be trusted. */
  degraded: boolean
  degradedReason?: 'bad-tounicode' | 'vertical-text' | 'crowded'
  /** The share of characters without a usable code. */
  badUnicodeRatio: number
  /** A picture of the whole page, when it is scanned or degraded. */
  render?: PageRender
  /** A picture of the objects that lie behind everything. */
  bgRender?: PageRender
  /** Shadings that colour a part of the page. */
  decorImages?: ExtractedImage[]
  /** The outlines of shapes on a slide. */
  outlines?: ShapeOutline[]
  /** Vector art that became pictures. */
  vectorRegions: Rect[]
  /** The hidden text of a searchable scan was read. */
  ocrTextRecovered?: true
  /** That scan is mostly graphics, so its picture stays. */
  ocrImageKept?: true
  /** There was visible text, and none of it is left. */
  textLost?: true
  /** Characters left out because they were turned. */
  rotatedDropped?: number
  /** The page was read for the cells of a workbook. */
  cellData?: true
  /** The page becomes a slide, on which everything keeps its place. */
  isSlide?: true
  /** Families whose letters all have one width. */
  monoFamilies?: ReadonlySet<string>
  /** Places to fill in. */
  fieldCount?: number
}

export interface ExtractedChar {
  /** Unicode code point; 0 when the font tells none. */
  code: number
  text: string
  /** Around the glyph's ink. */
  box: Rect
  /** From the glyph's advance and the font's ascent and descent. */
  looseBox: Rect
  /** Where the pen stood, on the baseline. */
  originX: number
  originY: number
  /** Radians from -π to π, 0 for upright text. */
  angle: number
  /** How much wider the glyph is drawn than its font has it. */
  hscale: number
  fontSize: number
  /** 400 regular, 700 bold. */
  fontWeight: number
  fontFamily: string
  italic: boolean
  color: string
  /** Inserted by PDFium or by us, not drawn by the page. */
  isGenerated: boolean
  invisible?: true
  isHyphen: boolean
  script: Script
  /** The character's place in PDFium's text page, and the serial number of its text object; characters of our own have neither. */
  pdfCharIndex?: number
  textObjId?: number
  tag?: TextTag
  cell?: CellTag
  /** The colour of a fill behind it. */
  highlight?: string
  underline?: true
  strike?: true
  /** The character stands for the reference to the footnote with this id, and its text is empty. */
  noteRef?: string
}

export interface ExtractedImage {
  box: Rect
  data: Uint8Array
  mime: 'image/png' | 'image/jpeg'
  pixelWidth: number
  pixelHeight: number
  /** Paint order: the index of the page's object that draws it. Pictures made by us have none. */
  z?: number
}

export interface ExtractedPath {
  subpaths: Subpath[]
  filled: boolean
  stroked: boolean
  fillColor: string
  strokeColor: string
  /** As drawn on the page. */
  strokeWidth: number
  /** From 0 to 255. */
  fillAlpha: number
  z?: number
  /** The character lies inside a form object. */
  fromForm?: true
  clipBox?: Rect
  /** What cuts it, on a slide. */
  clipOutline?: Subpath[]
}

export type PageRender = Png
