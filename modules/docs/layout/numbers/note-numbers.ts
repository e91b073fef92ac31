// The numbers of footnotes and endnotes. They follow from the order of their marks in the text; the file says nothing of them.

import type { Node } from 'prosemirror-model'
import type { StoryKey } from '../../../../main/docx'
import { formatNumber } from '../../../../main/office-graphics/lists'
import { bodyOf, noteReferences, storyKind, type NoteReference } from '../../model/stories'

export interface NumberedNote extends NoteReference {
  number: string
}

const USUAL_FORMATS = { footnote: 'decimal', endnote: 'lowerRoman' }

interface Numbering {
  body: Node
  byKey: ReadonlyMap<StoryKey, NumberedNote>
  notes: readonly NumberedNote[]
  /** The same object as long as no number changes. */
  numbers: ReadonlyMap<StoryKey, string>
}

let known: Numbering | undefined

/** In the order of the text. */
export function numberedNotes(doc: Node): readonly NumberedNote[] {
  return numberingOf(doc).notes
}

export function noteNumbers(doc: Node): ReadonlyMap<StoryKey, string> {
  return numberingOf(doc).numbers
}

/** By its first mark. */
export function numberedNote(doc: Node, key: StoryKey): NumberedNote | undefined {
  return numberingOf(doc).byKey.get(key)
}

/** Those whose marks stand from one place up to another. A document may have thousands, and every page asks for its own. */
export function notesBetween(doc: Node, from: number, to: number): readonly NumberedNote[] {
  const { notes } = numberingOf(doc)
  return notes.slice(indexAt(notes, from), indexAt(notes, to))
}

/** What the program writes before the text of a note. One with a mark of its own has that as text. */
export function numberBefore(doc: Node, key: StoryKey): string | undefined {
  const note = numberedNote(doc, key)
  return note?.hasOwnMark ? undefined : note?.number
}

/** For the first paragraph of a note, whose text may have a place for it (see document.css). */
export function numberCss(number: string): string {
  return `;--note-number:${JSON.stringify(number)}`
}

function numberingOf(doc: Node): Numbering {
  const body = bodyOf(doc)
  if (known?.body === body) return known
  const counts = { footnote: 0, endnote: 0 }
  const numbers = new Map<StoryKey, string>()
  const notes = noteReferences(body).map(note => {
    const kind = storyKind(note.key) as keyof typeof counts
    const number = note.hasOwnMark
      ? note.text
      : (numbers.get(note.key) ?? formatNumber(++counts[kind], body.attrs.noteNumbers?.[kind] ?? USUAL_FORMATS[kind]))
    numbers.set(note.key, number)
    return { ...note, number }
  })
  const old = known?.numbers
  const isSame = old?.size === numbers.size && Array.from(numbers).every(([key, number]) => old.get(key) === number)
  const byKey = new Map(notes.toReversed().map(note => [note.key, note]))
  return (known = { body, notes, byKey, numbers: isSame ? old : numbers })
}

/** Of the first that does not stand before the place. */
function indexAt(notes: readonly NumberedNote[], place: number): number {
  let [low, high] = [0, notes.length]
  while (low < high) {
    const middle = (low + high) >> 1
    if (notes[middle]!.at < place) low = middle + 1
    else high = middle
  }
  return low
}
