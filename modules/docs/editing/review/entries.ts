// What there is to review, in the order of the text: changes, and comments with their answers.

import type { Node } from 'prosemirror-model'
import type { EditorState } from 'prosemirror-state'
import type { CommentRecord } from '../../../../main/docx'
import { commentsOf } from '../comments'
import { commentElementId, commentIdsOf } from '../../model/comment-ranges'
import type { Range } from '../tracking/tracked-tables'
import { oncePerNode } from '../../model/once-per-node'
import { changesOf, type Change } from './changes'

interface Place {
  /** The same as long as nothing before it is settled. */
  id: string
  from: number
  to: number
}

export type ChangeEntry = Place & { change: Change }
export type CommentEntry = Place & { comment: CommentRecord; answers: readonly CommentRecord[] }
export type Entry = ChangeEntry | CommentEntry

const known = new WeakMap<Node, readonly Entry[]>()

export function entriesOf(doc: Node, stored: readonly CommentRecord[]): readonly Entry[] {
  const old = known.get(doc)
  if (old) return old
  const changes = changesOf(doc).map((change, index): Entry => ({ id: `change-${index}`, from: change.from, to: change.to, change }))
  const entries = [...changes, ...commentEntries(doc, commentsOf(doc, stored))].toSorted((a, b) => a.from - b.from || a.to - b.to)
  known.set(doc, entries)
  return entries
}

/** What a decision on it touches: the cells of a column, else what lies between its places. */
export function reachOf(entry: Entry): readonly Range[] {
  return ('change' in entry && entry.change.cells) || [[entry.from, entry.to]]
}

/** The innermost one that holds the cursor. `chosen` is one that was gone to, while the cursor has not left it. */
export function currentEntry(entries: readonly Entry[], { selection }: EditorState, chosen?: string): Entry | undefined {
  // Who selects a whole paragraph ends at the start of the next one.
  const { $head, from } = selection
  const head = !selection.empty && $head.parentOffset === 0 ? from : $head.pos
  const here = entries.filter(entry => reachOf(entry).some(([from, to]) => from <= head && head <= to))
  return (
    here.find(({ id }) => id === chosen) ??
    here.filter(({ to }) => head < to).toSorted((a, b) => a.to - a.from - (b.to - b.from))[0] ??
    here[0]
  )
}

/** Around the end of the document, and from the cursor when it stands at none. */
export function neighbourEntry(entries: readonly Entry[], state: EditorState, current: Entry | undefined, step: 1 | -1): Entry | undefined {
  if (current) return entries[(entries.indexOf(current) + step + entries.length) % entries.length]
  const { head } = state.selection
  return step > 0 ? (entries.find(({ from }) => from >= head) ?? entries[0]) : (entries.findLast(({ to }) => to <= head) ?? entries.at(-1))
}

function commentEntries(doc: Node, comments: readonly CommentRecord[]): Entry[] {
  if (comments.length === 0) return []
  const places = new Map<string, { from: number; to: number }>()
  doc.forEach((block, offset) => {
    for (const { id, from, to } of commentedIn(block)) {
      const place = places.get(id)
      if (place) place.to = offset + to
      else places.set(id, { from: offset + from, to: offset + to })
    }
  })
  return comments.flatMap(comment => {
    const place = comment.parentId === undefined && places.get(comment.id)
    const answers = comments.filter(({ parentId }) => parentId === comment.id)
    return place ? [{ id: commentElementId(comment.id), ...place, comment, answers }] : []
  })
}

const commentedIn = oncePerNode((block): readonly { id: string; from: number; to: number }[] => {
  const found: { id: string; from: number; to: number }[] = []
  block.descendants((node, at) => {
    for (const id of commentIdsOf(node)) found.push({ id, from: at + 1, to: at + 1 + node.nodeSize })
  })
  return found
})
