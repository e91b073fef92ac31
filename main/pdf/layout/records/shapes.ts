// The drawings of a page as lines and areas. Detectors take out what they can explain.

import type { Point, Rect } from '../measures'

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
  /** The shape lies inside a form object. */
  fromForm?: true
}

export interface ShapeFill {
  box: Rect
  color: string
  /** Only below 255. */
  alpha?: number
  z?: number
}

/** On a slide: a shape that is neither a line nor a rectangle. */
export interface ShapeOutline {
  box: Rect
  subpaths: readonly Subpath[]
  fill?: { color: string; alpha?: number }
  /** From the first colour to the last; the angle is that of the way, clockwise in radians. */
  gradient?: { colors: string[]; angle: number }
  stroke?: { color: string; widthPt: number }
  z: number
}

export interface Subpath {
  /** With all control points of curves. */
  points: Point[]
  /** For each point, whether a straight line leads to it. */
  lineTo: boolean[]
  closed: boolean
  hasCurves: boolean
}
