// The document as the assistant reads it: with its notes below the text.

import type { Node } from 'prosemirror-model'
import { noteNumbers } from '../layout/numbers/note-numbers'
import { liveLines, wordsOfPiece } from '../model/live-text'
import type { PieceFields } from '../model/runs'
import { bodyOf, storyOf } from '../model/stories'

export function textWithNotes(doc: Node): string {
  // Keyed by kind and id, such as "footnote:2", the form that the references below are looked up
  // with.
  const numbers = noteNumbers(doc)
  const wordsOf = (piece: Node): string => {
    const { noteRef } = (piece.attrs.fields ?? {}) as Partial<PieceFields>
    return noteRef ? `[^${numbers.get(`${noteRef.kind}:${noteRef.id}`)}]` : wordsOfPiece(piece)
  }
  // Notes follow the order of the numbering. One whose story is not found becomes an empty string,
  // which the last line drops along with its marker line.
  const notes = Array.from(numbers, ([key, number]) => {
    const note = storyOf(doc, key)
    return note ? `[^${number}]: ${liveLines(note.node).join('\n').trim()}` : ''
  })
  return [...liveLines(bodyOf(doc), wordsOf), ...notes.filter(Boolean)].join('\n')
}
