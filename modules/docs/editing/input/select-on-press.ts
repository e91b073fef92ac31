// A press on something that the text only shows selects it as a whole, also where it has words, into which the browser would put the cursor.

import { NodeSelection, Plugin } from 'prosemirror-state'

export function selectOnPress(): Plugin {
  return new Plugin({
    props: {
      handleDOMEvents: {
        click(view, { target, ctrlKey, metaKey, shiftKey }) {
          const element = (target as Element).closest('.kept')
          const { state } = view
          if (!element?.parentElement || ctrlKey || metaKey || shiftKey || !state.selection.empty) return false
          const at = view.posAtDOM(element.parentElement, [...element.parentElement.childNodes].indexOf(element))
          if (state.doc.nodeAt(at)?.type.name !== 'kept') return false
          view.dispatch(state.tr.setSelection(NodeSelection.create(state.doc, at)))
          return true
        },
      },
    },
  })
}
