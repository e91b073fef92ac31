// New documents that an earlier session has left unsaved have no file by which they could be opened again: they are offered when the
// program starts.

import { tm, type EditorShell } from '../../../shell'
import { askToRestore, isOfEarlierRun, titleOfDraft } from '../../shared'
import type { NewDocument } from '../docs-view'
import { recoveryCopiesOf } from './unsaved-work'

export async function offerDrafts(shell: EditorShell, isWanted = isOfEarlierRun): Promise<void> {
  const recovery = recoveryCopiesOf(shell)
  const draftNames = (await recovery.drafts()).filter(isWanted)
  if (draftNames.length === 0) return
  const names = new Set(draftNames.map(draftName => titleOfDraft(draftName) ?? tm('untitledDoc')))
  const answer = await askToRestore(shell.runtime.dialogs, undefined, { document: [...names].join('\n') })
  for (const draftName of draftNames) {
    const document: NewDocument = { draftName }
    if (answer === 'restore') await shell.openTab('docs', { title: titleOfDraft(draftName), content: document })
    else if (answer === 'discard') await recovery.clearRecoveryCopy(draftName)
  }
}
