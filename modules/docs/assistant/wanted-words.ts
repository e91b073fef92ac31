// The words that a change means: in the document as it is now, or as the model was told it.

import type { Node } from 'prosemirror-model'
import { loosely } from '../../../common'
import { movedPlace } from '../editing/moved-places'
import { liveText, liveWords } from '../model/live-text'
import { placesOf } from '../proofread/corrections'
import type { NewParagraph } from './added-paragraphs'
import { findParagraphs } from './find-paragraphs'
import { findEverywhere, findWords, NotFound, wordsAt, type FoundWords } from './find-words'
import { asTold, nodeSince } from './since-told'
import { changedCells, endsWithRow, findRow, isToldRow, rowAround } from './told-rows'
import { toldRow, wordsIn, type ToldDocument } from './told-text'

/** Words that a call has put in the place of others wherever these stood, such as the name of a party. */
export interface Renamed {
  /** In this document. */
  doc: Node
  from: number
  to: number
}

/** Words as the model names them. */
export interface NamedWords {
  old: string
  now?: string | undefined
  clause?: string | undefined
  everywhere?: boolean | undefined
}

/** What else the call changes. */
export interface OtherChanges {
  renamed: Renamed[]
  /** How many changes from here on want the same. */
  repeats: number
}

export function wordsFor(
  editor: ToldDocument,
  told: readonly ToldDocument[],
  { old, now, clause, everywhere }: NamedWords,
  { renamed, repeats }: OtherChanges,
): FoundWords[] {
  if (endsWithRow(old)) return now === undefined ? [] : byNowOrAsTold(editor, told, document => changedCells(document, old, now, repeats))
  if (!old.trim()) return [atCursor(editor, now)]
  if (everywhere && now !== undefined) {
    // "30 days" has become "60 days", and now "60 days" become "90 days": these are others.
    const taken = renamed.map(({ doc, from, to }) => ({
      from: movedPlace(doc, editor.view.state.doc, from, 1) ?? 0,
      to: movedPlace(doc, editor.view.state.doc, to, -1) ?? 0,
    }))
    return findEverywhere(editor, old.trim(), now.trim(), clause, (from, to) => !taken.some(one => from < one.to && one.from < to))
  }
  const inParagraphs = (document: ToldDocument) => findParagraphs(document, old, now, clause)
  // The lines of a cell are told with "/" between them.
  const inCell = (document: ToldDocument) => findParagraphs(document, withLineBreaks(old), now && withLineBreaks(now), clause)
  const paragraphs = inParagraphs(editor) ?? asTold(told, editor, inParagraphs) ?? (old.includes(' / ') ? inCell(editor) : undefined)
  if (paragraphs) return paragraphs
  // In the document as it was told "Clause 3" is not yet the clause that has just been renamed so; what was changed since comes second.
  const inOne = (document: ToldDocument): [FoundWords] => [findWords(document, old, now, clause)]
  const [found] = (asTold(told.slice(0, 1), editor, inOne) ?? byNowOrAsTold(editor, told.slice(1), inOne)) as [FoundWords]
  const row = rowAround(editor, found.at)
  if (row && now?.includes('|') && !old.includes('|')) {
    throw new NotFound(`"${old}" is one cell of a row. Give the whole row as "old" and as "new": ${toldRow(editor, row.node, row.at)}`)
  }
  return [found]
}

function withLineBreaks(words: string): string {
  return words.replaceAll(' / ', '\n')
}

/** A heading has two. */
const LEAST_LINES = 3

/** In a paragraph of many lines, such as an address, each was told as if it stood alone: what follows one comes before the next. */
export function withLines(document: ToldDocument, found: readonly FoundWords[], follow: readonly NewParagraph[]): FoundWords[] | undefined {
  const [first] = found
  if (follow.length === 0 || found.length !== 1 || !first!.node.isTextblock) return undefined
  if (follow.some(({ text, like }) => like || isToldRow(text))) return undefined
  const { text, rangeOf } = liveText(first!.node, wordsIn(document.view.state.doc))
  if (text.trim().split('\n').length < LEAST_LINES) return undefined
  const start = first!.start ?? wordsAt(document.view.state.selection.from - first!.at, placesOf(text, first!.old), first!.old, rangeOf)
  const end = start + first!.old.length
  const lineEnd = text.indexOf('\n', end)
  if (lineEnd < 0 || text.slice(lineEnd).trim() === '') return undefined
  const now = (first!.now ?? first!.old) + text.slice(end, lineEnd)
  return [{ ...first!, start, old: text.slice(start, lineEnd), now: [now, ...follow.map(one => one.text)].join('\n') }]
}

/** Whoever gives several lines for the end of a paragraph that has one means further paragraphs: "2.1 …" and "2.2 …", or a list. */
export function withParagraphs(
  document: ToldDocument,
  found: readonly FoundWords[],
): { found: readonly FoundWords[]; more: NewParagraph[] } {
  const [first] = found
  const [line, ...others] = first?.now?.split(/\n+/) ?? []
  const isOne = found.length === 1 && !first!.old.includes('\n') && !rowAround(document, first!.at)
  if (!isOne || others.length === 0) return { found, more: [] }
  const { text } = liveText(first!.node, wordsIn(document.view.state.doc))
  if (!loosely(text.trimEnd()).endsWith(loosely(first!.old.trimEnd()))) return { found, more: [] }
  return { found: [{ ...first!, now: line!.trimEnd() }], more: others.map(text => ({ text })) }
}

/** That which holds the words, or which is named. */
export function rowFor(
  document: ToldDocument,
  told: readonly ToldDocument[],
  old: string,
  first: FoundWords | undefined,
  repeats: number,
): { node: Node; at: number } {
  if (!first) return byNowOrAsTold(document, told, one => [{ ...findRow(one, old, repeats), old, now: undefined }])[0]!
  const row = first.node.type.name === 'table_row' ? first : rowAround(document, first.at)
  if (!row) throw new NotFound('a row of a table follows another one: give that as "old". A new table is given as "html"')
  return row
}

/** Of empty rows the next one is meant, and not the one that has just been filled in. */
function byNowOrAsTold(editor: ToldDocument, told: readonly ToldDocument[], find: (document: ToldDocument) => FoundWords[]): FoundWords[] {
  try {
    return find(editor)
  } catch (error) {
    const found = error instanceof NotFound ? asTold(told, editor, find) : undefined
    if (!found) throw error
    return found
  }
}

function atCursor({ view }: ToldDocument, now: string | undefined): FoundWords {
  const { $head } = view.state.selection
  const { parent } = $head
  if (!parent.isTextblock) throw new NotFound('the cursor stands in no text')
  if (now && liveWords(parent).trim()) throw new NotFound('the cursor stands in no empty line. Name words as "old", or use "add_after"')
  return { node: parent, at: $head.before(), old: '', now: now || undefined }
}

/** Where the new words are by now, after a change of the document before. */
export function renamedIn(document: ToldDocument, before: Node, found: readonly FoundWords[]): Renamed[] {
  const { doc } = document.view.state
  let growth = 0
  return found.flatMap(({ node, at, old, now = '', start = 0 }, index) => {
    if (found[index - 1]?.at !== at) growth = 0
    const since = nodeSince(before, doc, { node, at })
    const first = start + growth
    growth += now.length - old.length
    if (!since) return []
    const { from, to } = liveText(since.node, wordsIn(doc)).rangeOf(first, first + now.length)
    return { doc, from: since.at + from, to: since.at + to }
  })
}
