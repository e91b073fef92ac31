// What the parts of the host share.

import type { Turns } from '../../files'
import type { EditorShell } from '../../shell'
import type { PageRecords, RecoveryCopies } from '../shared'
import type { DocsView } from './docs-view'
import type { Originals } from './originals'

export interface DocsContext {
  readonly shell: EditorShell
  readonly recovery: RecoveryCopies
  readonly originals: Originals
  /** Saves of one file follow each other. */
  readonly saves: Turns
  readonly views: PageRecords<DocsView>
}
