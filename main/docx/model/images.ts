// Pictures and anchors: sizes and places as the drawing states them. No picture is decoded.

import type { SectionSettings } from './package-parts'

/** Fractions of the source cut away, or of the box left free, on each side. */
export interface ImageCrop {
  l: number
  t: number
  r: number
  b: number
}

export interface PictureBorder {
  color: string
  widthPt: number
}

/** The side is the one where the picture stands. */
export type ImageWrap = 'behind' | 'front' | 'topBottom' | `${'square' | 'tight' | 'through'}-${'left' | 'right'}`

/** What is to change of a drawing; what is absent stays as it is. */
export interface DrawingEdit {
  widthPx?: number
  heightPx?: number
  /** Clockwise. */
  rotDeg?: number
  flipH?: boolean
  flipV?: boolean
  /** Null puts the drawing into the line. */
  wrap?: ImageWrap | null
  /** From the column and the paragraph. */
  offsetXEmu?: number
  offsetYEmu?: number
  /** Among the floating ones. */
  zOrder?: number
  /** The alignment of its paragraph. */
  align?: 'left' | 'center' | 'right'
}

/** From the margins of its page. A side that counts from the column or the paragraph is missing. */
export interface MarginPlace {
  xEmu?: number
  yEmu?: number
}

/** Fields that a block takes over from its picture or drawing. */
export interface ImageMeta {
  imageLeadingText?: string
  imageLeadingFont?: string
  imageLeadingExplicitSpaceWidthPx?: number
  imageLeadingImplicitSpaceCount?: number
  imageParagraphIndentLeft?: number
  imageParagraphIndentRight?: number
  imageParagraphIndentFirstLine?: number
  imageWidthPx?: number
  imageHeightPx?: number
  imageAlign?: 'center' | 'right'
  imageRotDeg?: number
  imageFlipH?: true
  imageFlipV?: true
  imageBorder?: PictureBorder
  imageCrop?: ImageCrop
  imageFillRect?: ImageCrop
  imageWrapDistTopEmu?: number
  imageWrapDistBottomEmu?: number
  imageWrapDistLeftEmu?: number
  imageWrapDistRightEmu?: number
  imageNoOverlap?: true
  imageAnchorLocked?: true
  imageZOrder?: number
  /** `imageZOrder` was renumbered, because the file's values lie too far apart. */
  imageZOrderNormalized?: true
  imageWrap?: ImageWrap
  imageOffsetXEmu?: number
  imageOffsetYEmu?: number
  imageFromMargins?: MarginPlace
  imagePosH?: 'left' | 'center' | 'right'
  imagePosV?: 'top' | 'center' | 'bottom'
}

/** Where the paragraph of a picture stands. */
export interface ImagePlacement {
  section?: SectionSettings
  firstPage: boolean
}

/** Anchor of one outermost drawing; empty for an inline one. */
export interface AnchorMeta {
  anchored?: boolean
  offsetXEmu?: number
  offsetYEmu?: number
  relH?: string
  alignH?: string
  /** Hundred-thousandths of the reference width. */
  pctH?: number
  relV?: string
  alignV?: string
  pctV?: number
  extentXEmu?: number
  extentYEmu?: number
  noWrap?: boolean
  behind?: boolean
  topBottom?: boolean
  pageXEmu?: number
  pageYEmu?: number
}

/** Place of an anchor that is aligned or placed by percentage, measured from the page margins. */
export interface AnchorPagePos {
  xEmu: number
  outsideColumn: boolean
  yEmu?: number
}
