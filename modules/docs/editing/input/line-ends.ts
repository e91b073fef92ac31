// Where a page or column ends with a paragraph, the break is the last thing on its line, and nobody sees a place behind it: what is written
// at the end of the line stands before the break. Otherwise it would begin a page of its own.

import type { Node, ResolvedPos } from 'prosemirror-model'
import { Plugin, Selection, TextSelection } from 'prosemirror-state'
import type { DocumentLook } from '../../look/document-look'

/** Some documents have the paragraph end on the next page: there is a line to be seen. */
export function lineEnds({ endsBehindBreaks }: DocumentLook): Plugin {
  return new Plugin({
    appendTransaction(transactions, before, { selection, doc, tr }) {
      const isMove = transactions.some(({ selectionSet }) => selectionSet) && !transactions.some(({ docChanged }) => docChanged)
      if (endsBehindBreaks || !isMove || !(selection instanceof TextSelection) || !isBehindLastBreak(selection.$head)) return null
      const { $head, anchor, empty } = selection
      const end = $head.pos - 1
      // A step over the break leads to the next line, and a selection takes the break with it.
      const isStep = before.selection.head === end
      if (empty && isStep) return tr.setSelection(Selection.near(doc.resolve($head.after()))).scrollIntoView()
      if (!empty && (isStep || anchor < $head.start() || anchor > end)) return null
      return tr.setSelection(TextSelection.create(doc, empty ? end : anchor, end))
    },
  })
}

/** Behind the last break of a text there is a page to write on. */
function isBehindLastBreak($at: ResolvedPos): boolean {
  const isLast = (node: Node | null): boolean => node === null || node.type.name === 'stories'
  const { parent, parentOffset, nodeBefore } = $at
  if (nodeBefore?.type.name !== 'break' || nodeBefore.attrs.kind === 'line' || parentOffset < parent.content.size) return false
  return !isLast($at.doc.resolve($at.after()).nodeAfter)
}
