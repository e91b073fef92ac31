import type { Node } from 'prosemirror-model'
import type { EditorView } from 'prosemirror-view'

/**
 * What holds for the whole document stands in its attributes, and when one of them changes the library draws all text anew, thousands of
 * blocks. Told of the new attributes beforehand it finds that only blocks are to be compared. It has no public way to be told.
 */
export function keepDrawn(view: EditorView, next: Node): void {
  const { docView } = view as unknown as { docView: { node: Node } }
  if (!docView.node.sameMarkup(next)) docView.node = next.copy(docView.node.content)
}
