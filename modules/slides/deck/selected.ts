// Changes of what is selected, each in one step.

import type { EditOp, EditResult, ShownSlide } from '../../../main/hosts/slides/channels'
import type { DeckEditor } from './deck-editor'
import { findNode, nameOf, targetOf, textsIn, type FoundNode } from './nodes'
import { changingOps, placingOps, type Change, type Placed } from './scripts'

/** What is selected when the user wants something. Whoever has to wait for more takes it along: the hand goes on to other elements and slides. */
export type Chosen = Pick<DeckEditor, 'shown' | 'selection'>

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
  chosen?: Chosen,
): Promise<EditResult> {
  return editSelection(editor, (selection, shown) => selection.flatMap(found => make(found, shown)), step, chosen)
}

/** The same for each text. */
export async function editSelectedTexts(editor: DeckEditor, op: EditOp): Promise<void> {
  const { shown, selection } = editor
  if (!shown || selection.length === 0) return
  const ops = selection.flatMap(textsIn).map(found => ({ ...op, ...targetOf(shown.id, found) }))
  await editor.edit(ops, undefined, 'per_op')
}

/** The same text or look for each element that can take it. */
export async function restyleSelected(editor: DeckEditor, change: Change): Promise<void> {
  const { shown, selection } = editor
  if (!shown || selection.length === 0) return
  const changed = change.kind === 'style' ? selection.flatMap(textsIn) : selection
  await editor.edit(changingOps(editor, shown, changed, change), undefined, 'per_op')
}

/** `place` tells where each element goes, from where it is once all earlier edits are there. */
export function moveSelected(
  editor: DeckEditor,
  place: (found: FoundNode, shown: ShownSlide) => Omit<Placed, 'found'>,
  step?: string,
): Promise<EditResult> {
  const placed = (found: FoundNode, shown: ShownSlide): Placed => ({ found, ...place(found, shown) })
  return editSelection(
    editor,
    (selection, shown) =>
      placingOps(
        editor,
        shown,
        selection.map(found => placed(found, shown)),
      ),
    step,
  )
}

export async function deleteSelected(editor: DeckEditor, { shown, selection }: Chosen = editor): Promise<void> {
  if (!shown || selection.length === 0) return
  // Keys behind it go on from what is left.
  await editor.bring(async () => {
    await editor.edit(selection.map(found => ({ op: 'deleteElement', ...targetOf(shown.id, found) })))
    // Others may have been selected meanwhile.
    const gone = selection.map(({ node }) => nameOf(node))
    editor.select(editor.snapshot.selected.filter(name => !gone.includes(name)))
  })
}

/** What is selected now, as it is once all earlier edits are there. */
export function editSelection(
  editor: DeckEditor,
  make: (selection: FoundNode[], shown: ShownSlide) => EditOp[],
  step?: string,
  { shown: before, selection }: Chosen = editor,
): Promise<EditResult> {
  const names = selection.map(({ node }) => nameOf(node))
  const foundIn = ({ id: slideId, slide }: ShownSlide): FoundNode[] =>
    names.flatMap(name => findNode(slide, editor.slides.nameNow(name, slideId)) ?? [])
  return editor.editShown(shown => (names.length > 0 ? make(foundIn(shown), shown) : []), step, before?.id)
}
