// A table of contents is selected as a whole, by its first line, and arrow keys step over it. The browser does not keep a selection between
// two lines that cannot be written in: the cursor would go to the start of the document.

import type { Node } from 'prosemirror-model'
import { NodeSelection, Plugin, Selection, type Command, type EditorState } from 'prosemirror-state'
import type { PassthroughBlock } from '../../../main/docx'

export interface ContentsPlace {
  from: number
  to: number
}

export function selectContents(): Plugin {
  return new Plugin({
    props: {
      handleKeyDown(view, { key }) {
        const place = key === 'Backspace' || key === 'Delete' ? contentsAt(view.state) : undefined
        return place !== undefined && removeContents(place)(view.state, view.dispatch)
      },
    },
    appendTransaction(transactions, before, state) {
      const place = contentsAt(state)
      if (!place || place.from === state.selection.from) return null
      const wasSelected = before.selection instanceof NodeSelection && before.selection.from === place.from
      const isStep = wasSelected && !transactions.some(tr => tr.getMeta('pointer'))
      const beyond = isStep ? Selection.findFrom(state.doc.resolve(place.to), 1, true) : null
      return state.tr.setSelection(beyond ?? NodeSelection.create(state.doc, place.from))
    },
  })
}

export function removeContents({ from, to }: ContentsPlace): Command {
  return ({ tr }, dispatch) => {
    dispatch?.(tr.delete(from, to))
    return true
  }
}

/** The one that is selected. */
export function contentsAt({ doc, selection }: EditorState): ContentsPlace | undefined {
  if (!(selection instanceof NodeSelection) || !lineOf(selection.node)) return undefined
  const parent = selection.$from.parent
  let first = selection.$from.index()
  let last = first
  while (first > 0 && lineOf(parent.child(first - 1))) first--
  while (last + 1 < parent.childCount && lineOf(parent.child(last + 1))) last++
  const from = selection.$from.posAtIndex(first)
  return { from, to: doc.resolve(from).posAtIndex(last + 1) }
}

export function lineOf({ attrs }: Node): { level: number; anchor?: string } | undefined {
  const display = (attrs.block as PassthroughBlock | null | undefined)?.fieldDisplay
  return display?.kind === 'tocLine' ? display : undefined
}
