// Words that somebody has replaced and now writes again: they stand there as before, and nobody has to decide on anything.

import type { Node } from 'prosemirror-model'
import type { Transaction } from 'prosemirror-state'
import { isDeleted } from '../../model/live-text'
import { isInsertedBy } from './change-records'

interface Stretch {
  text: string
  from: number
  to: number
}

/** Where the edit leaves deleted words of this author right before the same ones as his insertion, they are no longer deleted. */
export function putBack(tr: Transaction, author: string): Transaction {
  const start = tr.before.content.findDiffStart(tr.doc.content)
  const end = tr.before.content.findDiffEnd(tr.doc.content)
  if (start === null || end === null) return tr
  const found: { old: Stretch; again: Stretch }[] = []
  tr.doc.nodesBetween(Math.min(start, end.b), Math.max(start, end.b), (node, at) => {
    if (!node.isTextblock) return true
    found.push(...repeatedIn(node, at + 1, author))
    return false
  })
  for (const { old, again } of found.toReversed()) {
    tr.delete(again.from, again.to).removeMark(old.from, old.to, tr.doc.type.schema.marks.deleted)
  }
  return tr
}

function repeatedIn(paragraph: Node, start: number, author: string): { old: Stretch; again: Stretch }[] {
  const stretches: (Stretch & { kind: 'old' | 'new' | undefined })[] = []
  paragraph.forEach((node, offset) => {
    const from = start + offset
    const to = from + node.nodeSize
    const kind = !node.isText
      ? undefined
      : isDeletedBy(author, node)
        ? 'old'
        : isInsertedBy(author, node) && !isDeleted(node)
          ? 'new'
          : undefined
    const last = stretches.at(-1)
    if (last && last.kind === kind) Object.assign(last, { text: last.text + (node.text ?? ''), to })
    else stretches.push({ kind, text: node.text ?? '', from, to })
  })
  return stretches.flatMap((old, index) => {
    const again = stretches[index + 1]
    return old.kind === 'old' && again?.kind === 'new' && again.text === old.text ? [{ old, again }] : []
  })
}

/** What nobody has put in before. */
function isDeletedBy(author: string, { marks }: Node): boolean {
  const isNew = marks.some(({ type }) => type.name === 'inserted')
  return !isNew && marks.some(({ type, attrs }) => type.name === 'deleted' && attrs.change.author === author)
}
