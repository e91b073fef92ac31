// The text of a shape or table cell, with everything that it inherits filled in. Marks beside the values tell what the file
// itself states: the writer writes back only that. Sizes are in points, insets and indents in EMU.

import type { XNode } from '../../office-graphics/xml'
import type { Glow, Shadow } from './effects'
import type { GradientStop, Sides } from '../../office-graphics/paints'
import type { Bullet, ParagraphSpacing, TextAlign, TextAnchor } from './text-style'

export interface TextBody {
  paragraphs: TextParagraph[]
  anchor?: TextAnchor
  insets: Sides
  autofit: 'shrink' | 'resize' | 'none'
  /** Fractions, present where the text was shrunk. */
  fontScale?: number
  lnSpcReduction?: number
  wrap: boolean
  vert?: 'eaVert' | 'vert' | 'vert270' | 'wordArtVert'
  numCol?: number
  spcCol?: number
  extrusion3d?: { color: string; depthEmu: number; latDeg: number; lonDeg: number }
}

export interface TextParagraph extends ParagraphProperties {
  runs: TextRun[]
  /** What the paragraph was read from. Copies take it along, so that whatever no field tells is written back with them. */
  source?: ParagraphSource
}

export interface ParagraphSource extends ParagraphProperties {
  /** The field's place in the text body. */
  index: number
  pPr?: XNode
  endParaRPr?: XNode
}

export interface ParagraphProperties extends ParagraphSpacing {
  align?: TextAlign
  rtl?: boolean
  level?: number
  /** What the paragraph itself states; all else is inherited. A new paragraph without this states all that it has. */
  pPrExplicit?: { [property in ParagraphProperty]?: true }
  /** Inherited ones are shared. */
  bullet?: Readonly<Bullet>
  marL?: number
  indent?: number
}

export type ParagraphProperty = 'align' | 'lnSpc' | 'spcBef' | 'spcAft' | 'bullet' | 'marL' | 'indent'

export interface TextRun {
  /** A line break is a run that holds a single line feed. */
  text: string
  /** Those that were read always tell this and the next; a new one states only what it has. */
  bold?: boolean
  italic?: boolean
  boldImplicit?: true
  italicImplicit?: true
  /** Present unless "none". */
  cap?: string
  /** As written on the run, "none" included. */
  capExplicit?: string
  underline?: boolean
  underlineStyle?: string
  underlineExplicitNone?: true
  /** Underlined only because it is a link. */
  underlineImplicit?: true
  strike?: boolean
  strikeStyle?: string
  strikeExplicitNone?: true
  /** The run's own typefaces as written, so "+mn-lt" stands for the theme's. */
  latinFont?: string
  eaFont?: string
  csFont?: string
  fontImplicit?: true
  fontSize?: number
  fontSizeImplicit?: true
  letterSpacing?: number
  kern?: number
  /** Percent: 30 raises, negative values lower. */
  baseline?: number
  /** The family that the run's script takes. */
  fontFamily?: string
  fontScriptHint?: ScriptHint
  color?: string
  colorFollowsTheme?: true
  /** The run's own colour element, unless it is a plain RGB colour. */
  colorNodeXml?: string
  colorInherited?: true
  highlight?: string
  outline?: { color: string; widthEmu: number }
  /** Inherited ones are shared. */
  shadow?: Readonly<Shadow>
  glow?: Glow
  reflection?: true
  gradient?: { stops: GradientStop[]; angle?: number; scaled?: true }
  hyperlinkRId?: string
  /** An address, or "slide:" and the index of a slide. */
  hyperlink?: string
  hyperlinkAction?: string
  hyperlinkTooltip?: string
  /** The type of a field, such as "slidenum". */
  field?: string
  fieldId?: string
  /** The properties that the run was read from; copies take them along, as with paragraphs. */
  source?: XNode
}

export type ScriptHint = 'ja' | 'ko' | 'sc' | 'tc'
