// The elements of a slide, one record for each top-level shape of its XML.

import type { CustGeomPaths } from '../../office-graphics/geometry'
import type { ChartModel } from '../../charts/model'
import type { Effects, ShapeEffects } from './effects'
import type { AdjustValues, ElementTransform, Offset } from './geometry'
import type { Fill, PictureAdjustments, Stroke, Sides } from '../../office-graphics/paints'
import type { TableContent } from './table'
import type { TextBody } from './text'

export type SlideElement = ShapeElement | PictureElement | GroupElement | TableElement | ChartElement | PassthroughElement

export interface ElementBase extends EditMarks {
  /** New with every parse of the slide. Durable ids outlive that. */
  id: string
  anchor: ElementAnchor
  transform: ElementTransform
  name?: string
  /** The `id` of a group's child in its XML, since the child has no XML of its own. For a text in a diagram, see the diagram's reader. */
  nvId?: string
}

export interface ElementAnchor {
  /** The element's exact text; empty for children of groups, decorations and previews, which are never written. */
  originalXml: string
  /** What stands between this element and the next. */
  gapAfter?: string
}

/** Tell the save which parts of the record are ahead of `anchor.originalXml`. */
export interface EditMarks {
  dirty?: boolean
  dirtyTransform?: boolean
  dirtyFill?: boolean
  dirtyStroke?: boolean
  dirtySrcRect?: boolean
  dirtyPPr?: ParagraphMarks
}

export interface ParagraphMarks {
  align?: boolean
  bullet?: boolean
  indents?: boolean
  level?: boolean
  lnSpc?: boolean
  rtl?: boolean
  spcBef?: boolean
  spcAft?: boolean
}

/** A "text" has a text body and no geometry. Connectors are shapes too. */
export interface ShapeElement extends ElementBase, ShapeEffects {
  type: 'text' | 'shape'
  placeholder?: string
  txBox?: true
  presetGeometry?: string
  adjust?: AdjustValues
  customGeometry?: CustGeomPaths
  fill?: Fill
  useBgFill?: true
  stroke?: Stroke
  text?: TextBody
  /** Drawn in the place of what is not understood here, such as an equation: its text and fill are not those that the file means. */
  standsIn?: true
  connection?: { start?: ConnectionRef; end?: ConnectionRef }
}

export interface ConnectionRef {
  /** The `id` of the connected shape in its XML. */
  id: number
  idx: number
}

export interface PictureElement extends ElementBase, Effects, PictureAdjustments {
  type: 'picture'
  descr?: string
  /** The path of the picture's part; empty without one. */
  mediaRef: string
  srcRect?: Sides
  presetGeometry?: string
  adjust?: AdjustValues
  customGeometry?: CustGeomPaths
  opacity?: number
  media?: { kind: 'video' | 'audio'; target?: string; external?: true }
  fill?: Fill
  stroke?: Stroke
}

export interface GroupElement extends ElementBase {
  type: 'group'
  children: SlideElement[]
  /** The space that the children are placed in; without it, that of the slide. */
  childOffset?: Offset
}

export interface TableElement extends ElementBase, TableContent {
  type: 'table'
}

export interface ChartElement extends ElementBase {
  type: 'chart'
  descr?: string
  chart: ChartModel
}

/** Anything that is kept and placed, but not understood. */
export interface PassthroughElement extends ElementBase {
  type: 'passthrough'
  kind: 'table' | 'chart' | 'smartart' | 'ole' | 'unknown'
  /** In the space of the frame: its upper left corner is the origin. */
  previewShapes?: SlideElement[]
  previewPicture?: PictureElement
  /** Nothing is drawn in its place. */
  noChip?: true
}
