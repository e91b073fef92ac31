// What a save is asked for: the new body, block by block, and changes of what lies outside it.

import type {
  RunImage,
  CommentRecord,
  NoteRecord,
  ParagraphBlock,
  ParsedDocx,
  RevisionRecord,
  SectionSettings,
  SourceRecord,
  StoryKey,
  TableModel,
  ThemeColors,
  ThemeFonts,
} from '../../model'
import type { SaveImage } from '../drawing/picture'
import type { HfEdit, HfKind } from '../headers/header-part'
import type { NumberingEdits } from '../numbering'
import type { ChangedChart } from './chart-parts'
import type { SaveInk } from './media'
import type { SettingsEdits } from './settings'
import type { StyleUpsert } from './style-upserts'

/** One entry of the new body. `revision` records the whole block as inserted or deleted. */
export type FinalBlock = {
  revision?: RevisionRecord
  /** Names the section whose properties stand in this block, when that is another than in the document. New ones have numbers of no block. */
  section?: number
  changedChart?: ChangedChart
} & (
  | { kind: 'original'; docxIndex: number }
  /** A new paragraph may have been split off from its neighbour, the element `splitFrom`. */
  | { kind: 'generated'; block: ParagraphBlock; splitFrom?: number }
  /**
   * One or more elements of the body; `replaceImage` takes the place of the first picture in them, and `pictures` are those that may have
   * come from another part.
   */
  | {
      kind: 'xml'
      xml: string
      docxIndex?: number
      replaceImage?: Pick<SaveImage, 'mime' | 'base64'>
      pictures?: readonly RunImage[]
    }
  /** With the pictures and outside addresses in its cells. */
  | { kind: 'table'; table: TableModel }
  /** A new one: the text of its part. */
  | { kind: 'chart'; xml: string; extentPx?: { w: number; h: number } }
  | { kind: 'image'; image: SaveImage }
)

/** The default header or footer of one section, named by the block that ends it. */
export interface SectionHfEdit {
  kind: HfKind
  lastBlockIndex: number
  hf: HfEdit
}

/** What is said anew of the pages of a section; what is undefined stays. */
export interface SectionEdit {
  settings?: SectionSettings
  /** Such as "continuous" or "nextPage". */
  startType?: string
  pageNumbers?: { fmt?: string; start?: number }
  /** The first page has a header and footer of its own. */
  titlePg?: boolean
}

/** A section shows this story as its header or footer, in the place of the one that it showed. */
export interface HeaderReference {
  kind: HfKind
  type: 'default' | 'first' | 'even'
  /** The section, named by the block that ends it, or by its number when it is a new one. */
  lastBlockIndex: number
  /** One that the document has, or a new one that is given among the stories. */
  story: StoryKey
}

/**
 * An option that is there counts, also when it is false, empty or null; one that is undefined changes nothing. Lists of notes,
 * comments, sources and ink are complete: what they lack goes. Single page and header options are about the last section.
 */
export interface DocxSaveOptions extends SettingsEdits {
  /** What became of the tracked changes in notes, headers and footers; the blocks come with theirs. */
  settledRevisions?: 'accepted' | 'rejected'
  section?: SectionSettings
  sectionStartType?: SectionEdit['startType']
  pgNumType?: SectionEdit['pageNumbers']
  header?: HfEdit
  footer?: HfEdit
  headerFirst?: HfEdit
  footerFirst?: HfEdit
  headerEven?: HfEdit
  footerEven?: HfEdit
  titlePg?: boolean
  /** The settings of any section, named as in `headerReferences`. */
  sections?: Readonly<Record<number, SectionEdit>>
  sectionHf?: readonly SectionHfEdit[]
  /**
   * Headers, footers and notes, block by block as the body; "original" names the element of the story, and charts have no place
   * there. Those that are not named stay, null takes a note away. Whoever names a header here does not name it by the options above.
   */
  stories?: Readonly<Partial<Record<StoryKey, readonly FinalBlock[] | null>>>
  headerReferences?: readonly HeaderReference[]
  /** New headers and footers also go into sections that have none. */
  hfAllSections?: boolean
  /** Personal information goes with this save, also when the settings do not ask for it. */
  isNameless?: boolean
  /** Null or empty takes it away. */
  watermark?: string | null
  numbering?: NumberingEdits
  styleUpserts?: readonly StyleUpsert[]
  comments?: readonly CommentRecord[]
  footnotes?: readonly NoteRecord[]
  endnotes?: readonly NoteRecord[]
  inks?: readonly SaveInk[]
  sources?: readonly SourceRecord[]
  themeFonts?: ThemeFonts
  themeColors?: ThemeColors
  /** Parts that the package has, by path: as text, or as base64. What the save itself writes wins. */
  partXml?: Readonly<Record<string, string>>
  partBinary?: Readonly<Record<string, string>>
  /** ISO 8601 time in UTC; by default the time of the call. */
  savedAt?: string
}

/** On their own, these ask for nothing. */
const PASSIVE_OPTIONS = ['savedAt', 'hfAllSections']
/** Without an entry, these ask for nothing either. */
const COLLECTIONS = ['sections', 'sectionHf', 'stories', 'headerReferences', 'styleUpserts', 'partXml', 'partBinary']

/** Whether the blocks are those of the document in their order, and no option asks for a change. */
export function isUnchanged(document: ParsedDocx, blocks: readonly FinalBlock[], options: DocxSaveOptions): boolean {
  const visible = document.blocks.filter(block => !block.hidden)
  return (
    blocks.length === visible.length &&
    blocks.every(
      (block, index) =>
        block.kind === 'original' && block.docxIndex === visible[index]!.docxIndex && !block.revision && !block.changedChart,
    ) &&
    Object.entries(options).every(([name, value]) => {
      if (value === undefined || PASSIVE_OPTIONS.includes(name)) return true
      return COLLECTIONS.includes(name) && Object.keys(value as object).length === 0
    })
  )
}
