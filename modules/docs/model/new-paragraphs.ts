// Paragraphs that somebody began behind an old one while changes were tracked. The editor splits the old one: its end is new, and its old end
// is that of the last new paragraph. Whoever rejects that joins them, and other programs then give the old words the look of the new ones: a
// heading becomes a clause. So where they look different the file says that the new paragraphs came whole, with their ends. Where nothing
// follows, the last end has to stay, and says how it looked before.

import { Fragment, type Node } from 'prosemirror-model'
import type { RevisionRecord } from '../../../main/docx'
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
    if (children[end + 1]?.isTextblock) {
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
  let last = start + 1
  while (isNew(blocks[last]) && blocks[last]!.attrs.change?.kind === 'ins' && blocks[last]!.attrs.change.author === author) last++
  const end = blocks[last]
  const isEnd = isNew(end) && end!.attrs.change === null && end!.attrs.sectionEnd === null
  const before = (old.attrs.formatChange as FormatChange | null)?.old ?? lookOf(old)
  return isEnd && old.attrs.source !== null && !isSame(before, lookOf(end!)) ? last : undefined
}

function lookOf({ attrs: { styleId, list, format } }: Node): FormatChange['old'] {
  return { styleId, list, format }
}

function withAttrs(paragraph: Node, attrs: Record<string, unknown>): Node {
  return paragraph.type.create({ ...paragraph.attrs, ...attrs }, paragraph.content, paragraph.marks)
}
