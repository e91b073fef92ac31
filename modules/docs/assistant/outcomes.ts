// What has become of a change, in words for the model and for the user.

import type { Fragment, Node } from 'prosemirror-model'
import { movedPlace } from '../editing/moved-places'
import { liveWords } from '../model/live-text'
import { clausePathAt, typedNumber } from './clause-paths'
import { otherForms, placeName, type FoundWords } from './find-words'
import { nodeSince } from './since-told'
import { rowAround } from './told-rows'
import { toldNumber, toldRow, type ToldDocument } from './told-text'

/** A mark of a note, as the document is told. */
const NOTE = /\[\^[^\]\s]+\]/g

const MOST_FORMS = 5

/** Letters of the words that name a place to the user. */
const MOST_QUOTED = 40

/** For the user: where it stands, or the words that were left as they are. */
export interface Outcome {
  isDone: boolean
  /** Later changes of an answer move the numbers of clauses on, so it is told at the end. */
  place: () => string
  /** As the model gave them. */
  old: string
  /** What was given in the same call: only a later one tries again. */
  call: object
}

/** Later changes of an answer move the numbers of clauses on, so both are told at the end. `place`: missing when nothing was done. */
export interface MadeChange {
  words: () => string
  place?: () => string
}

/** What a change has become in the document. */
export interface Made {
  /** The document before. */
  earlier: Node
  old: string
  now: string | undefined
  found: readonly FoundWords[]
  blocks: Fragment | undefined
  /** The words of new rows. */
  rows: readonly string[]
  /** Of new paragraphs. */
  places: readonly number[]
  isEverywhere: boolean
  isInWholeText: boolean
  isReplaced: boolean
  /** Something was added, with an empty "new" beside it. */
  oldStays: boolean
  hasTable: boolean
}

/** In words for the model, and the place for the user. */
export function outcomeOf(
  editor: ToldDocument,
  { earlier, old, now, found, blocks, rows, places, isEverywhere, isInWholeText, isReplaced, oldStays, hasTable }: Made,
): MadeChange {
  const [first] = found
  const whole = (): string => quoted(old)
  if (!first && !hasTable) {
    return {
      words: () => `suggested: ${rows.length > 1 ? `${rows.length} rows` : 'a row'} below ${whole()}`,
      place: () => rows.map(quoted).join(', '),
    }
  }
  if (isEverywhere && found.length > 1) {
    return {
      words: () => `suggested in ${found.length} places${isInWholeText ? toldForms(otherForms(editor, old.trim(), now ?? '')) : ''}`,
      place: () => placesWith(old, found.length),
    }
  }
  if (isReplaced) return { words: () => `suggested: ${whole()} is replaced`, place: () => wordsOfFirst(blocks) }
  const isGone = first?.node.isTextblock
    ? // A cell that has become empty is still there, and of several paragraphs others may stay.
      !rowAround(editor, first.at) &&
      !found.some(one => one.now) &&
      (liveWords(first.node).trim() !== '' || now === '') &&
      // Of what was only suggested before nothing is left to decide on.
      (!nodeSince(earlier, editor.view.state.doc, first) || liveWords(editor.view.state.doc.nodeAt(first.at) ?? first.node).trim() === '')
    : first?.node.type.name === 'table_row'
  if (isGone) return { words: () => `suggested: ${whole()} is deleted`, place: whole }
  const gone = now ? notesIn(old).filter(note => !now.includes(note)) : []
  const changed = [...(first && (now !== undefined || places.length === 0) ? [first.at] : []), ...places]
  const { doc: made } = editor.view.state
  const named = (at: number, nameOf: (place: number) => string): string => {
    const by = movedPlace(made, editor.view.state.doc, at, 1)
    return by !== undefined && editor.view.state.doc.nodeAt(by)?.isTextblock ? nameOf(by) : ''
  }
  return {
    words: () => {
      const numbers = places.map(at => named(at, place => toldNumber(editor, place + 1))).filter(Boolean)
      return (
        `suggested ${blocks && old.trim() ? 'after' : 'in'} ${(first && named(first.at, place => placeName(editor, place))) || whole()}` +
        (numbers.length > 0 ? `; the added paragraphs are ${numbers.join(', ')}` : '') +
        (oldStays ? '; the words of "old" stay. To remove them, give them once more, with an empty "new" and nothing else' : '') +
        (gone.length > 0 ? `; ${gone.join(', ')} is missing in "new", so this note is deleted` : '')
      )
    },
    place: () => (blocks ? wordsOfFirst(blocks) : changed.flatMap(at => named(at, place => placeForUser(editor, place)) || []).join(', ')),
  }
}

/** Of a few forms: a model that has not thought of them gives each in a change of its own. */
function toldForms(forms: ReadonlyMap<string, number>): string {
  const named = Array.from(forms, ([form, count]) => `"${form}" (${count})`)
  return named.length > 0 ? `; other forms stay as they are: ${named.slice(0, MOST_FORMS).join(', ')}` : ''
}

function wordsOfFirst(blocks: Fragment | undefined): string {
  const first = blocks?.firstChild
  return first ? quoted(first.textBetween(0, first.content.size, ' ')) : ''
}

export function notesIn(text: string): string[] {
  return text.match(NOTE) ?? []
}

/** By its number, or by its words, which may stand twice. A cell alone says little: "900". */
export function placeForUser(document: ToldDocument, at: number): string {
  const row = rowAround(document, at)
  if (row) return quoted(toldRow(document, row.node, row.at))
  const words = liveWords(document.view.state.doc.nodeAt(at)!)
  const labels = typedNumber(words) ? clausePathAt(document, at).labels : [toldNumber(document, at + 1)]
  return labels.map(label => label.replace(/[\s.–—:-]+$/, '')).join(' ') || quoted(words)
}

/** For the user, who sees each in the text. */
export function placesWith(words: string, count: number): string {
  return count > 1 ? `${quoted(words)} (${count})` : quoted(words)
}

export function quoted(text: string): string {
  const words = text.replaceAll(/[\s|]+/g, ' ').trim()
  return words && `“${words.length > MOST_QUOTED ? `${words.slice(0, MOST_QUOTED).trimEnd()}…` : words}”`
}
