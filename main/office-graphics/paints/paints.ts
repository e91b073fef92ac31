// What covers and outlines a shape. Colours are "#RRGGBB" in capitals, with two more digits of alpha where it is below full.

/** Read-only, since the children of a group share one. */
export type Fill = Readonly<NoFill | SolidFill | GradientFill | ImageFill | PatternFill>

export interface NoFill {
  type: 'none'
}

export interface SolidFill {
  type: 'solid'
  color: string
}

export interface GradientFill {
  type: 'gradient'
  /** In the order of the file, which need not be that of their positions. */
  stops: GradientStop[]
  /** 60000ths of a degree. Path gradients have none. */
  angle?: number
  scaled?: true
  path?: 'circle' | 'rect' | 'shape'
  fillTo?: Sides
}

export interface GradientStop {
  /** From 0 to 1. */
  pos: number
  color: string
}

export interface ImageFill extends PictureAdjustments {
  type: 'image'
  /** The path of the picture's part, or the picture itself as a data URL. */
  mediaRef: string
  mode: 'tile' | 'stretch'
  /** Present below 1. */
  alpha?: number
  fillRect?: Sides
  tile?: PictureTile
}

export interface PictureTile {
  /** EMU. */
  tx: number
  ty: number
  /** 1 is the picture's own size. */
  sx: number
  sy: number
  algn: string
}

export interface PictureAdjustments {
  /** Darker first. */
  duotone?: [string, string]
  clrChange?: { from: string; to: string }
  /** From -1 to 1. */
  lum?: { bright: number; contrast: number }
}

export interface PatternFill {
  type: 'pattern'
  fg: string
  bg: string
  preset: string
}

export interface Stroke {
  fill: Fill
  /** EMU. */
  width: number
  /** A preset name such as "dash". */
  dash?: string
  cap?: 'flat' | 'round' | 'square'
  join?: 'round' | 'bevel' | 'miter'
  compound?: 'dbl' | 'thickThin' | 'thinThick' | 'tri'
  headEnd?: ArrowEnd
  tailEnd?: ArrowEnd
}

export interface ArrowEnd {
  type: string
  w?: ArrowSize
  len?: ArrowSize
}

export type ArrowSize = 'sm' | 'med' | 'lg'

/** Fractions of a picture or box, inwards from each side; negative ones reach beyond it. */
export interface Sides {
  l: number
  t: number
  r: number
  b: number
}
