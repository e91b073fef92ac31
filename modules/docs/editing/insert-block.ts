// A table or a picture put into the document, always with a line to write on below it.

import { Fragment, type Node, type ResolvedPos } from 'prosemirror-model'
import type { EditorState, Transaction } from 'prosemirror-state'
import { isDeleted } from '../model/live-text'
import { blockDepth, partAt } from '../model/stories'

/** Below the block of the cursor, or above it when that stands at its start; an empty line goes on below. */
export function withBlock({ schema, selection, tr }: EditorState, ...blocks: readonly Node[]): { tr: Transaction; at: number } {
  const { $to, empty } = selection
  const depth = blockDepth($to)
  const isAtStart = empty && $to.depth === depth && $to.parent.isTextblock && isLiveStart($to)
  const at = isAtStart ? $to.before() : $to.depth < depth ? $to.pos : behindJoined($to.doc.resolve($to.after(depth)))
  tr.insert(at, Fragment.from(at < partAt($to).to ? blocks : [...blocks, schema.node('paragraph')]))
  return { tr: withTablesApart(tr), at: tr.mapping.slice(1).map(at) }
}

/** Other programs make one table of two that touch: those that the last step has put in get a line between them and their neighbours. */
export function withTablesApart(tr: Transaction): Transaction {
  const { doc, mapping } = tr
  const touching: number[] = []
  mapping.maps.at(-1)?.forEach((_, __, from, to) => {
    doc.nodesBetween(from, Math.min(to + 1, doc.content.size), (node, at, parent, index) => {
      if (isTable(node) && isTable(parent?.maybeChild(index - 1))) touching.push(at)
      return !isTable(node) && !node.isTextblock
    })
  })
  for (const at of touching.toReversed()) tr.insert(at, doc.type.schema.node('paragraph'))
  return tr
}

function isTable(node: Node | null | undefined): boolean {
  return node?.type.name === 'table'
}

/** Nothing stands before it in its paragraph but what was deleted. */
function isLiveStart($at: ResolvedPos): boolean {
  const { nodeBefore: before } = $at.doc.resolve($at.before())
  const isJoined = before?.isTextblock && before.attrs.change?.kind === 'del'
  return $at.parent.cut(0, $at.parentOffset).children.every(isDeleted) && (!isJoined || isLiveStart($at.doc.resolve($at.before() - 1)))
}

/** A paragraph whose end was deleted goes on in the next one, and nothing may come between them. */
function behindJoined({ pos, nodeBefore, nodeAfter, doc }: ResolvedPos): number {
  const isJoined = nodeBefore?.attrs.change?.kind === 'del' && nodeBefore.isTextblock && nodeAfter?.isTextblock
  return isJoined ? behindJoined(doc.resolve(pos + nodeAfter.nodeSize)) : pos
}

/** The same for what is text itself: where more text follows, an empty line is used up. */
export function withText(state: EditorState, ...blocks: readonly Node[]): Transaction {
  const { $to } = state.selection
  const { tr, at } = withBlock(state, ...blocks)
  const line = at + Fragment.from(blocks).size
  const isFollowed = at < $to.pos && isEmptyLine($to) && tr.doc.resolve(line + $to.parent.nodeSize).nodeAfter?.isTextblock
  return isFollowed ? tr.delete(line, line + $to.parent.nodeSize) : tr
}

function isEmptyLine($at: ResolvedPos): boolean {
  return $at.depth === blockDepth($at) && $at.parent.isTextblock && $at.parent.content.size === 0
}
