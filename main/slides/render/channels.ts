// A slide as pages paint it: a tree of placed records. Everything is resolved and laid out; lengths are pixels of the viewport.
// Fields without a value are left out.

import type { TableFlags } from '../../pptx/model'
import type { DrawnChart } from '../../charts/draw/channels'
import type { SlideKind } from '../../charts/kinds'
import type { Extrusion } from './geometry/channels'
import type { ImageAdjustments, RenderArrowEnd, RenderEffects, RenderFill, RenderSides, RenderStroke } from './paints/channels'
import type { RenderNodeBase, Viewport } from './placing/channels'
import type { TextLayout } from './text/channels'

export interface RenderSlide extends Viewport {
  background: RenderFill
  /** The background is the slide's own, not that of its layout or master. */
  bgOwn?: true
  /** The slide hides the shapes of its master. */
  bgGraphicsHidden?: true
  /** From back to front. */
  nodes: RenderNode[]
}

export type RenderNode = ShapeNode | PictureNode | GroupNode | TableNode | ChartNode | ChipNode

/**
 * The outline is told by the first of `pathData` and its sisters, `cornerRadiusPx`, `polygonPoints` and `line` that is there;
 * without any, by `presetGeometry`: an ellipse, or the box.
 */
export interface ShapeNode extends RenderNodeBase, RenderEffects, ShapeOutline {
  type: 'shape' | 'text'
  fill: RenderFill
  /** Laid over the fill. */
  fillOverlay?: RenderFill
  placeholder?: string
  txBox?: true
  presetGeometry?: string
  softEdgePx?: number
  /** The handles of the preset, by the names of their guides. */
  adjust?: Record<string, number>
  line?: RenderLine
  /** The heads of an outline that is open, and the points that it runs through or is bent by. */
  heads?: RenderLine
  extrusion?: Extrusion
  text?: TextLayout
}

/** Relative to the box, before it is turned and mirrored. */
export interface ShapeOutline {
  /** SVG path data: what is filled and outlined, and what is only one of both. */
  pathData?: string
  fillPathData?: string
  strokePathData?: string
  /** Of what lies within two of its lines nothing is filled. */
  hasHoles?: true
  cornerRadiusPx?: number
  /** x and y in turn. */
  polygonPoints?: number[]
}

/** A connector. It is mirrored already, and its box tells so. */
export interface RenderLine {
  /** x and y in turn. */
  points: number[]
  /** Six numbers for each curve that follows the first point: two control points and the end. */
  bezier?: number[]
  headEnd?: RenderArrowEnd
  tailEnd?: RenderArrowEnd
}

export interface PictureNode extends RenderNodeBase, RenderEffects, ImageAdjustments {
  type: 'picture'
  /** Absent when there is no picture to show. */
  dataUrl?: string
  clip?: RenderClip
  /** Fractions of the picture that are cut off before it fills the box. */
  srcRect?: RenderSides
  opacity?: number
  softEdgePx?: number
  /** The picture stands for a recording. */
  media?: 'video' | 'audio'
  name?: string
  descr?: string
  /** Behind the picture. */
  fill?: RenderFill
}

/** One of these. */
export type RenderClip = Pick<ShapeOutline, 'cornerRadiusPx' | 'hasHoles' | 'pathData' | 'polygonPoints'>

export interface GroupNode extends RenderNodeBase {
  type: 'group'
  /** Their boxes are relative to this one's. */
  children: RenderNode[]
  /** How much larger children are shown than they are stored, where that differs. */
  childScaleX?: number
  childScaleY?: number
}

export interface TableNode extends RenderNodeBase {
  type: 'table'
  /** Without those that a merged cell covers. */
  cells: RenderTableCell[]
  bgFill?: RenderFill
  /** The edges of columns from left to right, 0 first; also in tables that run from right to left. */
  gridX: number[]
  gridY: number[]
  rtl?: true
  styleFlags: TableFlags
}

export interface RenderTableCell {
  /** Relative to the table. */
  x: number
  y: number
  w: number
  h: number
  row: number
  /** The place in the row's list of cells, by which edits name it. */
  col: number
  /** Present above 1. */
  gridSpan?: number
  rowSpan?: number
  fill: RenderFill
  borders?: { [side in 'l' | 'r' | 't' | 'b']?: RenderStroke }
  text?: TextLayout
}

export interface ChartNode extends RenderNodeBase, Omit<DrawnChart, 'box'> {
  type: 'chart'
  /** Made by this program, so that it can be edited without consent. */
  appCreated?: true
  styleInfo?: ChartStyleInfo
}

/** What the page's controls show of a chart's look. */
export interface ChartStyleInfo {
  kind: SlideKind | 'unknown'
  /** Bars that lie on their sides. */
  barDir?: 'bar'
  legendPos: string
  dataLabels: boolean
  gridlines: boolean
  title?: string
  catAxisTitle?: string
  valAxisTitle?: string
  gapWidthPct?: number
}

/** Stands for what cannot be drawn. */
export interface ChipNode extends RenderNodeBase {
  type: 'placeholder-chip'
  kind: string
  label: string
}
