// What was inserted or deleted says so itself: text by a mark, the end of a paragraph, a row and a cell by a `change`, and a block that is
// one piece by the engine's record.

import type { Node } from 'prosemirror-model'
import type { Transform } from 'prosemirror-transform'
import type { RevisionInfo, RevisionRecord } from '../../../../main/docx'
import { blockChange, withBlockChange } from '../../model/block-change'
import { formatOf } from '../../records/runs'

/** The record of a paragraph's end, of a row or a cell, and of a block that is one piece. */
export function recordOf(node: Node): RevisionRecord | undefined {
  return node.attrs.change ?? blockChange(node)
}

/** Who has inserted it, whether or not somebody has deleted it since. */
export function insertionOf(node: Node): RevisionInfo | undefined {
  if (node.isInline) return node.marks.find(({ type }) => type.name === 'inserted')?.attrs.change
  const record = recordOf(node)
  if (record?.kind !== 'ins') return record?.insertion
  const { kind: _, ...insertion } = record
  return insertion
}

/** How text or a paragraph looked before. */
export function formatChangeOf(node: Node): RevisionInfo | undefined {
  return node.isInline ? formatOf(node.marks).rPrChange : (node.attrs.formatChange ?? undefined)
}

/** What somebody puts in has its look from him: that is no change of its own. */
export function isFormattedAsInserted(node: Node): boolean {
  const author = insertionOf(node)?.author
  return author !== undefined && formatChangeOf(node)?.author === author
}

export function isInsertedBy(author: string, node: Node): boolean {
  return insertionOf(node)?.author === author
}

/** With undefined it was neither inserted nor deleted. */
export function markBlock(tr: Transform, at: number, record: RevisionRecord | undefined): void {
  const node = tr.doc.nodeAt(at)!
  if (node.isAtom) tr.setNodeMarkup(at, undefined, withBlockChange(node, record).attrs)
  else tr.setNodeAttribute(at, 'change', record ?? null)
}
