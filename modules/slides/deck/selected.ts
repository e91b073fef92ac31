// Changes of what is selected, each in one step.

import type { EditOp, EditResult, ShownSlide } from '../../../main/hosts/slides/channels'
import type { DeckEditor } from './deck-editor'
import { nameOf, targetOf, type FoundNode } from './nodes'
import { changingOps, placingOps, type Change, type Placed } from './scripts'

/** The same for each element that can take it. */
export async function editSelected(editor: DeckEditor, op: EditOp, step?: string): Promise<void> {
  const { shown, selection } = editor
  if (!shown || selection.length === 0) return
  const ops = selection.map(found => ({ ...op, ...targetOf(shown.id, found) }))
  await editor.edit(ops, step, 'per_op')
}

/** What `make` answers for each element, as it is once all earlier edits are there. */
export function changeSelected(
  editor: DeckEditor,
  make: (found: FoundNode, shown: ShownSlide) => EditOp | EditOp[],
  step?: string,
): Promise<EditResult> {
  return editSelection(editor, shown => editor.selection.flatMap(found => make(found, shown)), step)
}

/** The same text or look for each element that can take it. */
export async function restyleSelected(editor: DeckEditor, change: Change): Promise<void> {
  const { shown, selection } = editor
  if (shown && selection.length > 0) await editor.edit(changingOps(editor, shown, selection, change), undefined, 'per_op')
}

/** `place` tells where each element goes, from where it is once all earlier edits are there. */
export function moveSelected(
  editor: DeckEditor,
  place: (found: FoundNode, shown: ShownSlide) => Omit<Placed, 'found'>,
  step?: string,
): Promise<EditResult> {
  const placed = (shown: ShownSlide): Placed[] => editor.selection.map(found => ({ found, ...place(found, shown) }))
  return editSelection(editor, shown => placingOps(editor, shown, placed(shown)), step)
}

/** Children of groups stay. Whoever had to wait for something tells what was selected when the user wanted this. */
export async function deleteSelected(
  editor: DeckEditor,
  { shown, selection }: Pick<DeckEditor, 'shown' | 'selection'> = editor,
): Promise<void> {
  const deleted = selection.filter(({ group }) => !group)
  if (!shown || deleted.length === 0) return
  await editor.edit(deleted.map(found => ({ op: 'deleteElement', ...targetOf(shown.id, found) })))
  // Others may have been selected meanwhile.
  const gone = deleted.map(({ node }) => nameOf(node))
  editor.select(editor.snapshot.selected.filter(name => !gone.includes(name)))
}

/** What is selected once all earlier edits are there. Nothing when the slide has been left by then. */
function editSelection(editor: DeckEditor, make: (shown: ShownSlide) => EditOp[], step: string | undefined): Promise<EditResult> {
  return editor.editShown(shown => (shown === editor.shown ? make(shown) : []), step)
}
