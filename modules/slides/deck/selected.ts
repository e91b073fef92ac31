// Changes of what is selected, each in one step.

import type { EditOp, EditResult, ShownSlide } from '../../../main/slides/host/channels'
import type { DeckEditor } from './deck-editor'
import { targetOf, type FoundNode } from './nodes'

/** The same for each element that can take it. */
export async function editSelected(editor: DeckEditor, op: EditOp, step?: string): Promise<void> {
  const { shown, selection } = editor
  if (!shown || selection.length === 0) return
  const ops = selection.map(found => ({ ...op, ...targetOf(shown.id, found) }))
  await editor.edit(ops, step, 'per_op')
}

/** What `make` answers for each element, as it is once all earlier edits are there. Nothing when the slide has been left by then. */
export function changeSelected(
  editor: DeckEditor,
  make: (found: FoundNode, shown: ShownSlide) => EditOp | EditOp[],
  step?: string,
): Promise<EditResult> {
  return editor.editShown(shown => (shown === editor.shown ? editor.selection.flatMap(found => make(found, shown)) : []), step)
}

/** Children of groups stay. */
export async function deleteSelected(editor: DeckEditor): Promise<void> {
  const { shown, selection } = editor
  const deleted = selection.filter(({ group }) => !group)
  if (!shown || deleted.length === 0) return
  await editor.edit(deleted.map(found => ({ op: 'deleteElement', ...targetOf(shown.id, found) })))
  editor.select([])
}
