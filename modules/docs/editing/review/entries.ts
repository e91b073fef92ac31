// What there is to review, in the order of the text: changes, comments with their answers, and what a playbook has found.

import type { Node } from 'prosemirror-model'
import type { EditorState, Transaction } from 'prosemirror-state'
import { loosely } from '../../../../common'
import type { CommentRecord } from '../../../../main/docx'
import type { ReviewFinding, ReviewedContract } from '../../../assistant'
import { commentsOf } from '../comments'
import { commentElementId, commentIdsOf } from '../../model/comment-ranges'
import { settled, settledFormats } from '../tracking/settle-changes'
import type { Range } from '../tracking/tracked-tables'
import { liveWords } from '../../model/live-text'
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
/** Changes and comments are a part of the document, findings are not. */
export type StoredEntry = ChangeEntry | CommentEntry
export type FindingEntry = Place & { finding: ReviewFinding; playbook: string }
export type Entry = StoredEntry | FindingEntry

/** Fewer may stand anywhere. */
const FEWEST_LETTERS = 8

const known = new WeakMap<Node, readonly StoredEntry[]>()

export function entriesOf(doc: Node, stored: readonly CommentRecord[]): readonly StoredEntry[] {
  const old = known.get(doc)
  if (old) return old
  const changes = changesOf(doc).map((change, index): StoredEntry => ({ id: `change-${index}`, from: change.from, to: change.to, change }))
  const entries = [...changes, ...commentEntries(doc, commentsOf(doc, stored))].toSorted((a, b) => a.from - b.from || a.to - b.to)
  known.set(doc, entries)
  return entries
}

/** Beside the words that they quote; at the beginning, where the contract lacks a clause. */
export function withFindings(entries: readonly StoredEntry[], doc: Node, review: ReviewedContract | undefined): readonly Entry[] {
  if (!review || review.findings.length === 0) return entries
  const beginning = { from: 1, to: 1 }
  const found = review.findings.map((finding): FindingEntry => {
    const place = (finding.quote && placeOfWords(doc, finding.quote)) || beginning
    return { id: `finding-${finding.id}`, ...place, finding, playbook: review.playbook }
  })
  return [...entries, ...found].toSorted((a, b) => a.from - b.from || a.to - b.to)
}

/** Services quote a sentence or a few, of which the first may have changed by now. */
function placeOfWords(doc: Node, quote: string): Pick<Place, 'from' | 'to'> | undefined {
  for (const words of [quote, ...quote.split(/[.;\n]/)].map(part => loosely(part).trim())) {
    const place = words.length >= FEWEST_LETTERS ? paragraphWith(doc, words) : undefined
    if (place) return place
  }
  return undefined
}

function paragraphWith(doc: Node, words: string): Pick<Place, 'from' | 'to'> | undefined {
  let found: Pick<Place, 'from' | 'to'> | undefined
  doc.descendants((node, at) => {
    if (!found && node.isTextblock && looseWords(node)[0].includes(words)) found = { from: at + 1, to: at + 1 + node.content.size }
    return !found && !node.isTextblock
  })
  return found
}

const looseWords = oncePerNode((paragraph): [string] => [loosely(liveWords(paragraph))])

/** What a playbook finds is said by the playbook. */
export function authorOf(entry: Entry): string {
  if ('finding' in entry) return entry.playbook
  return 'change' in entry ? entry.change.author : entry.comment.author
}

/** All of it, at both places of what was moved, and nothing else that stands there. */
export function decided(state: EditorState, entry: ChangeEntry, isAccepted: boolean): Transaction | undefined {
  const { kind, counterpart } = entry.change
  const places = counterpart ? [...placesOf(entry), counterpart] : placesOf(entry)
  return kind === 'formatted' ? settledFormats(state, isAccepted, places) : settled(state, isAccepted, places, true)
}

/** The cells of a column, else what lies between its places. */
function placesOf(entry: Entry): readonly Range[] {
  return ('change' in entry && entry.change.cells) || [[entry.from, entry.to]]
}

/** The innermost one that holds the cursor. `chosen` is one that was gone to, while the cursor has not left it. */
export function currentEntry(entries: readonly Entry[], { selection }: EditorState, chosen?: string): Entry | undefined {
  // Who selects a whole paragraph ends at the start of the next one.
  const { $head, from } = selection
  const head = !selection.empty && $head.parentOffset === 0 ? from : $head.pos
  const here = entries.filter(entry => placesOf(entry).some(([from, to]) => from <= head && head <= to))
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

function commentEntries(doc: Node, comments: readonly CommentRecord[]): StoredEntry[] {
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
