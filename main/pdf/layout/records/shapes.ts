// The drawings of a page as lines and areas. Detectors take out what they can explain.

import type { Rect } from '../measures'

export interface PageShapes {
  strokes: ShapeStroke[]
  /** Filled rectangles, in paint order. */
  fills: ShapeFill[]
  /** The boxes of filled areas with curves; absent without any. */
  curvedFills?: ShapeFill[]
  /** The boxes of paths that are neither: slanted lines, curves, faint areas. */
  ignoredPaths: Rect[]
}

/** A horizontal or vertical line. Strokes are known by identity. */
export interface ShapeStroke {
  box: Rect
  orientation: 'h' | 'v'
  /** At least 0.1. */
  widthPt: number
  color: string
  /** It lies inside a form object. */
  fromForm?: true
}

export interface ShapeFill {
  box: Rect
  color: string
  /** Only below 255. */
  alpha?: number
  z?: number
}
