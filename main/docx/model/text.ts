// Text stretches of a paragraph, and what may stand in their place.

import type { DrawingEdit, ImageCrop, ImageWrap, MarginPlace, PictureBorder } from './images'

/** "header" and the relationship id of a header or footer, or the kind of a note and its id. */
export type StoryKey = `${'header' | 'footnote' | 'endnote'}:${string}`

/** Who changed something under change tracking, and when. Empty texts of the file are absent, but for the author. */
export interface RevisionInfo {
  author: string
  date?: string
  id?: string
}

export interface RevisionRecord extends RevisionInfo {
  kind: 'ins' | 'del'
  /** The insertion that a deletion took back: what somebody deleted had been inserted, and neither is decided. */
  insertion?: RevisionInfo
}

export interface RunLink {
  /** The relationship's target as written, "#" and a bookmark, or empty. */
  href: string
  rId?: string
  tooltip?: string
  /** Read from a file, to a place of the same document: it keeps the look that it has there. */
  isInside?: true
  /** What else the file says of it, such as the window that it opens in. */
  attributes?: Readonly<Record<string, string>>
}

/** A content control in a line: what a form or a template fills in. */
export interface InlineControl {
  /** The properties of the control: what stands before its content. */
  xml: string
  /** What it held when it was read. */
  text: string
}

export interface RunImage {
  /** A data URL, or the address of a picture that lies outside the package. */
  dataUrl: string
  /** What was changed of it since it was read. Only editors have this; it is settled before the run is written. */
  edit?: DrawingEdit
  /** The drawing, picture or object element: the writer puts it back in a run of its own. */
  xml: string
  /** The header, footer or note that it was read from; nothing for the body. Its relationships count only there. */
  story?: StoryKey
  widthPx?: number
  heightPx?: number
  border?: PictureBorder
  crop?: ImageCrop
  wrap?: ImageWrap
  offsetXEmu?: number
  offsetYEmu?: number
  wrapDistTopEmu?: number
  wrapDistBottomEmu?: number
  wrapDistLeftEmu?: number
  wrapDistRightEmu?: number
  fromMargins?: MarginPlace
  lineCenterV?: true
  noOverlap?: true
  /** It stands beside the picture before it, with no text beside either: so much further up, and with so much room below. */
  besideLast?: { raisedPx: number; belowPx: number }
  /** Measured from the first page's top left corner; set on pictures that are pinned to it. */
  pageXEmu?: number
  pageYEmu?: number
}

/** The styles of lines under the text that are not plain ones. */
export type UnderlineStyle = 'double' | 'dotted' | 'dashed' | 'wavy' | 'thick'

/** What a tint or shade of the theme looks like, as long as the text has the `color` that was read. */
export interface ColorTone {
  color: string
  shown: string
}

/** Flags of type `true` are either on or absent; for the others false records an explicit off. */
export interface CharacterFormat {
  /** The run's `w:rPr` element. */
  rawRPr?: string
  styleId?: string
  vanish?: true
  /** Complex-script run: bold, italic and size come from the complex-script elements. */
  cs?: true
  bold?: boolean
  italic?: boolean
  strike?: boolean
  underline?: boolean
  underlineStyle?: UnderlineStyle
  color?: string
  /** Set to `color` when that came from the theme or a text effect, and not from `w:color` as written. */
  derivedColor?: string
  tone?: ColorTone
  sizeHalfPoints?: number
  /** The East Asian font, else the ASCII font, else the high-ANSI font. */
  font?: string
  /** `font` fills in for an empty East Asian slot of the theme. */
  eaSlotEmpty?: true
  fontAscii?: string
  /** What of `font` and `fontAscii` came from the theme. */
  themeRFonts?: { font?: string; fontAscii?: string }
  /** The complex-script font as written; `csFont` is the one that theme references resolve to. */
  fontCs?: string
  csFont?: string
  rtl?: boolean
  charSpacingTwips?: number
  caps?: 'all' | 'small' | 'none'
  charScalePct?: number
  highlight?: string
  shading?: string
  vertAlign?: 'superscript' | 'subscript'
  em?: string
  rPrChange?: RevisionInfo & { old?: CharacterFormat }
}

/**
 * A stretch of text with one format. In `text` a tab is a tab, a line feed a line break, a form feed a page break, a vertical
 * tab a column break, U+2011 a non-breaking hyphen and U+00AD a place where the word may be parted.
 */
export interface DocRun extends CharacterFormat {
  text: string
  image?: RunImage
  link?: RunLink
  /** Those around the run, the outermost first. */
  controls?: readonly InlineControl[]
  /** Sorted, without repeats. */
  commentIds?: string[]
  ins?: RevisionInfo
  del?: RevisionInfo
  /** Term of an index entry; the text is empty. */
  xeTerm?: string
  /** Bookmark that a cross-reference names, and the whole field instruction. */
  refField?: string
  refInstr?: string
  /** Instruction of a simple field, or "FORMCHECKBOX" with the run that begins the field. */
  instrField?: string
  fldBeginXml?: string
  /** A whole field that the system does not know. */
  fieldXml?: string
  /** The text is the note's number, or a mark of its own. */
  noteRef?: { kind: 'footnote' | 'endnote'; id: string; hasOwnMark?: true }
  ruby?: { rt: string; xml: string }
  math?: { omml: string }
  /** A bookmark marker between runs, put there by the writer. */
  rangeMarkXml?: string
}
