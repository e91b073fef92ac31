// A table or a picture put into the document, always with a line to write on below it.

import { Fragment, type Node } from 'prosemirror-model'
import type { EditorState, Transaction } from 'prosemirror-state'
import { blockDepth, partAt } from '../model/stories'

/** Below the block of the cursor, and in the place of an empty line, which goes on below it. */
export function withBlock({ schema, selection, tr }: EditorState, ...blocks: readonly Node[]): { tr: Transaction; at: number } {
  const { $to } = selection
  const depth = blockDepth($to)
  const isEmptyLine = $to.depth === depth && $to.parent.isTextblock && $to.parent.content.size === 0
  const at = isEmptyLine ? $to.before() : $to.depth < depth ? $to.pos : $to.after(depth)
  return { tr: tr.insert(at, Fragment.from(at < partAt($to).to ? blocks : [...blocks, schema.node('paragraph')])), at }
}
