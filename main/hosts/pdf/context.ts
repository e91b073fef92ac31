// What the parts of the host share.

import type { ReadonlyBytes } from '../../../common'
import type { View } from '../../../runtime/types'
import type { OpenFile, OpenFiles, PageRecords } from '../shared'
import type { KeptWorker } from '../../files'
import type { EditorShell } from '../../shell'
import type { FontPlaces } from '../../pdf/installed-pdf-tools'
import type { PageContentJobs } from './page-content.worker'

export interface PdfParts {
  /** First and last name, as the service knows them; empty when the user is not signed in. */
  profileName: () => string | Promise<string>
  readonly fonts: FontPlaces
}

export interface PdfContext extends PdfParts {
  /** The service's name for him, else the system's; empty when nobody has one. */
  profileName: PdfParts['profileName']
  readonly shell: EditorShell
  readonly views: PageRecords<PdfView>
  readonly files: OpenFiles
}

/** What is kept for each page of the editor. */
export interface PdfView {
  readonly page: View
  /** The only one that the page reads and writes. */
  readonly file: OpenFile
  readonly path: string
  /** As the page read it; all its changes are applied to these bytes, also after saves. Nothing until they are read. */
  bytes?: ReadonlyBytes
  /** The file has other bytes than these since a save. */
  hasSaved: boolean
  /** What has opened the document, which printers cannot ask for. */
  password?: string
  /** What the service has read on the scanned pages of this file. */
  scanTexts?: readonly string[]
  /** Looks into `bytes` for the page. Closed whenever they change, and with the page. */
  readonly content: KeptWorker<PageContentJobs>
}
