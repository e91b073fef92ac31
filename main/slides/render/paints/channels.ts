// What nodes are filled, outlined and decorated with. Colours are "#RRGGBB", with two more digits of alpha where it is below full;
// lengths are pixels of the viewport, angles clockwise from the right.

export type RenderFill = NoRenderFill | SolidRenderFill | GradientRenderFill | ImageRenderFill | PatternRenderFill

export interface NoRenderFill {
  kind: 'none'
}

export interface SolidRenderFill {
  kind: 'solid'
  color: string
}

export interface GradientRenderFill extends RenderGradient {
  kind: 'gradient'
  /** A gradient from a point or a rectangle to the edges. */
  radial?: true
  path?: 'circle' | 'rect' | 'shape'
  /** Where such a gradient begins, in fractions of the box. */
  center?: { x: number; y: number }
}

export interface RenderGradient {
  /** In the order of the file, which need not be that of their positions from 0 to 1. */
  stops: { pos: number; color: string }[]
  angleDeg: number
  /** The angle is that of a square, stretched with the box. */
  scaled?: true
}

export interface ImageRenderFill extends ImageAdjustments {
  kind: 'image'
  /** Absent when the picture cannot be shown. */
  dataUrl?: string
  mode: 'stretch' | 'tile'
  alpha?: number
  /** Fractions of the box, inwards from its sides. */
  fillRect?: RenderSides
  tile?: {
    /** Pixels of the viewport for each pixel of the picture. */
    scaleX: number
    scaleY: number
    txPx: number
    tyPx: number
    algn: string
  }
}

export interface ImageAdjustments {
  /** The colours that dark and light tones become. */
  duotone?: [string, string]
  /** From -1 to 1. */
  lum?: { bright: number; contrast: number }
  /** One colour is shown as another. */
  clrChange?: { from: string; to: string }
}

export interface RenderSides {
  l: number
  t: number
  r: number
  b: number
}

export interface PatternRenderFill {
  kind: 'pattern'
  preset: string
  fg: string
  bg: string
  /** The side of one cell, eight dots wide. */
  cellPx: number
}

export interface RenderStroke {
  /** Of a gradient, the first one. */
  color: string
  widthPx: number
  widthPt: number
  /** Lengths of dashes and gaps, a dash first. */
  dash?: number[]
  dashPreset?: string
  cap?: 'butt' | 'round' | 'square'
  join?: 'round' | 'bevel' | 'miter'
  compound?: 'dbl' | 'thickThin' | 'thinThick' | 'tri'
  gradient?: RenderGradient
}

export interface RenderArrowEnd {
  /** As files name it, such as "triangle". */
  type: string
  widthPx: number
  lengthPx: number
}

export interface RenderShadow {
  color: string
  blurPx: number
  distPx: number
  dirDeg: number
  offsetX: number
  offsetY: number
  inner?: true
  scaleX?: number
  scaleY?: number
  skewXDeg?: number
  skewYDeg?: number
  /** The point of the box that scale and skew leave in place, such as "b". */
  algn?: string
}

export interface RenderGlow {
  color: string
  blurPx: number
}

export interface RenderReflection {
  blurPx: number
  /** Fractions: how opaque it begins, and how much of the height it shows. */
  startAlpha: number
  endPos: number
  distPx: number
}

/** The effects that shapes and pictures share. */
export interface RenderEffects {
  stroke?: RenderStroke
  shadow?: RenderShadow
  glow?: RenderGlow
  reflection?: RenderReflection
}
