// A table or a picture put into the document, always with a line to write on below it.

import { Fragment, type Node } from 'prosemirror-model'
import type { EditorState, Transaction } from 'prosemirror-state'

/** Below the block of the cursor, and in the place of an empty line, which goes on below it. */
export function withBlock({ doc, schema, selection, tr }: EditorState, block: Node): { tr: Transaction; at: number } {
  const { $to } = selection
  const isEmptyLine = $to.depth === 1 && $to.parent.isTextblock && $to.parent.content.size === 0
  const at = isEmptyLine ? $to.before() : $to.depth === 0 ? $to.pos : $to.after(1)
  return { tr: tr.insert(at, at < doc.content.size ? block : Fragment.from([block, schema.node('paragraph')])), at }
}
