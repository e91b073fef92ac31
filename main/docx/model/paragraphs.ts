// Paragraph format: the decoded form of a paragraph's own properties. Lengths are twips.

import type { RevisionInfo } from './text'

export interface TabStop {
  pos: number
  val: 'left' | 'center' | 'right' | 'decimal' | 'bar' | 'clear'
  leader?: 'dot' | 'hyphen' | 'underscore' | 'heavy' | 'middleDot'
  /** Set when `pos` is a percentage of the way between the margins. Such stops are for display and never written. */
  rel?: 'margin'
}

export type ParagraphAlign = 'left' | 'center' | 'right' | 'justify' | 'distribute'
export type BorderSide = 't' | 'b' | 'l' | 'r'

/** The indents of paragraphs that say nothing of their own. */
export interface ParagraphIndent {
  leftTwips?: number
  rightTwips?: number
}

export interface ParagraphFormat {
  bidi?: true
  /** Explicitly not from right to left, whatever the style says. */
  leftToRight?: true
  /** What the reader sees: in a right-to-left paragraph the file's left and right are swapped. */
  align?: ParagraphAlign
  lineRawTwips?: number
  /** Multiple of a single line, for automatic line spacing only. */
  lineSpacing?: number
  lineRule?: string
  spaceBeforeAuto?: boolean
  spaceAfterAuto?: boolean
  spaceBefore?: number
  spaceAfter?: number
  indentLeft?: number
  indentRight?: number
  /** Negative for a hanging indent. */
  indentFirstLine?: number
  pageBreakBefore?: boolean
  keepNext?: boolean
  keepLines?: boolean
  /** The lines of the paragraph have no numbers and are not counted. */
  suppressLineNumbers?: boolean
  snapToGrid?: false
  widowControl?: boolean
  contextualSpacing?: boolean
  autoSpace?: boolean
  shadingFill?: string
  /** What a patterned shading looks like, when that differs from `shadingFill`. */
  shadingDisplay?: string
  /** Letters of the sides that have a border, in the order "tblr". */
  borders?: string
  /** `style` is missing for a single line. */
  borderLines?: Partial<Record<BorderSide, { style?: string; color?: string; szPt?: number; spacePt?: number }>>
  tabStops?: TabStop[]
  /** The alignment of a frame around the paragraph; what follows stands beside it. */
  frameXAlign?: 'left' | 'center' | 'right'
  dropCap?: { type: 'drop' | 'margin'; lines: number }
  /** Size and font of the mark of an empty paragraph. */
  emptyRunSizeHalfPoints?: number
  emptyRunFontFamily?: string
  /** Only on generated paragraphs: a text frame, and what every border side has in common. */
  frame?: ParagraphFrame
  borderStyle?: { szEighths?: number; spacePt?: number; color?: string }
}

export interface ParagraphFrame {
  wTwips?: number
  hTwips?: number
  hRule?: string
  wrap?: string
  vAnchor?: string
  hAnchor?: string
  xTwips?: number
  yTwips?: number
}

export interface ListReference {
  numId: string
  ilvl: number
}

export type ListKind = 'bullet' | 'ordered'

/** Earlier properties of a paragraph whose change is tracked. */
export interface OldParagraphProperties extends ParagraphFormat {
  styleId?: string
  type?: 'docListItem' | 'docHeading' | 'docParagraph'
  numId?: string
  ilvl?: number
  kind?: ListKind
  level?: number
}

export type ParagraphChange = RevisionInfo & { old?: OldParagraphProperties }
