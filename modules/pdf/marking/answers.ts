// Notes as a save writes them, and what people answer to them.

import type { PdfNote } from '../../../main/pdf/edit/channels'

export interface Reply {
  id: string
  text: string
  author: string
  createdMs: number
}

type NotePlace = Omit<PdfNote, 'kind' | 'contents' | 'author' | 'createdMs'>

/** A new note, and its answers after it. */
export function answeredNote(place: NotePlace, note: Reply & { replies?: readonly Reply[] }): PdfNote[] {
  return [written({ ...place, localId: note.id }, note), ...answersTo({ ...place, replyToLocalId: note.id }, note.replies)]
}

/** Each lies where the note does. */
export function answersTo(note: NotePlace, replies: readonly Reply[] = []): PdfNote[] {
  return replies.map(reply => written(note, reply))
}

function written(place: NotePlace, { text, author, createdMs }: Reply): PdfNote {
  return { ...place, kind: 'note', contents: text, createdMs, ...(author && { author }) }
}
