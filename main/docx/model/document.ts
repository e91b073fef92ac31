// The whole document: what `parseDocx` makes and `saveDocx` takes.

import type { FontTableEntry } from '../../office-graphics/xml'
import type { DocBlock } from './blocks'
import type { HfImage, HfParagraph, HfPartInfo } from './headers'
import type {
  CommentRecord,
  DocumentProtection,
  InkRecord,
  NoteRecord,
  NumberingDefinition,
  SourceRecord,
  WriteProtection,
} from './package-parts'
import type { DocDefaults, StyleMap, ThemeColors, ThemeFonts } from './styles'
import type { StoryKey } from './text'

/** Place of a body element in the text of the main document part; `end` is exclusive. */
export interface BodyElement {
  name: string
  start: number
  end: number
}

/** `restart` is "eachSect", "eachPage" or "continuous". */
export type NoteNumbering = Partial<Record<'footnote' | 'endnote', { format?: string; start?: number; restart?: string }>>

export interface ParsedDocx {
  blocks: DocBlock[]
  /** The file is damaged: whatever came after these blocks is missing. */
  isCutOff?: true
  /** The file is damaged: some tags were lost, and maybe more. */
  isMended?: true
  /** The paths of pictures that the file has only in part. */
  damagedPictures?: string[]
  /** Somebody has signed the file digitally. */
  isSigned?: true
  comments: CommentRecord[]
  protection: DocumentProtection | null
  writeProtection: WriteProtection | null
  /** The settings ask for personal information to be removed on save. */
  removePersonalInfo: boolean
  /** Changes are to be recorded as tracked changes. */
  trackRevisions?: true
  footnotes: NoteRecord[]
  endnotes: NoteRecord[]
  sources: SourceRecord[]
  inks: InkRecord[]
  themeFonts: ThemeFonts | null
  themeColors: ThemeColors | null
  fontTable?: FontTableEntry[]
  watermarkText: string | null
  /** The plain header and footer fields are those of the first section's default parts. */
  headerText: string | null
  headerParas: HfParagraph[] | null
  footerParas: HfParagraph[] | null
  headerImages: HfImage[] | null
  footerImages: HfImage[] | null
  footerText: string | null
  footerHasPageNumber: boolean
  headerHasPageNumber: boolean
  titlePg: boolean
  /** Six hexadecimal digits; missing where the settings do not show it. */
  pageColor?: string
  evenAndOddHeaders: boolean
  /** Sections may have rules of their own. */
  noteNumbering?: NoteNumbering
  /** 0 when the settings name none. */
  compatibilityMode: number
  autoHyphenation?: true
  defaultTabStopTwips?: number
  balanceDbcsSpacing?: true
  /** The spaces after a paragraph and before the next are added; else the larger one counts. */
  addsParagraphSpaces?: true
  /** Lines of justified text that end with a manual break are not stretched. */
  keepsBrokenLines?: true
  /** The end of a paragraph that ends with a page break is an empty line of the next page. */
  endsBehindBreaks?: true
  headerFirst: HfPartInfo | null
  footerFirst: HfPartInfo | null
  headerEven: HfPartInfo | null
  footerEven: HfPartInfo | null
  /** What stands in headers, footers and notes, as the body has it; the records beside tell less. */
  stories: Map<StoryKey, DocBlock[]>
  /** Every header and footer part by its relationship id. */
  hfParts: Map<string, HfPartInfo>
  styles: StyleMap
  docDefaults?: DocDefaults
  /** Heading level to the first style that has it. */
  headingStyleIds: Map<number, string>
  listParagraphStyleId?: string
  numbering: Map<string, NumberingDefinition>
  internal: {
    /** The caller's buffer, not a copy: it must stay as it is while the document is in use. */
    originalBytes: Uint8Array
    documentXml: string
    /** The body's elements lie between these offsets into `documentXml`. */
    bodyInnerStart: number
    bodyInnerEnd: number
  }
  extras: {
    /** One for each block, in the same order. */
    elements: BodyElement[]
    chartParts: Map<string, string>
  }
}
