// How far an edit may change the look of a document, and with it the ends of pages.

import type { Node } from 'prosemirror-model'
import type { StoryKey } from '../../../main/docx'
import { bodyOf, storyKind, storyOf } from '../model/stories'
import type { BlockMarkers } from './numbers/list-numbers'
import { noteNumbers, numberedNotes } from './numbers/note-numbers'
import { headerRows } from './tables/table-rows'

export interface Range {
  from: number
  to: number
}

/** In places of the document after the edit; nothing when both are alike. */
export function touchedRange(before: Node, after: Node, oldMarkers: BlockMarkers, markers: BlockMarkers): Range | undefined {
  const text = changedRange(before, after)
  const numbers = oldMarkers === markers ? undefined : renumbered(after, oldMarkers, markers)
  return joinedRange(text && widened(after, text), numbers)
}

export function joinedRange(one: Range | undefined, other: Range | undefined): Range | undefined {
  if (!one || !other) return one ?? other
  return { from: Math.min(one.from, other.from), to: Math.max(one.to, other.to) }
}

/** A note takes its room from the page where its number stands, and endnotes from the last one. */
export function touchedByNotes(before: Node, after: Node, oldNumbers: ReadonlyMap<StoryKey, string>): Range | undefined {
  if (before.lastChild === after.lastChild && oldNumbers === noteNumbers(after)) return undefined
  const { size } = bodyOf(after).content
  const last = { from: size - 1, to: size }
  const numbers = noteNumbers(after)
  const isEndnoteGone = Array.from(oldNumbers.keys()).some(key => storyKind(key) === 'endnote' && !numbers.has(key))
  let touched = isEndnoteGone ? last : undefined
  for (const { key, at, number } of numberedNotes(after)) {
    const isSame = oldNumbers.get(key) === number && storyOf(before, key)?.node === storyOf(after, key)?.node
    if (!isSame) touched = joinedRange(touched, storyKind(key) === 'endnote' ? last : { from: at, to: at + 1 })
  }
  return touched
}

export function changedRange(before: Node, after: Node): Range | undefined {
  const from = before.content.findDiffStart(after.content)
  if (from === null) return undefined
  const end = before.content.findDiffEnd(after.content)!
  return { from, to: Math.max(from, end.b) }
}

/**
 * Text changes the lines of its paragraph or its table's row. All else may change the space to the neighbours, and the rows that a table
 * repeats stand on each of its pages.
 */
function widened(doc: Node, { from, to }: Range): Range {
  const [start, end] = [doc.resolve(from), doc.resolve(to)]
  if (start.sameParent(end) && start.parent.isTextblock) {
    const table = start.node(1)
    const next = start.parent.attrs.runsIn ? doc.maybeChild(start.index(0) + 1) : null
    if (start.depth === 1) return { from: start.before(1), to: start.after(1) + (next?.nodeSize ?? 0) }
    if (start.index(1) >= headerRows(table)) return { from: start.before(2), to: start.after(2) }
  }
  const first = Math.max(0, start.index(0) - 1)
  const last = Math.min(doc.childCount, (end.depth > 0 ? end.index(0) + 1 : end.index(0)) + 1)
  return rangeOf(doc, first, last)
}

/** From the first block with other numbers to the last. */
function renumbered(doc: Node, before: BlockMarkers, after: BlockMarkers): Range | undefined {
  const isSame = (one: readonly string[] | undefined, other: readonly string[] | undefined): boolean =>
    one?.join('\n') === other?.join('\n')
  const most = Math.min(before.length, after.length)
  let head = 0
  while (head < most && isSame(before[head], after[head])) head++
  let tail = 0
  while (tail < most - head && isSame(before.at(-1 - tail), after.at(-1 - tail))) tail++
  return head + tail === after.length && before.length === after.length ? undefined : rangeOf(doc, head, after.length - tail)
}

function rangeOf(doc: Node, first: number, end: number): Range {
  let at = 0
  let from = 0
  for (let index = 0; index < end; index++) {
    if (index === first) from = at
    at += doc.child(index).nodeSize
  }
  return { from: first >= end ? at : from, to: at }
}
