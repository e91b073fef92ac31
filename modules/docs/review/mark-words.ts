// The words on which a comment is being written: while its field has the keyboard, the text shows no selection.

import type { EditorView } from 'prosemirror-view'

const NAME = 'commenting'

/** Answers what ends it. Nothing in the document changes. */
export function markWords(view: EditorView, { from, to }: { from: number; to: number }): () => void {
  const words = new Range()
  const [start, end] = [view.domAtPos(from, 1), view.domAtPos(to, -1)]
  words.setStart(start.node, start.offset)
  words.setEnd(end.node, end.offset)
  CSS.highlights.set(NAME, new Highlight(words))
  return () => void CSS.highlights.delete(NAME)
}
