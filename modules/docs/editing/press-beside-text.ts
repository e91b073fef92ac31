// A press on the paper beside or below the text puts the cursor into the nearest line, as if the text reached to there.

import { TextSelection } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'

export function pressBesideText(view: EditorView, event: MouseEvent): void {
  const { left, right, top, bottom } = view.dom.getBoundingClientRect()
  const place = view.posAtCoords({
    left: Math.min(right - 1, Math.max(left + 1, event.clientX)),
    top: Math.min(bottom - 1, Math.max(top + 1, event.clientY)),
  })
  if (!place) return
  event.preventDefault()
  view.dispatch(view.state.tr.setSelection(TextSelection.near(view.state.doc.resolve(place.pos))))
  view.focus()
}
