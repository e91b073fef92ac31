// What the parts of the host share.

import type { View } from '../../../runtime/types'
import type { Turns } from '../../files'
import type { DocumentStart, EditorShell } from '../../shell'
import { newDraftName, type DiskState, type PageRecords } from '../shared'
import type { DiscardedImages } from './assets'
import type { MarkdownConversions } from './conversions'
import type { Letters } from './letters'
import type { UnsavedTexts } from './unsaved-texts'

export interface MarkdownContext {
  readonly shell: EditorShell
  readonly conversions: MarkdownConversions
  readonly discarded: DiscardedImages
  readonly unsaved: UnsavedTexts
  readonly views: PageRecords<MarkdownView>
  /** However often a page asks before it has a file, it gets one. */
  readonly firstSaves: Turns
  /** Where links lead in the files that they name, by the path, until the page has gone there. */
  readonly linkedPlaces: Map<string, string>
}

/** What is kept for each page of the editor. */
export interface MarkdownView {
  readonly page: View
  /** The file that the page shows; missing until the first save. */
  path?: string
  /** The name under which the page's text is kept while it is unsaved. */
  keptAs: string
  /** Of that file, as the page knows it. */
  diskState?: DiskState
  /** As that file has them. */
  letters?: Letters
  /** Of the file as others have left it, until the page shows that. */
  offeredState?: DiskState
  /** As the page told it last. */
  isDirty: boolean
}

/** A document without a file that an earlier session has left. */
export interface NewDocument {
  keptAs: string
}

export function createMarkdownView(page: View, { path, content }: DocumentStart): MarkdownView {
  const { keptAs = path ?? newDraftName() } = (content ?? {}) as Partial<NewDocument>
  return { page, path, keptAs, isDirty: false }
}
