// What the parts beside the body hold: comments, notes, numbering, protection, sources, sections.

export interface CommentRecord {
  id: string
  author: string
  initials?: string
  date?: string
  text: string
  /** Id of the comment's last paragraph, by which replies and "done" marks find the comment. */
  paraId?: string
  parentId?: string
  done?: true
}

/** Hashes and salts are carried, never computed. */
export interface PasswordHash {
  hash?: string
  salt?: string
  spinCount?: number
  algorithmSid?: number
}

export interface DocumentProtection extends PasswordHash {
  edit: string
  enforced: boolean
}

export interface WriteProtection extends PasswordHash {
  recommended?: true
}

export interface NumberingLevel {
  numFmt: string
  /** Text with a percent sign and a digit for each level's number. */
  lvlText: string
  start: number
  customFormat?: string
  /** The language of numbers in words. */
  language?: string
  isLegal?: true
  restartsBelow?: number
  suff?: 'space' | 'nothing' | 'tab'
  /** The number ends at its place instead of beginning there, as Roman ones do. */
  endsAtPlace?: true
  indentLeft?: number
  hanging?: number
  firstLine?: number
  /** Where the text begins after the number, from the margin. */
  tabTwips?: number
  szHalfPoints?: number
  font?: string
  color?: string
  bold?: boolean
  italic?: boolean
  caps?: boolean
}

export interface NumberingDefinition {
  numId: string
  abstractNumId: string
  levels: Map<number, NumberingLevel>
  startOverrides: Map<number, number>
}

export interface NoteRun {
  text: string
  bold?: boolean
  italic?: boolean
  underline?: boolean
  strike?: boolean
  color?: string
  sizeHalfPoints?: number
  caps?: 'all' | 'small'
  fontAscii?: string
  font?: string
}

export interface NoteSpacing {
  beforeTwips?: number
  afterTwips?: number
  lineRawTwips?: number
  lineRule?: 'auto' | 'atLeast' | 'exact'
}

export interface NoteRecord {
  id: string
  text: string
  /** One list of runs for each paragraph, present when some run has a format. */
  richParas?: NoteRun[][]
  styleId?: string
  spacing?: NoteSpacing
}

/** An entry of the bibliography. */
export interface SourceRecord {
  tag: string
  type: string
  author: string
  title: string
  year: string
  publisher?: string
  url?: string
}

export interface PageBorderProps {
  display?: 'firstPage' | 'notFirstPage'
  offsetFrom?: 'page' | 'text'
  spacePt: number
  widthPt: number
  color?: string
  /** The style of lines that are several beside each other. */
  style?: string
  /** Where they are not all alike: those that there are. */
  sides?: Partial<Record<PageSide, PageLine>>
}

export type PageSide = 'top' | 'right' | 'bottom' | 'left'

export interface PageLine {
  spacePt: number
  widthPt: number
  color?: string
  style: string
}

/** Numbers in the margin beside the lines of the text. */
export interface LineNumbers {
  /** Each fifth line has one, for instance. */
  countBy: number
  start: number
  restart: 'newPage' | 'newSection' | 'continuous'
  distance?: number
}

/** Lengths are twips. */
export interface SectionSettings {
  pageWidth: number
  pageHeight: number
  orientation: 'portrait' | 'landscape'
  marginTop: number
  marginRight: number
  marginBottom: number
  marginLeft: number
  /** Room for the binding, beside the left margin. */
  gutter?: number
  headerDist?: number
  footerDist?: number
  vAlign?: 'center' | 'both' | 'bottom'
  pageBorder?: boolean
  pageBorderProps?: PageBorderProps
  columns: number
  colSpace?: number
  colWidths?: number[]
  lineNumbers?: LineNumbers
  /** A line between the columns. */
  colSep?: true
  bidi?: boolean
  docGrid?: { type: 'default' | 'lines' | 'linesAndChars' | 'snapToChars'; linePitch?: number; charSpace?: number }
  textDirection?: string
}

/** A drawing by hand over a block. */
export interface InkRecord {
  /** `docxIndex` of the block that holds it. */
  anchorIndex: number
  offsetXPx: number
  offsetYPx: number
  widthPx: number
  heightPx: number
  dataUrl: string | null
  payload: string | null
}
