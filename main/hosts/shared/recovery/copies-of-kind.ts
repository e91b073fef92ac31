// Where the editors keep unsaved work.

import { join } from 'node:path'
import type { EditorModule } from '../../../../common'
import { extensionOf } from '../../../files'
import type { EditorShell } from '../../../shell'
import { RecoveryCopies } from './recovery-copies'

const PLACES: Readonly<Record<EditorModule, { folder: string; extension: string }>> = {
  docs: { folder: 'docs-autosave', extension: 'docx' },
  sheets: { folder: 'sheets-autosave', extension: 'xlsx' },
  slides: { folder: 'slides-autosave', extension: 'pptx' },
  // Its changes alone, as texts.
  markdown: { folder: 'markdown-unsaved', extension: 'json' },
  pdf: { folder: 'pdf-autosave', extension: 'json' },
}

export function recoveryCopiesOf({ runtime }: EditorShell, kind: EditorModule): RecoveryCopies {
  const { folder, extension } = PLACES[kind]
  return new RecoveryCopies(join(runtime.program.folders.userData, folder), extension, document =>
    kind === 'sheets' && extensionOf(document) === 'csv' ? 'csv' : extension,
  )
}
