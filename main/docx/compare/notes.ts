// Footnotes and endnotes of two versions. A number in the text stands for its note: notes whose numbers are the same place are compared, and
// one whose number is gone comes along with it.

import { element, elementsOf, rawAttr, readRoot, startTagOf } from '../../office-graphics/markup'
import { NOTE_PART_PATH, isNote, type NoteKind } from '../parts/notes'
import { largestOf } from './own-numbers'
import { contentOf } from './properties'
import { textOf } from './seen-text'

const REFERENCE = /(<w:(foot|end)noteReference\s[^<>]*?w:id=")([^"]*)(?=")/g

export interface NoteTexts {
  footnote: string
  endnote: string
}

/** What becomes of a part of notes: pairs of contents, with the note of the new part that holds the result. */
export interface ComparedNote {
  id: string
  old?: string
  now?: string
}

export class Notes {
  readonly #old: ReadonlyMap<string, string>
  readonly #now: ReadonlyMap<string, string>
  readonly #oldTexts: ReadonlySet<string>
  readonly #newTexts: ReadonlySet<string>
  /** New notes with their old selves. */
  readonly #same = new Map<string, string>()
  /** Old notes that come along, with their new numbers. */
  readonly #taken = new Map<string, string>()
  #last: number

  constructor(old: NoteTexts, now: NoteTexts) {
    this.#old = notesIn(old)
    this.#now = notesIn(now)
    this.#oldTexts = new Set(Array.from(this.#old.values(), textOf))
    this.#newTexts = new Set(Array.from(this.#now.values(), textOf))
    this.#last = largestOf(Array.from(this.#now.keys(), key => key.split(' ')[1]))
  }

  /** Numbers with the texts of their notes. One whose note has another text is the same number all the same, if it stands in its place. */
  named(xml: string, isOld: boolean): string {
    if (!xml.includes('noteReference')) return xml
    const [own, others] = isOld ? [this.#old, this.#newTexts] : [this.#now, this.#oldTexts]
    return xml.replace(REFERENCE, (_, start: string, kind: string, id: string) => {
      const text = textOf(own.get(`${kind}note ${id}`) ?? '')
      return start + (others.has(text) ? text.replaceAll('"', '') : '')
    })
  }

  adopted(xml: string): string {
    return xml.replace(REFERENCE, (_, start: string, kind: string, id: string) => {
      const key = `${kind}note ${id}`
      const taken = this.#taken.get(key) ?? String(++this.#last)
      this.#taken.set(key, taken)
      return start + taken
    })
  }

  met(old: string, now: string): void {
    if (!old.includes('noteReference')) return
    const keysIn = (xml: string): string[] => Array.from(xml.matchAll(REFERENCE), ([, , kind, id]) => `${kind}note ${id}`)
    const olds = keysIn(old)
    for (const [index, key] of keysIn(now).entries()) if (olds[index] !== undefined) this.#same.set(key, olds[index])
  }

  /** All notes of a kind that are not what they were. */
  compared(kind: NoteKind): ComparedNote[] {
    const own = (key: string): string[] => (key.startsWith(`${kind} `) ? [key.slice(kind.length + 1)] : [])
    return [
      ...Array.from(this.#now).flatMap(([key, now]) => {
        const old = this.#old.get(this.#same.get(key) ?? '')
        return own(key).map(id => ({ id, now, ...(old !== undefined && { old }) }))
      }),
      ...Array.from(this.#taken).flatMap(([key, id]) => (own(key).length > 0 ? [{ id, old: this.#old.get(key) ?? '' }] : [])),
    ]
  }
}

/**
 * A part with these notes, and the text with their numbers. Notes follow each other as their numbers do in the text and are counted without a
 * gap, because some programs find them so.
 */
export function withNotes(
  partXml: string,
  kind: NoteKind,
  contents: ReadonlyMap<string, string>,
  text: string,
): { part: string; text: string } {
  const root = readRoot(partXml)
  if (!root) return { part: partXml, text }
  const others = elementsOf(partXml, `w:${kind}`).filter(note => !isNote(note))
  const first = largestOf(others.map(note => rawAttr(startTagOf(note), 'w:id'))) + 1
  const named = Array.from(text.matchAll(REFERENCE), ([, , other, id]) => (`${other}note` === kind ? id! : ''))
  const order = [...new Set([...named.filter(id => contents.has(id)), ...contents.keys()])]
  const numbers = new Map(order.map((id, index) => [id, String(first + index)]))
  const notes = order.map(id => element(`w:${kind}`, { 'w:id': numbers.get(id) }, contents.get(id)))
  return {
    part: `${partXml.slice(0, root.contentFrom)}${[...others, ...notes].join('')}</w:${kind}s>`,
    text: text.replace(REFERENCE, (reference, start: string, other: string, id: string) =>
      `${other}note` === kind ? start + (numbers.get(id) ?? id) : reference,
    ),
  }
}

function notesIn(texts: NoteTexts): Map<string, string> {
  return new Map(
    (Object.keys(NOTE_PART_PATH) as NoteKind[]).flatMap(kind =>
      elementsOf(texts[kind], `w:${kind}`).flatMap(note =>
        isNote(note) ? [[`${kind} ${rawAttr(startTagOf(note), 'w:id')}`, contentOf(note)]] : [],
      ),
    ),
  )
}
