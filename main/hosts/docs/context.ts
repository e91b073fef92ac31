// What the parts of the host share.

import type { EditorShell } from '../../shell'
import type { OpenFiles, PageRecords } from '../shared'
import type { DocsView } from './docs-view'
import type { Originals } from './originals'

export interface DocsContext {
  readonly shell: EditorShell
  readonly files: OpenFiles
  readonly originals: Originals
  readonly views: PageRecords<DocsView>
}
