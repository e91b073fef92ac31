// The numbers of footnotes and endnotes. They follow from the order of their marks in the text; the file says nothing of them.

import type { Node } from 'prosemirror-model'
import type { NoteNumbering, StoryKey } from '../../../../main/docx'
import { formatNumber } from '../../../../main/office-graphics/lists'
import type { FileNumbering } from '../../model/schema'
import { endsOfSections } from '../../records/sections'
import { bodyOf, noteReferences, storyKind, type NoteReference, type PartKey } from '../../model/stories'

export interface NumberedNote extends NoteReference {
  number: string
}

const USUAL_FORMATS = { footnote: 'decimal', endnote: 'lowerRoman' }
const KINDS = ['footnote', 'endnote'] as const

interface Numbering {
  body: Node
  byKey: ReadonlyMap<PartKey, NumberedNote>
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
export function numberedNote(doc: Node, key: PartKey): NumberedNote | undefined {
  return numberingOf(doc).byKey.get(key)
}

/** Those whose marks stand from one place up to another. A document may have thousands, and every page asks for its own. */
export function notesBetween(doc: Node, from: number, to: number): readonly NumberedNote[] {
  const { notes } = numberingOf(doc)
  return notes.slice(indexAt(notes, from), indexAt(notes, to))
}

/** What the program writes before the text of a note. One with a mark of its own has that as text. */
export function numberBefore(doc: Node, key: PartKey): string | undefined {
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
  const sections = countedSections(body)
  let place = -1
  const notes = noteReferences(body).map(note => {
    while (place < 0 || note.at >= sections[place]!.end) {
      const { rules } = sections[++place]!
      for (const kind of KINDS) {
        const { start = 1, restart } = rules[kind] ?? {}
        if (place === 0 || restart === 'eachSect') counts[kind] = start - 1
      }
    }
    const kind = storyKind(note.key) as keyof typeof counts
    const format = sections[place]!.rules[kind]?.format ?? USUAL_FORMATS[kind]
    const number = note.hasOwnMark ? note.text : (numbers.get(note.key) ?? formatNumber(++counts[kind], format))
    numbers.set(note.key, number)
    return { ...note, number }
  })
  const old = known?.numbers
  const isSame = old?.size === numbers.size && Array.from(numbers).every(([key, number]) => old.get(key) === number)
  const byKey = new Map(notes.toReversed().map((note): [PartKey, NumberedNote] => [note.key, note]))
  return (known = { body, notes, byKey, numbers: isSame ? old : numbers })
}

/** Where the rules change by which notes are counted. Those that are to begin anew on each page are counted on. */
function countedSections(body: Node): { end: number; rules: NoteNumbering }[] {
  const { all, ofSections } = body.attrs.noteNumbering as FileNumbering
  const rulesOf = (name: number): NoteNumbering => {
    const { footnote, endnote } = ofSections.get(name) ?? {}
    return { footnote: { ...all.footnote, ...footnote }, endnote: { ...all.endnote, ...endnote } }
  }
  const names = [...ofSections.keys()]
  const ends = names.length > 1 ? endsOfSections(body, names) : []
  return [...ends, { name: names.at(-1) ?? -1, at: Infinity }].map(({ name, at }) => ({ end: at, rules: rulesOf(name) }))
}

/** The index of the first that does not stand before the place. */
function indexAt(notes: readonly NumberedNote[], place: number): number {
  let [low, high] = [0, notes.length]
  while (low < high) {
    const middle = (low + high) >> 1
    if (notes[middle]!.at < place) low = middle + 1
    else high = middle
  }
  return low
}
