// What the parts of the host share.

import type { View } from '../../../runtime/types'
import type { EditorShell } from '../../shell'
import type { DiskState, OpenFile, OpenFiles, PageRecords } from '../shared'
import type { DiscardedImages } from './assets'
import type { MarkdownConversions } from './conversions'
import type { Letters } from './letters'

export interface MarkdownContext {
  readonly shell: EditorShell
  readonly conversions: MarkdownConversions
  readonly discarded: DiscardedImages
  readonly files: OpenFiles
  /** The texts of every document, open or not. */
  readonly unsaved: { texts: () => Promise<string[]> }
  readonly views: PageRecords<MarkdownView>
  /** Where links lead in the files that they name, by the path, until the page has gone there. */
  readonly linkedPlaces: Map<string, string>
}

/** What is kept for each page of the editor. */
export interface MarkdownView {
  readonly page: View
  readonly file: OpenFile
  /** Missing until the first save. */
  readonly path: string | undefined
  /** As the file has them. */
  letters?: Letters
  /** The state of the file as others have left it, until the page shows that. */
  offeredState?: DiskState
}

export function createMarkdownView(page: View, file: OpenFile): MarkdownView {
  return {
    page,
    file,
    get path() {
      return file.path
    },
  }
}
