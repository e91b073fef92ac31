// New documents that an earlier session has left unsaved have no file by which they could be opened again.

import { tm, type EditorShell } from '../../../shell'
import { recoveryCopiesOf, titleOfDraft, type LeftWork } from '../../shared'
import type { NewDocument } from '../docs-view'

export async function leftDrafts(shell: EditorShell): Promise<LeftWork[]> {
  const copies = recoveryCopiesOf(shell, 'docs')
  return (await copies.leftDrafts()).map(draftName => {
    const title = titleOfDraft(draftName)
    const content: NewDocument = { draftName }
    return {
      name: title ?? tm('untitledDoc'),
      restore: place => shell.documents.openTab('docs', { title, content }, place),
      discard: () => copies.clearRecoveryCopy(draftName),
    }
  })
}
