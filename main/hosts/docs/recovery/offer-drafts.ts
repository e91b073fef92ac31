// New documents that an earlier session has left unsaved have no file by which they could be opened again: they are offered when the
// program starts.

import type { EditorShell } from '../../../shell'
import type { NewDocument } from '../docs-view'
import { recoveryCopiesOf } from './recovery-copies'
import { askToRestore } from './restore-question'

export async function offerDrafts(shell: EditorShell): Promise<void> {
  const recovery = recoveryCopiesOf(shell.runtime.program.folders)
  const draftNames = await recovery.drafts()
  if (draftNames.length === 0) return
  const isWanted = await askToRestore(shell.runtime.dialogs, undefined, 'autosaveFoundBody')
  for (const draftName of draftNames) {
    const document: NewDocument = { draftName }
    if (isWanted) await shell.openTab('docs', { content: document })
    else await recovery.clearRecoveryCopy(draftName)
  }
}
