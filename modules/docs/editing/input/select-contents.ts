// A table of contents is selected as a whole, by its first line, and arrow keys step over it. The browser does not keep a selection between
// two lines that cannot be written in: the cursor would go to the start of the document.

import type { Node } from 'prosemirror-model'
import { NodeSelection, Plugin, Selection, type Command, type EditorState } from 'prosemirror-state'
import type { PassthroughBlock } from '../../../../main/docx'

export interface ContentsPlace {
  from: number
  to: number
}

export function selectContents(): Plugin {
  return new Plugin({
    props: {
      handleKeyDown({ state, dispatch }, { key }) {
        const place = contentsAt(state)
        if (!place) return false
        if (key === 'Backspace' || key === 'Delete') return removeContents(place)(state, dispatch)
        const beyond = key === 'ArrowDown' || key === 'ArrowRight' ? Selection.findFrom(state.doc.resolve(place.to), 1) : null
        if (beyond) dispatch(state.tr.setSelection(beyond).scrollIntoView())
        return beyond !== null
      },
    },
    appendTransaction(_, __, state) {
      const place = contentsAt(state)
      if (!place || place.from === state.selection.from) return null
      return state.tr.setSelection(NodeSelection.create(state.doc, place.from))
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

/** The style of the first line of the selected table of contents. */
export function contentsStyle(state: EditorState): string | undefined {
  return contentsAt(state) && (state.selection as NodeSelection).node.attrs.block.styleId
}

export function lineOf({ attrs }: Node): { level: number; anchor?: string; instruction?: string } | undefined {
  const display = (attrs.block as PassthroughBlock | null | undefined)?.fieldDisplay
  return display?.kind === 'tocLine' ? display : undefined
}
