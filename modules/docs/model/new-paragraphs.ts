// Paragraphs that somebody began behind an old one while changes were tracked. The editor splits the old one: its end is new, and its old end
// is that of the last new paragraph. Whoever rejects that joins them, and other programs then give the old words the look of the new ones: a
// heading becomes a clause. So where they look different the file says that the new paragraphs came whole, with their ends. Where nothing
// follows, or the old end was deleted, the last end has to stay, and says how it looked before.

import { Fragment, type Node } from 'prosemirror-model'
import type { RevisionRecord } from '../../../main/docx'
import { blockChange } from './block-change'
import { oncePerNode } from './once-per-node'
import { isSame } from './paragraph-edit'
import type { FormatChange } from './schema'

/** With the same places as before. */
export const withNewParagraphsWhole = oncePerNode((parent: Node): Node => {
  const children = parent.children.map(child => (child.isTextblock || child.isAtom ? child : withNewParagraphsWhole(child)))
  for (const [index, first] of children.entries()) {
    const end = first.isTextblock && first.attrs.change?.kind === 'ins' ? lastBegun(children, index) : undefined
    const last = children[end ?? -1]
    if (end === undefined || !last) continue
    const { change, formatChange } = first.attrs as { change: RevisionRecord; formatChange: FormatChange | null }
    if (children[end + 1]?.isTextblock && last.attrs.change === null) {
      children[index] = withAttrs(first, { change: null })
      children[end] = withAttrs(last, { change })
    } else {
      const { kind: _, insertion: __, ...who } = change
      children[end] = withAttrs(last, { formatChange: formatChange ?? { ...who, old: lookOf(first) } })
    }
  }
  return children.some((child, index) => child !== parent.child(index)) ? parent.copy(Fragment.fromArray(children)) : parent
})

/** The one that has the end of the old paragraph, if all from there on was put in by the same person and would change how that looks. */
function lastBegun(blocks: readonly Node[], start: number): number | undefined {
  const old = blocks[start]!
  const { author } = old.attrs.change as RevisionRecord
  const isNew = (block: Node | undefined): boolean =>
    block?.isTextblock === true &&
    [null, old.attrs.source].includes(block.attrs.source) &&
    block.children.every(({ marks }) => marks.some(({ type, attrs }) => type.name === 'inserted' && attrs.change.author === author))
  const isOwn = (change: RevisionRecord | null | undefined): boolean => change?.kind === 'ins' && change.author === author
  // Pictures and tables between them have come with them.
  const isNewWhole = (block: Node): boolean =>
    block.isTextblock
      ? isNew(block) && isOwn(block.attrs.change)
      : block.isAtom
        ? isOwn(blockChange(block))
        : block.children.every(row => isOwn(row.attrs.change))
  let last = start + 1
  while (blocks[last] && isNewWhole(blocks[last]!)) last++
  const end = blocks[last]
  const isEnd = isNew(end) && end!.attrs.change?.kind !== 'ins' && end!.attrs.sectionEnd === null
  const before = (old.attrs.formatChange as FormatChange | null)?.old ?? lookOf(old)
  return isEnd && old.attrs.source !== null && !isSame(before, lookOf(end!)) ? last : undefined
}

function lookOf({ attrs: { styleId, list, format } }: Node): FormatChange['old'] {
  return { styleId, list, format }
}

function withAttrs(paragraph: Node, attrs: Record<string, unknown>): Node {
  return paragraph.type.create({ ...paragraph.attrs, ...attrs }, paragraph.content, paragraph.marks)
}
