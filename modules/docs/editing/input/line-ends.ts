// Where a page or column ends with a paragraph, the break is the last thing on its line, and nobody sees a place behind it: what is written
// at the end of the line stands before the break. Otherwise it would begin a page of its own.

import type { ResolvedPos } from 'prosemirror-model'
import { Plugin, PluginKey, Selection, TextSelection } from 'prosemirror-state'
import type { DocumentLook } from '../../look/document-look'
import { keyBack } from './line-keys'

const key = new PluginKey('line-ends')

/** Some documents have the paragraph end on the next page: there is a line to be seen. */
export function lineEnds({ endsBehindBreaks }: DocumentLook): Plugin {
  return new Plugin({
    key,
    props: {
      handleKeyDown(view, event) {
        const { selection, doc, tr } = view.state
        const { head, anchor, empty } = selection
        const isOn = /^Arrow(?:Left|Right)$/.test(event.key) && event.key !== keyBack(view, head)
        if (endsBehindBreaks || !isOn || head === doc.content.size || !isBehindLastBreak(doc.resolve(head + 1))) return false
        if (!event.shiftKey && !empty) return false
        // A cursor goes on to the next line, and a selection takes the break with it.
        const next = event.shiftKey ? TextSelection.create(doc, anchor, head + 1) : Selection.near(doc.resolve(selection.$head.after()))
        view.dispatch(tr.setSelection(next).setMeta(key, true).scrollIntoView())
        return true
      },
    },
    appendTransaction(transactions, _, { selection, doc, tr }) {
      const isMove = transactions.some(({ selectionSet }) => selectionSet) && !transactions.some(({ docChanged }) => docChanged)
      if (endsBehindBreaks || !isMove || transactions.some(one => one.getMeta(key))) return null
      const { $head, anchor, empty } = selection
      const end = $head.pos - 1
      const isInLine = empty || (anchor >= $head.start() && anchor <= end)
      if (!(selection instanceof TextSelection) || !isInLine || !isBehindLastBreak($head)) return null
      return tr.setSelection(TextSelection.create(doc, empty ? end : anchor, end))
    },
  })
}

/** Behind the last break of a text there is a page to write on. */
function isBehindLastBreak($at: ResolvedPos): boolean {
  const { parent, parentOffset, nodeBefore } = $at
  if (nodeBefore?.type.name !== 'break' || nodeBefore.attrs.kind === 'line' || parentOffset < parent.content.size) return false
  const next = $at.doc.resolve($at.after()).nodeAfter
  return next !== null && next.type.name !== 'stories'
}
