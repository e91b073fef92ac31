// What every reader of the body shares during one `parseDocx`.

import type { ZipArchive } from '../../files/zip'
import type { ListKind } from './paragraphs'
import type { NumberingDefinition, SectionSettings } from './package-parts'
import type { StyleMap, ThemeColors, ThemeFonts } from './styles'

export interface Relationship {
  /** As written, empty when absent. */
  target: string
  type: string
  targetMode?: string
}

/** By id, in the order of the relationships part. */
export type RelationshipMap = Map<string, Relationship>

/** What the readers of runs need. Headers and footers make one of their own, with empty maps. */
export interface RunContext {
  styles: StyleMap
  rels: RelationshipMap
  themeColors?: ThemeColors
  themeFonts?: ThemeFonts
  /** Relationship id to a data URL or an outside address. An entry is never replaced. */
  mediaByRid?: Map<string, string>
  /** "footnote:" or "endnote:" and the note's id, to its number in the text. */
  noteNumbers: Map<string, number>
  /** Comments without a range anywhere in the document. */
  referenceOnlyComments?: ReadonlySet<string>
  /** The part's root keeps white space in texts that say nothing about it. */
  xmlSpacePreserve: boolean
}

/** What becomes of pictures that no browser reads: pages have them drawn. Without these, they are left out. */
export interface PictureConverters {
  metafileToDataUrl?(bytes: Uint8Array, mime: string): Promise<string | undefined>
  tiffToDataUrl?(bytes: Uint8Array): Promise<string | undefined>
}

/** Where pictures are read from. */
export interface PictureSource extends PictureConverters {
  zip: ZipArchive
}

export interface BuildContext extends RunContext, PictureSource {
  numFormats: Map<string, ListKind>
  numbering: Map<string, NumberingDefinition>
  /** Path of each chart part that is shown, to its text. */
  chartParts: Map<string, string>
  mediaByRid: Map<string, string>
  /** Contents of text boxes that lie in parts of their own. */
  externalTxbxByRid: Map<string, string>
  /** The settings of the section at an offset into the main document part. */
  sectionAt(offset: number): SectionSettings
  /** Where the first page surely ends. */
  firstPageBreakAt?: number
  onFirstPage?(offset: number): boolean
}
