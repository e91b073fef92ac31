// Where the editors keep unsaved work.

import { join } from 'node:path'
import type { EditorModule } from '../../../../common'
import { extensionOf } from '../../../files'
import type { EditorShell } from '../../../shell'
import { RecoveryCopies } from './recovery-copies'

const PLACES: Readonly<Record<EditorModule, { folder: string; extension: string; baseExtension?: string }>> = {
  docs: { folder: 'docs-autosave', extension: 'docx' },
  sheets: { folder: 'sheets-autosave', extension: 'xlsx' },
  slides: { folder: 'slides-autosave', extension: 'pptx' },
  // A copy of Markdown holds the changes alone, as texts.
  markdown: { folder: 'markdown-unsaved', extension: 'json' },
  pdf: { folder: 'pdf-autosave', extension: 'json', baseExtension: 'pdf' },
}

/** The copies of each run of the program. What they know must not be known twice. */
const known = new WeakMap<EditorShell, Map<EditorModule, RecoveryCopies>>()

export function recoveryCopiesOf(shell: EditorShell, kind: EditorModule): RecoveryCopies {
  const ofShell = known.get(shell) ?? new Map<EditorModule, RecoveryCopies>()
  known.set(shell, ofShell)
  const copies = ofShell.get(kind) ?? createCopies(shell, kind)
  ofShell.set(kind, copies)
  return copies
}

function createCopies({ runtime }: EditorShell, kind: EditorModule): RecoveryCopies {
  const { folder, extension, baseExtension } = PLACES[kind]
  const extensionFor = (document: string): string => (kind === 'sheets' && extensionOf(document) === 'csv' ? 'csv' : extension)
  return new RecoveryCopies(join(runtime.program.folders.userData, folder), extension, extensionFor, baseExtension)
}
