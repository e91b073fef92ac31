// Two clicks on what stands in a line without being text, such as a cross-reference, select it, as one does. The browser would take the word
// next to it, with its blank.

import { NodeSelection, Plugin } from 'prosemirror-state'

export function selectPieces(): Plugin {
  return new Plugin({
    props: {
      handleDoubleClickOn({ state, dispatch }, _, node, at, __, isDirect) {
        if (!isDirect || !node.isInline || !NodeSelection.isSelectable(node)) return false
        dispatch(state.tr.setSelection(NodeSelection.create(state.doc, at)).setMeta('pointer', true))
        return true
      },
    },
  })
}
