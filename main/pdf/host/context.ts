// What the parts of the host share.

import type { ReadonlyBytes } from '../../../common'
import type { View } from '../../../runtime/types'
import type { KnownFile, PageRecords, RecoveryCopies } from '../../hosts/shared'
import type { KeptWorker, Turns } from '../../files'
import type { EditorShell } from '../../shell'
import type { FontPlaces } from '../installed-pdf-tools'
import type { PageContentJobs } from './page-content.worker'

export interface PdfParts {
  /** First and last name, as the service knows them; empty when the user is not signed in. */
  profileName: () => string | Promise<string>
  readonly fonts: FontPlaces
}

export interface PdfContext extends PdfParts {
  readonly shell: EditorShell
  readonly views: PageRecords<PdfView>
  readonly recovery: RecoveryCopies
  /** Documents as their pages have read them, for changes that do not belong to the saved file. */
  readonly earlier: RecoveryCopies
  /** Saves of one file follow each other. */
  readonly saves: Turns
  /** Blank documents that this run has made and nobody has named yet. */
  readonly untitled: Set<string>
}

/** What is kept for each page of the editor. */
export interface PdfView {
  readonly page: View
  /** The only file that the page reads and writes. */
  path: string
  /** As the page read it; all its changes are applied to these bytes, also after saves. Nothing until they are read. */
  bytes?: ReadonlyBytes
  /** The file has other bytes than these since a save. */
  hasSaved: boolean
  /** These bytes lie among the earlier documents. */
  isEarlierKept: boolean
  /** How the file was when it was read or written last. */
  file: KnownFile
  /** As the page told it last. */
  isUnsaved: boolean
  /** What the service has read on the scanned pages of this file. */
  scanTexts?: readonly string[]
  /** Looks into `bytes` for the page. Closed whenever they change, and with the page. */
  readonly content: KeptWorker<PageContentJobs>
}
