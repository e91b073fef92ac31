// The library gives the keyboard only to a text that can be changed. One that can be read alone has it, too, for the keys of readers.

import { EditorView } from 'prosemirror-view'

export class TextView extends EditorView {
  override focus(): void {
    if (!this.editable) {
      this.dom.focus({ preventScroll: true })
      const { node, offset } = this.domAtPos(this.state.selection.head)
      // What is selected is shown only once the browser has a place there.
      if (!this.dom.contains(getSelection()?.anchorNode ?? null)) getSelection()?.collapse(node, offset)
    }
    super.focus()
  }
}

/** To other pages, and all that is selected. The browser knows only the blocks near the screen. */
export function readByKeys(view: EditorView, event: KeyboardEvent): void {
  const { key, ctrlKey, metaKey } = event
  if (view.editable || !(ctrlKey || metaKey ? /^(?:a|Home|End)$/i : /^Page(?:Up|Down)$/).test(key)) return
  if (view.someProp('handleKeyDown', handle => handle(view, event))) event.preventDefault()
}
