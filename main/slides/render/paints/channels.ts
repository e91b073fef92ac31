// What nodes are filled, outlined and decorated with. Colours are "#RRGGBB", with two more digits of alpha where it is below full;
// lengths are pixels of the viewport, angles clockwise from the right.

import type { RenderGradient } from '../../../office-graphics/paints'

export type { ImageAdjustments, RenderFill, RenderGradient, RenderSides } from '../../../office-graphics/paints'

export interface RenderStroke {
  /** The colour; of a gradient, the first one. */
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
