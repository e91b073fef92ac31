// What the parts of the host share.

import type { View } from '../../../runtime/types'
import type { KnownFile, PageRecords, RecoveryCopies } from '../../hosts/shared'
import type { Turns } from '../../files'
import type { EditorShell } from '../../shell'

export interface PdfContext {
  readonly shell: EditorShell
  readonly views: PageRecords<PdfView>
  readonly recovery: RecoveryCopies
  /** By page: one save follows the other. */
  readonly saves: Turns
}

/** What is kept for each page of the editor. */
export interface PdfView {
  readonly page: View
  /** The only file that the page reads and writes. */
  path: string
  /** As the page shows it; its changes are applied to these bytes. Nothing until they are read. */
  bytes?: Uint8Array
  /** How the file was when it was read or written last. */
  file: KnownFile
  /** As the page told it last. */
  isUnsaved: boolean
}
