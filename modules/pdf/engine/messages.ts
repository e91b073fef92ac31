// What the page and its worker say to each other.
//
// Places are in points from the upper left corner of the page as it is shown, unless they are called those of the page's own space.

import type { PdfAnnotKind, PdfMetadata, PdfRect } from '../../../main/pdf/edit/channels'
import type { ScanText } from '../../../main/hosts/pdf/channels'
import type { PdfLoadErrorCode, PlacedText } from '../../../main/pdf/pdfium'

export interface ShownPdf {
  pages: readonly PageShape[]
  outline: readonly OutlineEntry[]
  properties: Required<PdfMetadata>
  /** Empty where the document does not tell. */
  language: string
  /** Encrypted: it can be read, but not saved. */
  isProtected: boolean
  /** Any change breaks its signatures. */
  isSigned: boolean
  isForm: boolean
  /** Its fields are in no page: other programs make pages of them. */
  isDynamicForm: boolean
}

export interface PageShape {
  width: number
  height: number
}

export type Matrix = readonly [number, number, number, number, number, number]

export interface Target {
  page: number
  /** In the page's own space. The top of the page when not given. */
  point?: readonly [x: number, y: number]
}

export interface OutlineEntry {
  title: string
  /** Missing for entries that lead nowhere. */
  target?: Target
  children: readonly OutlineEntry[]
  /** The document shows its parts only when somebody wants to see them. */
  isFolded?: true
}

/** Left, top, right, bottom. */
export type Box = readonly [number, number, number, number]

export interface PageText {
  text: string
  /** Four numbers for each code unit of `text`: left, top, right, bottom. Line ends have none that mean anything. */
  boxes: Float32Array
  /** By their places in `text`, letters that the page draws as two: an accent, and the letter below it. */
  drawn?: Readonly<Record<number, string>>
  /** As PDF writes matrices: from the page's own space to the place where it is shown. */
  toView: Matrix
  /** Read on the page's picture: there are no letters to change. */
  isScan?: true
  /** From `boxes` to the place where they are shown, for a scan that lies askew. */
  askew?: Matrix
}

export type PageLink = { box: Box } & ({ url: string } | { target: Target })

/** A comment that the document has, or what somebody has marked or drawn in it. */
export interface SavedNote {
  /** Names it within the document. */
  key: string
  page: number
  kind: PdfAnnotKind
  box: Box
  /** The places of marked words, one for each piece of a line; else the whole. */
  pieces: readonly Box[]
  /** What is drawn and leaves the page between its lines free: each is x, y, x, y and so on. */
  lines?: readonly (readonly number[])[]
  toView: Matrix
  /** In the page's own space. */
  rect: PdfRect
  objNum: number
  /** From 0 to 1; missing where the note names none. */
  color?: readonly [number, number, number]
  author: string
  contents: string
  /** The marked words. */
  excerpt: string
  /** Missing where nobody knows. */
  writtenMs?: number
  /** The key of the note that it answers. */
  replyTo?: string
}

export interface FormField {
  /** The full name; the buttons of a radio group share it. */
  name: string
  /** For a person, where the form has words for it. */
  label: string
  kind: 'text' | 'checkbox' | 'radio' | 'choice' | 'signature'
  box: Box
  /** In the file. */
  value: string
  /** Also of a field with a digital signature. */
  isChecked: boolean
  /** The key of the `SavedNote` that is drawn or put there as a signature. */
  signature?: string
  isReadOnly: boolean
  /** A text of several lines, or a choice that shows all that it offers. */
  hasLines: boolean
  /** A choice in which something else may be written as well. */
  takesOthers?: true
  /** The longest text, where the form says so. */
  maxLength?: number
  /** The field is one of several boxes for a text, and how long that may be stands elsewhere in the form. */
  isShared?: boolean
  /** What a choice offers, or the one that a radio button stands for. */
  options: readonly string[]
  /** What the file has chosen where a choice takes several. */
  chosen?: readonly string[]
  /** How the form works a text out itself. */
  total?: FieldTotal
  /** How the form writes a text that is a number. */
  look?: NumberLook
  /** The alignment of a text. */
  align: 'start' | 'center' | 'end'
  /** The size of the field's letters; missing where they are as large as the field allows. */
  sizePt?: number
}

export interface FieldTotal {
  how: 'SUM' | 'PRD' | 'AVG' | 'MIN' | 'MAX'
  /** Names of fields, or what the names of several begin with. */
  of: readonly string[]
}

export interface NumberLook {
  decimals: number
  group: string
  point: string
  before: string
  after: string
}

export interface SearchQuery {
  text: string
  matchCase: boolean
  wholeWords: boolean
}

/** Characters of one page, from `start` up to `end`. */
export interface TextRange {
  page: number
  start: number
  end: number
}

export interface Answers {
  open: ShownPdf
  draw: ImageBitmap
  readText: PageText
  readLinks: PageLink[]
  find: TextRange[]
  readFields: FormField[]
  readRules: Box[]
  readCells: Box[]
  readNotes: SavedNote[]
  findInk: SavedNote | undefined
  listScans: number[]
  drawScan: Uint8Array
  keepScan: PageText
  keepChanged: PageText
}

export type PdfRequest =
  | { do: 'open'; bytes: Uint8Array; password?: string }
  /** `scale` is that of points to pixels. Notes with the `hidden` keys are left out. */
  | { do: 'draw'; page: number; scale: number; hidden: readonly string[] }
  /** `isOriginal`: without what the user has changed. */
  | { do: 'readText'; page: number; isOriginal?: boolean }
  /** The page's text from now on; without one, it is that of the document again. */
  | { do: 'keepChanged'; page: number; text?: PlacedText }
  | { do: 'readLinks'; page: number }
  | { do: 'readFields'; page: number }
  /** The horizontal and vertical lines that the page has drawn. */
  | { do: 'readRules'; page: number }
  | { do: 'readCells'; page: number }
  /** Reads the notes of all pages from `from` up to `to`. */
  | { do: 'readNotes'; from: number; to: number }
  /** A drawing of the pen that fills this part of the page's own space. */
  | { do: 'findInk'; page: number; rect: PdfRect }
  /** The pages from `from` up to `to` that are pictures of text, and not read yet. */
  | { do: 'listScans'; from: number; to: number }
  /** A PNG for a program that reads letters. */
  | { do: 'drawScan'; page: number }
  /** What was read there is the page's text from now on. */
  | { do: 'keepScan'; page: number; scan: ScanText }
  /** On the pages from `from` up to `to`. */
  | { do: 'find'; query: SearchQuery; from: number; to: number }

/**
 * `lacksLetters`: no font of this computer has those of some text that was read or drawn so far. `isSpent`: PDFium has taken much memory,
 * which never gets smaller, or a damaged page may have left it in disorder.
 */
export type WorkerAnswer = (
  | { ok: true; value: Answers[keyof Answers]; lacksLetters?: boolean }
  | { ok: false; code?: PdfLoadErrorCode; message: string }
) & { isSpent?: boolean }
