// The first pages of a long document take text while the rest is read. What is written there then becomes one step of the whole document.

import { redo, undo } from 'prosemirror-history'
import { Fragment, Node, Slice } from 'prosemirror-model'
import { Plugin, TextSelection, type Command } from 'prosemirror-state'
import { ReplaceStep } from 'prosemirror-transform'
import type { EditorView } from 'prosemirror-view'
import { keepKeysUntilActive } from '../../editor'
import type { PagedView } from '../layout/paged-view'
import { commonEnds } from '../records/common-ends'
import { bodyOf, storyAt } from '../model/stories'
import type { Lists } from './lists'
import { alreadyRecorded } from './tracking/tracked-changes'

const HISTORY: Readonly<Partial<Record<string, Command>>> = { z: undo, y: redo, Z: redo }

/** Keys that would take the first pages for the whole document, or leave it to the browser how text looks. */
const WAITING = new Set(['a', 'A', 'b', 'i', 'u', 'End'])

/** Only text of the body can be written: headers, notes and what holds for the whole document are not all there. */
export function onlyBeginning(save: () => void): Plugin {
  return new Plugin({
    filterTransaction: ({ before, doc, selection }) =>
      before.sameMarkup(doc) && !storyAt(selection.$head) && (bodyOf(doc) === doc || before.lastChild === doc.lastChild),
    props: {
      handleKeyDown({ state, dispatch }, { key, ctrlKey, metaKey, altKey }) {
        if (!(ctrlKey || metaKey) || altKey) return false
        if (key === 's') save()
        else if (WAITING.has(key)) keepKeysUntilActive()
        else return HISTORY[key]?.(state, dispatch) !== undefined
        return true
      },
    },
  })
}

/** What one editor takes over from the other. */
interface Writing {
  view: EditorView
  paged: PagedView
  lists: Lists
  /** The text as the file has it. */
  openedBody: Node
}

/** The whole document begins with the same blocks. The user goes on where he is. */
export function goOnFrom(beginning: Writing, whole: Writing): void {
  const { state } = beginning.view
  const [old, now] = [beginning.openedBody.children, bodyOf(state.doc).children]
  const { head, tail } = commonEnds(old, now)
  const { tr, doc, schema } = whole.view.state
  if (head < old.length || head < now.length) {
    const [from, to] = [head, old.length - tail].map(index => doc.resolve(0).posAtIndex(index)) as [number, number]
    const blocks = now.slice(head, now.length - tail).map(block => Node.fromJSON(schema, block.toJSON()))
    whole.lists.adopt(beginning.lists)
    alreadyRecorded(tr.step(new ReplaceStep(from, to, new Slice(Fragment.fromArray(blocks), 0, 0))))
  }
  const { anchor, head: cursor } = state.selection
  whole.view.dispatch(tr.setSelection(TextSelection.between(tr.doc.resolve(anchor), tr.doc.resolve(cursor))))
  whole.paged.goOnFrom(beginning.paged)
}
