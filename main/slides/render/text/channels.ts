// Laid-out text. All lengths are pixels of the viewport, counted from the upper left corner of the box less its insets.

import type { RenderGradient, RenderSides } from '../paints/channels'

export interface TextLayout {
  lines: TextLine[]
  insets: RenderSides
  anchor: 'top' | 'middle' | 'bottom'
  /** How far the text was shrunk to fit. */
  fontScale: number
  lnSpcReduction?: number
  contentHeight: number
  /** The lowest point of the text before it was anchored. Only horizontal text in one column has it. */
  inkBottom?: number
  wrap: boolean
  autofit: 'none' | 'shrink' | 'resize'
  /** How far the text reaches into the depth. */
  extrusion?: { color: string; dx: number; dy: number }
  /** Text that is turned or written in columns: a line is then a column. */
  vert?: 'vert' | 'vert270' | 'eaVert' | 'wordArtVert'
}

export interface TextLine {
  /** From left to right, the list marker first. */
  runs: TextRun[]
  top: number
  height: number
  /** From the top of the line to its tallest letter; below 0 where lines stand close. */
  leadAbove?: number
  paraStart: boolean
  trailingSpace?: true
  /** The index of the run whose line break ended the line. */
  softBreakAfter?: number
  align?: 'left' | 'center' | 'right' | 'justify'
  /** The paragraph is written from right to left. */
  rtl?: true
  level?: number
  /** Where text in columns stands across, while `top` and `height` tell where its letters begin and how far they reach. */
  column?: { left: number; width: number }
  marLPx?: number
  indentPx?: number
}

/** Turned runs are drawn about the point that is so many sizes above the start of their baseline. */
export const TURNED_ABOVE = 0.8

/** A piece of text that is drawn at once. */
export interface TextRun {
  text: string
  x: number
  baselineY: number
  /** The family to draw with, which may stand in for the one that was asked for. */
  fontFamily: string
  srcFontFamily?: string
  fontSizePx: number
  /** What its text asks for, where that was shrunk. */
  srcFontSizePt?: number
  /** The size of its letters where they are smaller than their text: raised and lowered ones. */
  letterSizePx?: number
  color: string
  bold: boolean
  italic: boolean
  underline: boolean
  strike?: true
  highlight?: string
  widthPx: number
  letterSpacingPx?: number
  /** Measured without kerning, and to be drawn so. */
  kerningOff?: true
  outline?: { color: string; widthPx: number }
  gradient?: RenderGradient
  glow?: { color: string; blurPx: number }
  reflection?: true
  shadow?: { color: string; blurPx: number; offsetX: number; offsetY: number }
  /** How far `baselineY` stands above the line's, for raised text. */
  baselineShiftPx?: number
  baselinePct?: number
  /** The letters run from right to left. */
  rtl?: true
  /** The index of the run in its paragraph; list markers have none. */
  srcRunIdx?: number
  link?: string
  /** The place of the piece in the order of reading. */
  logicalOrder?: number
  ascentPx: number
  /** Space after each letter that justification adds. */
  justifyExtraPx?: number
  /** The marker of a list: a sign or a number. */
  isBullet?: true
  isNumber?: true
  /** The address of a picture that is drawn in the place of the marker, as high as its letters. */
  picture?: string
  /** Turned by so many degrees, clockwise, about the point that `TURNED_ABOVE` tells. */
  rotate90?: true
  rotate270?: true
}
