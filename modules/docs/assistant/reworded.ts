// New words in the place of old ones: only what differs is changed, and references, fields and notes stay whole.

import { Mark, type Node } from 'prosemirror-model'
import type { Transaction } from 'prosemirror-state'
import { notOffered, questionBehind } from '../editing/input/controls'
import { fieldWith } from '../editing/input/form-fields'
import { wordsInPlace, writtenText } from '../editing/words-in-place'
import { liveText, wordsOfPiece } from '../model/live-text'
import { placesOf } from '../proofread/corrections'
import { inPhrases, wordChanges, type WordChange } from '../records/word-changes'
import { apartFromPieces, type ChangedReference } from './changed-references'
import { areAllWords, NotFound, wordsAt, type FoundWords } from './find-words'
import { wordingOf } from './since-told'
import { wordsIn, type ToldDocument } from './told-text'

/** Answers the references that are to say something else. */
export function reword(
  tr: Transaction,
  { view }: ToldDocument,
  { node, at, old: given, now, hasOtherBlanks, start: known }: FoundWords,
): ChangedReference[] {
  if (now === undefined) return []
  if (node.type.name === 'table_row') {
    const $row = tr.doc.resolve(at)
    if ($row.parent.childCount > 1) tr.delete(at, at + node.nodeSize)
    else tr.delete($row.before(), $row.after())
    return []
  }
  const live = liveText(node, wordsIn(view.state.doc))
  const { text, rangeOf, isWhole } = live
  if (text.trim() === '') {
    if (now && fillField(tr, at + 1, at + 1, now)) return []
    if (now) tr.insert(at + 1 + node.content.size, writtenText(node.type.schema, now, tr.storedMarks ?? []))
    else if (view.state.doc.resolve(at).parent.childCount > 1) tr.delete(at, at + node.nodeSize)
    return []
  }
  const first = known ?? wordsAt(view.state.selection.from - at, placesOf(text, given), given, rangeOf)
  if (now === '' && areAllWords(text, first, first + given.length) && view.state.doc.resolve(at).parent.childCount > 1) {
    tr.delete(at, at + node.nodeSize)
    return []
  }
  const gone = now === '' ? withGap(text, first, first + given.length, known === undefined) : undefined
  const [start, old] = gone && isWhole(gone.from, gone.to) ? [gone.from, text.slice(gone.from, gone.to)] : [first, given]
  // "(1)" and a tab come back with a blank when a model translates them.
  const hasLostTabs = old.includes('\t') && !now.includes('\t') && old.replaceAll(/\s+/g, ' ') !== now
  const alike = wordingOf({ hasOtherBlanks: hasOtherBlanks || hasLostTabs })
  const all = wordChanges(text.slice(start, start + old.length), now, alike).map(change =>
    besidePieces(text.slice(start, start + old.length), change, (from, to) => isWhole(start + from, start + to)),
  )
  const { changes: apart, references } = apartFromPieces(node, live, start, all)
  const looksAlike = (from: number, to: number): boolean => {
    const range = rangeOf(start + from, start + to)
    return isOneLook(tr.doc, at + range.from, at + range.to)
  }
  const changes = inPhrases(text.slice(start, start + old.length), apart, looksAlike)
  if (changes.some(({ from, to }) => !isWhole(start + from, start + to))) {
    throw new NotFound('a part of these words is a reference or a field, which changes by itself. Leave it as it is')
  }
  for (const { from, to, text: words } of changes.toReversed()) {
    const range = rangeOf(start + from, start + to)
    const place = { from: at + range.from, to: at + range.to }
    // Whoever adds "Ana" to "Name:" means the field of a form that is behind it.
    const field = from === to ? questionBehind(tr.doc, place.from) : undefined
    if (words && fillField(tr, place.from, place.to, words)) continue
    if (field) tr.replaceWith(field.from, field.to, wordsInPlace(tr.doc, field, words.trim()))
    else if (words) tr.replaceWith(place.from, place.to, wordsInPlace(tr.doc, place, words))
    else tr.delete(place.from, place.to)
  }
  const before = notOffered(view.state.doc, at)
  const other = notOffered(tr.doc, at).find(({ text }) => !before.some(one => one.text === text))
  if (other) throw new NotFound(`"${other.text}" is none of what this field offers: ${other.items.map(item => `"${item}"`).join(', ')}`)
  return references.map(({ offset, text: says }) => ({ doc: view.state.doc, at: at + 1 + offset, text: says }))
}

/** The field of a form that other programs made: the one whose answer is replaced, or the empty one behind a place. */
function fillField(tr: Transaction, from: number, to: number, words: string): boolean {
  const { parent, parentOffset } = tr.doc.resolve(from)
  let at = from
  if (from === to) at += /^\s*/.exec(parent.textBetween(parentOffset, parent.content.size, '', tabOrPiece))![0].length
  const old = tr.doc.nodeAt(at)
  const field = fieldWith(old, words.trim())
  if (!field || (from === to ? wordsOfPiece(old!).trim() !== '' : at + old!.nodeSize !== to)) return false
  tr.replaceWith(at, at + old!.nodeSize, field)
  return true
}

function tabOrPiece({ type }: Node): string {
  return type.name === 'tab' ? '\t' : '-'
}

/** Plain words without fields, notes, or others that look otherwise. */
function isOneLook(doc: Node, from: number, to: number): boolean {
  const looks: Node[] = []
  doc.nodesBetween(from, to, node => {
    if (node.isInline) looks.push(node)
  })
  return looks.every(({ isText, marks }) => isText && Mark.sameSet(marks, looks[0]!.marks))
}

const BLANK = /[ \u00a0]/
const CLOSING = /[.,;:)]/

/**
 * Words that go take a blank with them, and before a full stop the comma that led to them. `reachesBack`: not where the same words may
 * go in front of them as well.
 */
function withGap(text: string, from: number, to: number, reachesBack: boolean): { from: number; to: number } {
  // A line of an address leaves no empty one.
  const [start, end] = [text.slice(0, from).lastIndexOf('\n') + 1, `${text}\n`.indexOf('\n', to)]
  const isLine = reachesBack && end - start < text.length && (text.slice(start, from) + text.slice(to, end)).trim() === ''
  if (isLine) return start > 0 ? { from: start - 1, to: end } : { from, to: end + 1 }
  const [before, after] = [text[from - 1] ?? '\n', text[to] ?? '\n']
  if (BLANK.test(after)) return { from, to: /\s/.test(before) ? to + 1 : to }
  if (!reachesBack || !BLANK.test(before) || !(CLOSING.test(after) || after === '\n')) return { from, to }
  const bare = text.slice(0, from).replace(/[ \u00a0]+$/, '')
  return { from: bare.endsWith(',') && CLOSING.test(after) ? bare.length - 1 : bare.length, to }
}

/** Between "3.º" and "3.º and 4.º" either ".º and 4" is new or " and 4.º": only one of them leaves the reference whole. */
function besidePieces(old: string, change: WordChange, isWhole: (from: number, to: number) => boolean): WordChange {
  const { from, to, text } = change
  if (isWhole(from, to) || (text !== '' && from < to)) return change
  const moving = text || old.slice(from, to)
  for (let by = 1; by <= moving.length && old[to + by - 1] === moving[by - 1]; by++) {
    if (isWhole(from + by, to + by)) return { from: from + by, to: to + by, text: text && text.slice(by) + text.slice(0, by) }
  }
  for (let by = 1; by <= moving.length && from >= by && old[from - by] === moving.at(-by); by++) {
    if (isWhole(from - by, to - by)) return { from: from - by, to: to - by, text: text && text.slice(-by) + text.slice(0, -by) }
  }
  return change
}
