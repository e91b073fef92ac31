// What people say about the document: each remark with the words that it is about, and its answers.

import type { SavedNote } from '../engine/messages'

export interface Thread {
  note: SavedNote
  /** The marked words that it is about. */
  excerpt: string
  /** On those words, where it is not the note itself. */
  mark?: SavedNote
  replies: readonly SavedNote[]
}

/** Other programs round places and colours. */
const SAME_PLACE_PT = 2
const SAME_COLOUR = 0.02
const ON_WORDS: ReadonlySet<SavedNote['kind']> = new Set(['highlight', 'underline', 'squiggly', 'strikeout'])

/** From the top of the first page on. A note with the colour and the height of a mark is about the marked words. */
export function threadsOf(notes: readonly SavedNote[]): Thread[] {
  const known = new Set(notes.map(({ key }) => key))
  const heads = notes.filter(({ replyTo }) => replyTo === undefined || !known.has(replyTo))
  const isMark = ({ kind, contents }: SavedNote): boolean => ON_WORDS.has(kind) && contents === ''
  const marks = heads.filter(isMark)
  const explained = new Set<SavedNote>()
  const remarks = heads
    .filter(note => !isMark(note))
    .map(note => {
      const mark = note.kind === 'note' ? marks.find(other => !explained.has(other) && isAbout(note, other)) : undefined
      if (mark) explained.add(mark)
      return { note, excerpt: mark?.excerpt ?? note.excerpt, ...(mark && { mark }), replies: repliesTo(note.key, notes) }
    })
  const others = marks
    .filter(mark => !explained.has(mark))
    .map(note => ({ note, excerpt: note.excerpt, replies: repliesTo(note.key, notes) }))
  return [...remarks, ...others].toSorted((one, other) => one.note.page - other.note.page || one.note.box[1] - other.note.box[1])
}

/** Everything that goes with it. */
export function notesOfThread({ note, mark, replies }: Thread): SavedNote[] {
  return [note, ...(mark ? [mark] : []), ...replies]
}

/** A line that somebody has drawn is no remark before somebody says something about it. */
export function isRemark({ note, replies }: Thread, added: readonly unknown[] = []): boolean {
  return ON_WORDS.has(note.kind) || note.contents !== '' || replies.length + added.length > 0
}

function isAbout(note: SavedNote, mark: SavedNote): boolean {
  const isSameColor = note.color?.every((part, at) => Math.abs(part - (mark.color?.[at] ?? Infinity)) <= SAME_COLOUR) === true
  return isSameColor && note.page === mark.page && Math.abs(note.box[1] - mark.box[1]) <= SAME_PLACE_PT
}

/** Answers to answers as well, the oldest first. */
function repliesTo(key: string, notes: readonly SavedNote[], above: readonly string[] = []): SavedNote[] {
  // A damaged file may hold a circle.
  if (above.includes(key)) return []
  const direct = notes.filter(({ replyTo }) => replyTo === key)
  const all = direct.flatMap(reply => [reply, ...repliesTo(reply.key, notes, [...above, key])])
  return all.toSorted((one, other) => (one.writtenMs ?? 0) - (other.writtenMs ?? 0))
}
