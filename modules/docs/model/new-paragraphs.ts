// Paragraphs that somebody began behind an old one while changes were tracked. The editor splits the old one: its end is new, and its old end
// is that of the last new paragraph. Whoever rejects that joins them, and other programs then give the old words the look of the new ones: a
// heading becomes a clause. So where they look different the file says that the new paragraphs came whole, with their ends.

import { Fragment, type Node } from 'prosemirror-model'
import type { RevisionRecord } from '../../../main/docx'
import { oncePerNode } from './once-per-node'
import { isSame } from './paragraph-edit'

/** With the same places as before. */
export const withNewParagraphsWhole = oncePerNode((parent: Node): Node => {
  if (parent.isTextblock || parent.isAtom) return parent
  const children = parent.children.map(withNewParagraphsWhole)
  for (const [index, first] of children.entries()) {
    const last = first.isTextblock && first.attrs.change?.kind === 'ins' ? lastBegun(children, index) : undefined
    if (last === undefined) continue
    children[index] = withChange(first, null)
    children[last] = withChange(children[last]!, first.attrs.change)
  }
  return children.some((child, index) => child !== parent.child(index)) ? parent.copy(Fragment.fromArray(children)) : parent
})

/** The one that has the end of the old paragraph, if all from there on was put in by the same person. */
function lastBegun(blocks: readonly Node[], start: number): number | undefined {
  const old = blocks[start]!
  const { author } = old.attrs.change as RevisionRecord
  let last = start + 1
  while (isNew(blocks[last], author) && blocks[last]!.attrs.change?.kind === 'ins' && blocks[last]!.attrs.change.author === author) last++
  const end = blocks[last]
  const isEnd = isNew(end, author) && end!.attrs.change === null && end!.attrs.sectionEnd === null
  // The last paragraph of a text or a cell cannot go with its end.
  return isEnd && old.attrs.source !== null && blocks[last + 1]?.isTextblock && !looksLike(old, end!) ? last : undefined
}

function isNew(block: Node | undefined, author: string): boolean {
  const isOwn = ({ marks }: Node): boolean => marks.some(({ type, attrs }) => type.name === 'inserted' && attrs.change.author === author)
  return block?.isTextblock === true && block.attrs.source === null && block.children.every(isOwn)
}

function looksLike({ attrs: one }: Node, { attrs: other }: Node): boolean {
  return one.formatChange === null && ['styleId', 'list', 'format'].every(name => isSame(one[name], other[name]))
}

function withChange(paragraph: Node, change: RevisionRecord | null): Node {
  return paragraph.type.create({ ...paragraph.attrs, change }, paragraph.content, paragraph.marks)
}
