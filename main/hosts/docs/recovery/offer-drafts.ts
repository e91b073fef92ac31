// New documents that an earlier session has left unsaved have no file by which they could be opened again: they are offered when the
// program starts.

import { tm, type EditorShell } from '../../../shell'
import { askToRestore, isOfEarlierRun } from '../../shared'
import type { NewDocument } from '../docs-view'
import { recoveryCopiesOf } from './unsaved-work'

export async function offerDrafts(shell: EditorShell, isWanted = isOfEarlierRun): Promise<void> {
  const recovery = recoveryCopiesOf(shell)
  const draftNames = (await recovery.drafts()).filter(isWanted)
  if (draftNames.length === 0) return
  const answer = await askToRestore(shell.runtime.dialogs, undefined, { document: tm('untitledDoc') })
  for (const draftName of draftNames) {
    const document: NewDocument = { draftName }
    if (answer === 'restore') await shell.openTab('docs', { content: document })
    else if (answer === 'discard') await recovery.clearRecoveryCopy(draftName)
  }
}
