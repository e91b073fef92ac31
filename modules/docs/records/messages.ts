// What the page and its worker tell each other: the document as the page shows it, and the document as it is to be saved.

import type { DocumentDefaults } from '../../../common/service-input'
import type {
  CellEdit,
  ChartDisplay,
  CommentRecord,
  DocBlock,
  DocRun,
  DocSection,
  DocxSaveOptions,
  HeaderReference,
  InkRecord,
  ImageWrap,
  LevelEdit,
  NumberingEdits,
  ParagraphEdit,
  ParsedDocx,
  RevisionRecord,
  RowEdit,
  SaveImage,
  ShownWords,
  StoryKey,
  StyleUpsert,
  Styling,
  StylingEdits,
  TableEdit,
  ThemedFormat,
} from '../../../main/docx'
import type { Bookmark } from './bookmarks'
import type { BoxEdit } from './boxes'
import type { SectionEdits } from './sections'

/**
 * Names an element of the file: "12" is the body's element 12, "12/3/0/1" the second part (a paragraph or a table) of the first cell
 * of its fourth row. Tables inside cells go on from there. "2:" is the third of the stories, and "2:0" its first element.
 */
export type Source = string

/** A block without the texts that only a save needs; those stay in the worker. */
export type ShownBlock = DocBlock & {
  /** The change of a paragraph of which only the mark was inserted or deleted. */
  markRevision?: RevisionRecord
  /** The next paragraph goes on in its line, as after the headings of clauses. */
  runsIn?: true
  /** What a picture shows, for those who cannot see it. */
  description?: string
  /** The drawing of a text box whose size and place can be changed. Those of older programs are shapes of another kind. */
  drawing?: { wrap: ImageWrap | null }
  /** Paragraphs and tables inside a table that would lose something if they were written anew. */
  locked?: Source[]
  /** Those of the paragraphs in a table. */
  cellBookmarks?: [Source, readonly Bookmark[]][]
}

/** The editor's document is made of it. */
export interface ShownContent {
  blocks: ShownBlock[]
  stories: Map<StoryKey, ShownBlock[]>
}

/** What is known of the document beside its content. */
export interface ShownDocument extends Omit<ParsedDocx, 'blocks' | 'stories' | 'internal' | 'extras'> {
  sections: DocSection[]
  /** The styles of the document's paragraphs: many templates do not recommend those of their own clauses. */
  usedStyles: ReadonlySet<string>
  isMostlyEastAsian: boolean
  /** Tracked changes that can only be decided with all others. */
  otherChanges: number
  /** Path of each chart part, to its text. */
  charts?: ReadonlyMap<string, string>
}

/** A picture of strokes, from the column's edge and the top of its paragraph. */
export type NewInk = Pick<InkRecord, 'offsetXPx' | 'offsetYPx' | 'widthPx' | 'heightPx'> & { dataUrl: string }

/** A paragraph that is new or was changed. Without a source it begins with no properties. */
export interface SavedParagraph extends SavedChange {
  kind: 'paragraph'
  source?: Source
  edit: ParagraphEdit
  /** Another paragraph also comes from this source, and is the one that ends its section. */
  isCopy?: true
  /** The other one is deleted when this one is accepted: until then each has the content control that was around it. */
  isMoved?: true
  runs: DocRun[]
  /** Those that came or went; all others stay on their words. */
  bookmarks?: { added: readonly Bookmark[]; removed: readonly string[] }
  inks?: readonly NewInk[]
  /** The section with this name ends here now, or none; what is not named stays with its source. */
  sectionEnd?: number | null
  /** Those that begin here and end in another paragraph, and the reverse. */
  comments?: { starts: string[]; ends: string[] }
}

/** With `isCopy` only the properties are those of the source: its content stays where it is, or is gone. */
export interface SavedCell {
  source?: Source
  isCopy?: true
  /** Only where the properties differ from those of the source. */
  edit?: CellEdit
  /** Null when it was inserted or deleted before, and is not any more. */
  change?: RevisionRecord | null
  content: SavedBlock[]
}

export interface SavedRow {
  source?: Source
  isCopy?: true
  edit?: RowEdit
  /** Null when it was inserted or deleted before, and is not any more. */
  change?: RevisionRecord | null
  cells: (SavedCell | SavedElement)[]
}

export interface SavedTable {
  kind: 'table'
  source?: Source
  isCopy?: true
  isMoved?: true
  rows: (SavedRow | SavedElement)[]
  /** Only where they differ from those of the source. */
  columnsTwips?: number[]
  edit?: TableEdit
}

/** What the file says otherwise of a block of the body; null when its change was accepted or rejected and it stays. */
interface SavedChange {
  revision?: RevisionRecord | null
}

/** An element that stays as it is. */
export interface SavedElement extends SavedChange {
  kind: 'kept'
  source: Source
  /** The change of a cell that belongs to one above, as that one says it. */
  change?: RevisionRecord | null
  /** The text of its chart's part, which the user has changed. */
  chartXml?: string
}

/** A picture in a paragraph of its own: a new one, or a drawing of the file in another size or place. */
export type SavedPicture = SavedChange &
  (
    | { kind: 'picture'; image: SaveImage }
    | { kind: 'redrawn'; source: Source; edit: BoxEdit; replaceImage?: Pick<SaveImage, 'mime' | 'base64'>; chartXml?: string }
  )

/** Charts and text boxes that the page has made. */
export type SavedObject = SavedChange &
  ({ kind: 'chart'; chart: ChartDisplay & { xml: string } } | { kind: 'text-box'; widthPx: number; heightPx: number; edit: BoxEdit })

export type SavedBlock = SavedElement | SavedParagraph | SavedTable | SavedPicture | SavedObject

/** What the user changed of which headers and footers there are. */
export interface HeaderChoices {
  /** Even pages have their own, in all sections. */
  evenPages?: boolean
  /** In the place of those that the sections show. */
  references: readonly HeaderReference[]
}

/** What the user set for the document as a whole. What is missing is as the file has it. */
export type DocumentSettings = Pick<
  DocxSaveOptions,
  'pageColor' | 'watermark' | 'protection' | 'writeProtection' | 'removePersonalInfo' | 'trackRevisions' | 'isNameless' | 'inks' | 'sources'
>

/** What the user changed of styles, of lists that the file has, and of the theme. */
export interface StyleEdits extends Pick<StylingEdits, 'themeFonts' | 'themeColors'> {
  styles: readonly StyleUpsert[]
  levels: readonly LevelEdit[]
}

/** What became of the tracked changes that the file came with. */
export type Settlement = 'accepted' | 'rejected'

export interface SavedDocument {
  blocks: SavedBlock[]
  /** What was decided on all changes at once. Those made later are in the blocks. */
  settled?: Settlement
  settings?: DocumentSettings
  styling?: StyleEdits
  /** All of them, when one was added or deleted. */
  comments?: CommentRecord[]
  sections?: SectionEdits
  /** Headers, footers and notes that were changed or are new. Null for a note that is gone. */
  stories?: Partial<Record<StoryKey, SavedBlock[] | null>>
  headers?: HeaderChoices
  numbering?: NumberingEdits
}

export type EngineRequest =
  | { kind: 'open'; bytes: Uint8Array }
  | { kind: 'blank'; look: DocumentDefaults }
  /** A document opened later leaves this one as it is. */
  | { kind: 'save'; document: number; saved: SavedDocument }
  /** Answers the first words that a saved file lacks, if there are any. */
  | { kind: 'read-back'; bytes: Uint8Array; words: ShownWords }
  /** How the document looks with other styles, and those of these `w:rPr` elements that name fonts and colours of the theme. */
  | { kind: 'styling'; document: number; edits: StylingEdits; formats: readonly string[] }
  | { kind: 'close'; document: number }
  /** Asks for the files of all open documents, for the worker that comes after this one and begins with them. */
  | { kind: 'files' }
  | { kind: 'reopen'; files: DocumentFiles }

/** The bytes that documents were opened with, by their numbers. */
export type DocumentFiles = Map<number, Uint8Array>

export interface StylingAnswer extends Styling {
  formats: ReadonlyMap<string, ThemedFormat>
}

export interface OpenAnswer {
  document: number
  shown: ShownDocument & ShownContent
}

/** Comes before the answer, with the first pages of a long document. */
export interface EngineNews {
  id: number
  beginning: ShownDocument & ShownContent
}

/** A refusal says why in the words of the engine; `code` tells it apart for the user. */
export type EngineAnswer = { id: number } & ({ ok: true; value: unknown } | { ok: false; code: string; message: string })
