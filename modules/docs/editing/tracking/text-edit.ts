// What a step does to text, whatever it does to the paragraphs and cells around it.

import { Fragment, Slice, type Node } from 'prosemirror-model'
import { cellAround } from 'prosemirror-tables'
import { ReplaceAroundStep, ReplaceStep, type Step } from 'prosemirror-transform'
import { isPartOfTable } from './tracked-tables'

/** Deletes and puts in text. What it inserts from one cell into another, or into none, stands `isBefore` what it deletes. */
interface TextEdit {
  from: number
  to: number
  slice: Slice
  isBefore?: true
}

export function textEdit(step: ReplaceStep | ReplaceAroundStep, doc: Node): TextEdit {
  const { from, slice } = step
  if (step instanceof ReplaceStep) {
    const [start, end] = [doc.resolve(from), doc.resolve(step.to)]
    const isAcross = start.parent.isTextblock && end.parent.isTextblock && cellAround(start)?.pos !== cellAround(end)?.pos
    return isAcross ? { from, to: step.to, slice: flatSlice(slice), isBefore: true } : levelEdit(step)
  }
  // What is left of the last paragraph would move into the first one.
  const content = slice.content.cut(0, step.insert + slice.openStart)
  return { from, to: step.gapFrom, slice: flatSlice(new Slice(content, slice.openStart, 0)), isBefore: true }
}

/** Other steps change what stands around text. */
export function isReplacing(step: Step): step is ReplaceStep | ReplaceAroundStep {
  return step instanceof ReplaceStep || (step instanceof ReplaceAroundStep && step.toJSON().structure !== true)
}

/** An edit may take the start or the end of a paragraph away and bring it back. Here it stays. */
function levelEdit({ from, to, slice }: ReplaceStep): TextEdit {
  const { openStart, openEnd } = slice
  let { content } = slice
  const before = blocksBefore(slice)
  if (before && to === from + 1) return { from, to: from, slice: before }
  let levels = 0
  const open = Math.max(openStart, openEnd)
  for (; levels < open && content.childCount === 1 && !content.firstChild!.isAtom; levels++) content = content.firstChild!.content
  if (open - levels > 1) content = Fragment.from(withoutOpenTables(content, openStart - levels, openEnd - levels))
  if (open > levels) content = withTextAtEnds(content)
  const ends = Math.min(1, open - levels)
  return {
    from: from + Math.max(0, openEnd - openStart),
    to: to - Math.max(0, openStart - openEnd),
    slice: new Slice(content, ends, ends),
  }
}

/** Tables or pictures that come before a paragraph, and whose own last line becomes that one. */
function blocksBefore({ content, openStart, openEnd }: Slice): Slice | undefined {
  const { firstChild, lastChild } = content
  const isBefore = openStart === 0 && openEnd === 1 && firstChild?.isTextblock === false && lastChild?.isTextblock === true
  return isBefore && lastChild.childCount === 0 ? new Slice(content.cut(0, content.size - lastChild.nodeSize), 0, 0) : undefined
}

/** The content; of a table that was copied from within one of its cells, only the text. */
function withoutOpenTables(content: Fragment, openStart: number, openEnd: number): Node[] {
  return content.content.flatMap((node, index) => {
    const [start, end] = [index === 0 ? openStart : 0, index === content.childCount - 1 ? openEnd : 0]
    const isWhole = node.isTextblock || node.isAtom || (start < 1 && end < 1 && !isPartOfTable(node))
    return isWhole ? [node] : withoutOpenTables(node.content, start - 1, end - 1)
  })
}

/** What stands around the edit goes on in a paragraph, never in a picture or a table. */
function withTextAtEnds(content: Fragment): Fragment {
  const { firstChild: first, lastChild: last } = content
  const line = (): Node => first!.type.schema.node('paragraph')
  const begun = first?.isTextblock === false ? content.addToStart(line()) : content
  return last?.isTextblock === false ? begun.addToEnd(line()) : begun
}

/** The paragraphs of a slice that begins or ends in a cell, to go on in the paragraph where they are put in. */
function flatSlice({ content }: Slice): Slice {
  const blocks: Node[] = []
  content.descendants(node => {
    if (node.isTextblock) blocks.push(node)
    return !node.isTextblock
  })
  if (blocks.length === 0) return new Slice(content.firstChild?.isInline ? content : Fragment.empty, 0, 0)
  return blocks.length === 1 ? new Slice(blocks[0]!.content, 0, 0) : new Slice(Fragment.from(blocks), 1, 1)
}
