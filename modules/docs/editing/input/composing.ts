// Letters that are composed, as accents and other scripts need it. The browser does that in a text of its own, which must stay as it is until
// they are done.

import { deleteSelection } from 'prosemirror-commands'
import type { Node } from 'prosemirror-model'
import { TextSelection, type Command } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { isDeleted, isInserted } from '../../model/live-text'

/** What they replace is marked as deleted before, and changes beside the cursor that they do not belong to are kept apart from them. */
export function prepareComposing(view: EditorView, isRecording: boolean, run: (command: Command) => void): void {
  const { doc, selection, tr } = view.state
  if (!(selection instanceof TextSelection)) return
  if (isRecording && !selection.empty) {
    // From its start on: there the browser expects the cursor.
    view.dispatch(tr.setSelection(TextSelection.create(doc, selection.from, selection.to)))
    run(deleteSelection)
  }
  const { state } = view
  const { nodeBefore, nodeAfter } = state.selection.$from
  const isOther = (node: Node): boolean => isDeleted(node) || (!isRecording && isInserted(node))
  const isBesideOther = [nodeBefore, nodeAfter].some(node => node && isOther(node))
  if (isBesideOther) view.dispatch(state.tr.setStoredMarks(state.storedMarks ?? state.selection.$from.marks()))
}

/** Composed letters cannot go on in another text. */
export async function untilComposed(view: EditorView): Promise<void> {
  while (view.composing) await new Promise(resolve => setTimeout(resolve, 50))
}
