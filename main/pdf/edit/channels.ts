// What a save of a PDF changes. The page sends this list and never a finished file; `main/pdf/edit` applies it to the file's bytes.
//
// Page indices begin with 0 and count the pages of the file as it was read. Lengths are points of the page's own space: the origin at the
// lower left, upwards, before the page is turned. Pictures are PNG or JPEG files.

/** Red, green and blue from 0 to 1. */
export type PdfColor = [number, number, number]
/** Two opposite corners in any order; those that a reader of the file tells are left, bottom, right, top. */
export type PdfRect = [number, number, number, number]
export type PdfPoint = [number, number]

export interface PdfSaveRequest {
  /** The file that the page shows. */
  path: string
  /** The same file when not given. */
  targetPath?: string
  annotDeletes?: PdfAnnotDelete[]
  annotColors?: PdfAnnotColor[]
  textEdits?: PdfTextEdit[]
  textInserts?: PdfTextInsert[]
  imageEdits?: PdfImageEdit[]
  formValues: PdfFormValue[]
  rotations?: PdfPageRotation[]
  markups: PdfMarkup[]
  drawings?: PdfDrawing[]
  noteEdits?: PdfNoteEdit[]
  stamps?: PdfStamp[]
  metadata?: PdfMetadata
  deletedPages?: number[]
  /** Every page that is left, in its new order. */
  pageOrder?: number[]
  /** The whole list to keep in the file; the one that is there stays when not given. */
  staticFormFills?: PdfStaticFormFill[]
}

const ARROW_HEAD_PT = 9
const ARROW_ANGLE = 0.45

/** Where the two strokes of an arrow's head end, on the page as in the file. */
export function arrowHead(from: readonly [number, number], to: readonly [number, number], widthPt: number): PdfPoint[] {
  const size = Math.max(ARROW_HEAD_PT, widthPt * 4.5)
  const angle = Math.atan2(to[1] - from[1], to[0] - from[0])
  return [-ARROW_ANGLE, ARROW_ANGLE].map(turn => [to[0] - size * Math.cos(angle + turn), to[1] - size * Math.sin(angle + turn)])
}

/** What the user can take hold of when the file has it, with PDFium's numbers. */
export const ANNOT_NUMBERS = {
  note: 1,
  typed: 3,
  line: 4,
  rect: 5,
  ellipse: 6,
  polygon: 7,
  polyline: 8,
  highlight: 9,
  underline: 10,
  squiggly: 11,
  strikeout: 12,
  stamp: 13,
  caret: 14,
  ink: 15,
} as const
export type PdfAnnotKind = keyof typeof ANNOT_NUMBERS

export interface PdfAnnotDelete {
  pageIndex: number
  subtype: PdfAnnotKind
  rect: PdfRect
  /** Compared exactly when given. */
  contents?: string
  objNum?: number
}

/** Found as those that are deleted, and painted anew. */
export interface PdfAnnotColor extends PdfAnnotDelete {
  color: PdfColor
}

export interface PdfTextEdit {
  pageIndex: number
  /** Edits with the same name are lines of one text, of which words may move from one to the other. */
  paragraph?: string
  /** As the page showed it. */
  oldText: string
  /** Lines end with "\n"; blank text deletes the old one. */
  newText: string
  /** The place of the old text. */
  rect: PdfRect
  fontSize: number
  newFontSize?: number
  /** From 0 to 255. */
  newColor?: [number, number, number]
  /** One of the fonts for edits. */
  newFont?: string
  newBold?: boolean
  newItalic?: boolean
  styleRuns?: PdfTextStyleRun[]
  /** Counts only without `styleRuns`. */
  colorRuns?: PdfTextStyleRun[]
  lineXOffsets?: number[]
  /** To which the lines are stretched; 0 for those that end with their words. */
  lineWidths?: number[]
  /** From one baseline to the next. */
  lineLeading?: number
  /** Where the first baseline begins. */
  origin?: PdfPoint
  /** Moves the text instead of changing it. */
  translate?: PdfPoint
  /** How far from the old text the new one stands. */
  shift?: PdfPoint
  /** Amounts of a column end at one place, and headings have one middle; other texts begin where they began. */
  keeps?: 'end' | 'middle'
}

/** The style of the characters from `start` up to `end` of the new text. */
export interface PdfTextStyleRun {
  start: number
  end: number
  /** From 0 to 255. */
  color?: [number, number, number]
  font?: string
  /** In points. */
  size?: number
  bold?: boolean
  italic?: boolean
}

export interface PdfTextInsert {
  pageIndex: number
  text: string
  /** Where the first baseline begins. */
  origin: PdfPoint
  fontSize: number
  /** From 0 to 255. */
  color: [number, number, number]
  font?: string
  bold?: boolean
  italic?: boolean
  lineLeading?: number
  lineXOffsets?: number[]
  /** How the page is turned when it is shown, in degrees. */
  rotate?: number
}

/** Where an existing picture changes, `oldRect` is its place as the file has it. */
export type PdfImageEdit =
  | { kind: 'insertImage'; pageIndex: number; rect: PdfRect; image: Uint8Array; rotate?: number; layer?: PdfImageLayer }
  | {
      kind: 'replaceImage'
      pageIndex: number
      rect: PdfRect
      oldRect: PdfRect
      image: Uint8Array
      quarterTurns?: number
      layer?: PdfImageLayer
    }
  | { kind: 'transformImage'; pageIndex: number; rect: PdfRect; oldRect: PdfRect; quarterTurns?: number; layer?: PdfImageLayer }
  | { kind: 'deleteImage'; pageIndex: number; oldRect: PdfRect }

export type PdfImageLayer = 'aboveText' | 'belowText'

/** `name` is the field's full name. */
export type PdfFormValue =
  /** `shown`: as the form writes the number that is its value. */
  | { kind: 'text'; name: string; value?: string; shown?: string }
  | { kind: 'radio'; name: string; value?: string }
  /** By what the list shows; `values` of one that takes several. */
  | { kind: 'choice'; name: string; value?: string; values?: readonly string[] }
  /** Boxes with one name exclude each other: `value` is the state of the one that is ticked, and the first when not given. */
  | { kind: 'checkbox'; name: string; checked: boolean; value?: string }

export interface PdfPageRotation {
  pageIndex: number
  /** In degrees, clockwise. */
  delta: number
}

export interface PdfMarkup {
  type: 'highlight' | 'underline' | 'strikeout'
  pageIndex: number
  /** Four corners for each marked piece of a line: top left, top right, bottom left, bottom right. */
  quads: number[][]
  color: PdfColor
  createdMs?: number
}

export type PdfDrawing = PdfStroke | PdfBox | PdfLine | PdfNote | PdfPicture

interface Drawn {
  pageIndex: number
  color: PdfColor
  /** The width of the line. */
  width: number
}

export interface PdfStroke extends Drawn {
  kind: 'ink'
  /** Each stroke is x, y, x, y and so on. */
  paths: number[][]
  /** The name of the signature field that this stands in. */
  formFieldName?: string
}

export interface PdfBox extends Drawn {
  kind: 'rect' | 'ellipse'
  rect: PdfRect
}

export interface PdfLine extends Drawn {
  kind: 'line' | 'arrow'
  from: PdfPoint
  to: PdfPoint
}

export interface PdfNote {
  kind: 'note'
  pageIndex: number
  color: PdfColor
  /** The icon's top left corner. */
  at: PdfPoint
  contents: string
  author?: string
  createdMs?: number
  /** The page's name for it, by which a later reply finds it. */
  localId?: string
  replyToLocalId?: string
  replyToSaved?: PdfSavedNote
}

/** A comment that the file has. Its number finds it, if kind, place and text are right. */
export interface PdfSavedNote {
  /** A note when not given. */
  subtype?: PdfAnnotKind
  objNum: number
  rect: PdfRect
  contents: string
}

/** A signature, or a stamp that stays an annotation. */
export interface PdfPicture {
  kind: 'image'
  pageIndex: number
  image: Uint8Array
  rect: PdfRect
  /** How the page is turned when the picture is upright, in degrees; as in the file when not given. */
  rotate?: number
  formFieldName?: string
}

export interface PdfNoteEdit {
  pageIndex: number
  /** As in `PdfSavedNote`. */
  subtype?: PdfSavedNote['subtype']
  objNum: number
  rect: PdfRect
  oldContents: string
  contents: string
}

/** A picture that becomes part of the page. */
export interface PdfStamp {
  pageIndex: number
  image: Uint8Array
  rect: PdfRect
  rotate?: number
  /** From 0 to 1. */
  opacity?: number
}

export interface PdfMetadata {
  title?: string
  author?: string
  subject?: string
  keywords?: string
}

/** An entry on a form that has no fields. Further fields are the page's own and are kept. */
export interface PdfStaticFormFill {
  id: string
  kind: 'text' | 'check' | 'cross'
  pageIndex: number
  rect: PdfRect
  [more: string]: unknown
}

/** What could not be changed is left as it was; the rest is saved. Lists are there only when they hold something. */
export interface PdfSkips {
  skippedTextEdits?: PdfTextEditSkip[]
  skippedTextInserts?: PdfEditSkip[]
  skippedImageEdits?: PdfEditSkip[]
  /** As much of them is written as the field takes. */
  cutFormValues?: PdfFormCut[]
}

/** What a user can do something about. */
export type PdfRefusalCode = 'text-not-found' | 'script' | 'letters' | 'picture' | 'too-long'

/** The page has its own words for the code, and for a refusal without one. The reason is for the log. */
export interface PdfRefusal {
  reason: string
  code?: PdfRefusalCode
}

export interface PdfTextEditSkip extends PdfRefusal {
  pageIndex: number
  oldText: string
}

export interface PdfEditSkip extends PdfRefusal {
  /** The place of the edit in the request's list. */
  editIndex: number
  pageIndex: number
}

export interface PdfFormCut extends PdfRefusal {
  /** The field's. */
  name: string
}

/** What the page learns about a text edit before it is saved. */
export interface PdfTextEditCheck {
  /** Why it cannot be applied, as in `PdfRefusal`; null when it can. */
  reason: string | null
  code?: PdfRefusalCode
  /** The place of the text that the edit would change. */
  bounds?: PdfRect
  /** The colours of the old text, when it is printed in several colours. */
  colorRuns?: { start: number; end: number; color: [number, number, number] }[]
  /** From 0 to 255. */
  baseColor?: [number, number, number]
  /** How it is printed, in the font for edits that looks most like it. */
  looks?: PdfEditFace & { sizePt: number }
}

/** A face among the fonts for edits. */
export interface PdfEditFace {
  font?: string
  bold?: boolean
  italic?: boolean
}

/** A picture that can be edited. */
export interface PageImageEntry {
  pageIndex: number
  /** Left, bottom, right, top: the `oldRect` of an edit. */
  rect: PdfRect
  aboveText: boolean
}

export interface PageImageRequest {
  pageIndex: number
  rect: PdfRect
  /** Pixels for each point; 1 when not given, and never less. */
  scale?: number
}

/** A page as a save would write it. */
export interface ChangedPageRequest extends Pick<PdfSaveRequest, 'annotDeletes' | 'annotColors' | 'textEdits' | 'imageEdits'> {
  pageIndex: number
  /** Pixels for each point. */
  scale: number
}

export interface ChangedPage extends PdfSkips {
  /** A PNG of the whole page as it is shown. */
  picture: Uint8Array
  /** The text's letters, with four numbers for each code unit: left, bottom, right and top in the page's own space. */
  text: { text: string; boxes: number[] }
}
