// Text boxes, shapes and diagrams.

import type { CustGeomPaths } from '../../office-graphics/geometry'
import type { ImageCrop } from './images'
import type { ListReference, ParagraphFormat } from './paragraphs'
import type { DocRun } from './text'

export interface TextboxParagraph extends ParagraphFormat {
  runs: DocRun[]
  styleId?: string
  list?: ListReference
}

/** Clockwise from a gradient that goes upwards. */
export interface Gradient {
  angleDeg: number
  stops: { percent: number; hex: string }[]
}

export interface DocTextbox {
  /** Empty for pictures, lines and shapes without text. */
  paras: TextboxParagraph[]
  /** Place of the box's content among the outermost text-box contents of the paragraph. */
  txbxIndex?: number
  shapeId?: string
  readOnly?: boolean
  /** The colour of the filling; of a gradient the mean one. */
  fill?: string
  gradient?: Gradient
  fillImageDataUrl?: string
  /** The picture is repeated instead of stretched, in this share of its size when that is another. */
  fillTile?: boolean
  tileScale?: number
  borderColor?: string
  borderWidthPx?: number
  borderDash?: 'dotted' | 'dashed'
  textColor?: string
  prst?: string
  /** How the handles of its outline stand, by their names. */
  adjust?: Record<string, number>
  /** The way of a connector that goes round corners. */
  bend?: { preset: string; flipH: boolean; flipV: boolean; hasHead: boolean; hasTail: boolean }
  pathData?: CustGeomPaths
  rotDeg?: number
  widthPx?: number
  heightPx?: number
  minHeightPx?: number
  insetLeftPx?: number
  insetTopPx?: number
  insetRightPx?: number
  insetBottomPx?: number
  vAlign?: 'center' | 'bottom'
  floating?: boolean
  offsetXEmu?: number
  offsetYEmu?: number
  /** Both offsets are measured from the page's top left corner. */
  pagePinned?: boolean
  pageRelX?: boolean
  pageRelV?: boolean
  behind?: boolean
  /** How far below the start of the page's text a box stands that is aligned on its page. */
  pageYEmu?: number
  /** Drawings of the document cover each other in this order. */
  layer?: number
  /** The text goes on at the other side of the box, which has this room to the edge of the column at its own. */
  beside?: { side: 'left' | 'right'; roomEmu: number }
  /** A flat shape without text. */
  isRule?: true
  /** Band beside the paragraph that text keeps clear of. */
  bandTopPx?: number
  bandBottomPx?: number
  flipH?: boolean
  flipV?: boolean
  lineDiag?: boolean
  nowrap?: boolean
  textOutline?: { colorHex: string; widthPx: number }
}

export interface DiagramShape {
  xPx: number
  yPx: number
  wPx: number
  hPx: number
  rotDeg?: number
  prst?: string
  lnHex?: string
  lnWPx?: number
  imageDataUrl?: string
  fillRect?: ImageCrop
  fillHex?: string
  texts?: string[]
  fontSizePt?: number
  textColorHex?: string
}

export interface DiagramDisplay {
  widthPx: number
  heightPx: number
  shapes: DiagramShape[]
  canvas?: true
  offsetXEmu?: number
  offsetYEmu?: number
  floating?: boolean
}

/** A chart is drawn from the text of its part. */
export interface ChartDisplay {
  partPath: string
  title?: string
  widthPx?: number
  heightPx?: number
  /** The part's text, where that is not the one of the file: of charts that are new or changed. */
  xml?: string
  /** The text of the part with what is drawn onto the chart. */
  userShapes?: string
}

/** What could be read of a drawing. */
export interface DrawingDisplay {
  textboxes?: DocTextbox[]
  /** The alignment of boxes that have their lines to themselves. */
  boxAlign?: 'center' | 'right'
  chartDisplay?: ChartDisplay
  diagramDisplay?: DiagramDisplay
  oleProgId?: string
  imageDataUrl?: string
  imageWidthPx?: number
  imageHeightPx?: number
  imageCrop?: ImageCrop
  /** A rule across the page, with what could be read of it. */
  decorative?: boolean
  ruleColorHex?: string
  ruleThicknessPx?: number
  ruleWidthPx?: number
}

/** `drawing` is what is shown of one that the run keeps as it stands. */
export interface DrawnRun extends DocRun {
  drawing?: DrawingDisplay
}
