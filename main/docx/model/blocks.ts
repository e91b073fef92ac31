// One block for each element of the body.

import type { DrawingDisplay, DrawnRun } from './drawings'
import type { ImageMeta } from './images'
import type { ListKind, ListReference, ParagraphChange, ParagraphFormat } from './paragraphs'
import type { LineSpacing } from './styles'
import type { TableModel } from './tables'
import type { RevisionInfo, RevisionRecord } from './text'

/** Writing `openXml`, the block and `closeXml` for every block of a control gives the whole control again. */
export interface SdtShell {
  alias: string
  tag: string
  controlType: 'text' | 'date' | 'dropdown' | 'checkbox'
  openXml: string
  closeXml: string
  /** No control that anybody fills in. */
  isCustomXml?: true
  /** Shared by the blocks of a control that was split. */
  group?: number
}

export interface BlockBase {
  /** "b" and the block's index. */
  id: string
  docxIndex: number
  /** The element as the main document part has it, with a wrapper for a tracked change or a content control. */
  originalXml: string
  label?: string
  previewText?: string
  sdtShell?: SdtShell
  /** The block was inserted or deleted whole. */
  blockRevision?: RevisionRecord
  /** Only the body's last section properties. */
  hidden?: true
  /** The block shows nothing. */
  invisibleMarker?: true
}

export interface BookmarkTag {
  /** Missing at the end of one that begins elsewhere. */
  name?: string
  at: number
  xml: string
}

export interface ParagraphBlock extends BlockBase {
  type: 'paragraph' | 'heading' | 'listItem'
  styleId?: string
  /** 1 to 9, headings only. */
  level?: number
  /** List items only. */
  list?: ListReference & { kind: ListKind }
  format?: ParagraphFormat
  /** The paragraph's `w:pPr` as the file has it. */
  rawPPr?: string
  runs: DrawnRun[]
  bookmarks?: string[]
  hiddenBookmarks?: string[]
  /** Bookmark name to its start and end, counted over the runs. */
  hiddenBookmarkSpans?: Record<string, [from: number, to: number]>
  /** The same for those of `bookmarks` that enclose text; the others are mere points. */
  bookmarkSpans?: Record<string, [from: number, to: number]>
  /** The tags of all other bookmarks, such as those that begin here and end elsewhere, with their places among the runs. */
  bookmarkTags?: BookmarkTag[]
  /** Comments that begin here and end in another paragraph, and the reverse. */
  commentStarts?: string[]
  commentEnds?: string[]
  moveRevision?: 'from' | 'to'
  pPrChangeInfo?: ParagraphChange
  paraMarkDel?: RevisionInfo
  /** For the writer only: a change of paragraph properties, as JSON. */
  pPrChange?: string
}

export interface TableBlock extends BlockBase {
  type: 'table'
  table?: TableModel
  /** As it looked before a tracked change that is still to be decided. */
  oldTable?: TableModel
}

export interface ImageBlock extends BlockBase, ImageMeta {
  type: 'image'
  imageDataUrl: string
  format?: ParagraphFormat
  /** The style of the paragraph that holds the picture. */
  strayStyleId?: string
  strayFormat?: ParagraphFormat
}

export type FieldDisplay =
  | { kind: 'pageBreak' }
  | ({
      kind: 'tocLine'
      left: string
      right: string
      level: number
      num?: string
      /** Twips from the margin to the number, and to the words behind it. */
      indentLeft?: number
      wordsAt?: number
      anchor?: string
      /** The instruction of the field that begins with this line. */
      instruction?: string
      szHalfPoints?: number
    } & LineSpacing)

/**
 * An element that is carried over as it stands and shown by its label, its preview and what else could be read. A paragraph is one only when
 * it holds a single thing and no words.
 */
export interface PassthroughBlock extends BlockBase, ImageMeta, DrawingDisplay {
  type: 'passthrough'
  styleId?: string
  fieldDisplay?: FieldDisplay
  strayStyleId?: string
  /** The format of the paragraph that holds the drawing, or that boxes are anchored to. */
  strayFormat?: ParagraphFormat
  brokenImage?: true
}

export type DocBlock = ParagraphBlock | TableBlock | ImageBlock | PassthroughBlock
