// One change of the assistant: its words are found and replaced, and what it adds stands behind them.

import type { Fragment, Node } from 'prosemirror-model'
import type { Transaction } from 'prosemirror-state'
import type { RevisionRecord } from '../../../main/docx'
import type { DocsEditor } from '../editing/editor'
import { movedPlace } from '../editing/moved-places'
import { alreadyRecorded } from '../editing/tracking/tracked-changes'
import { liveText } from '../model/live-text'
import { addBlocks, endAfter, paragraphBeside, placesAfter } from './added-blocks'
import { alignedLines } from './aligned-lines'
import { addAfter, isEmptyLine, type NewParagraph } from './added-paragraphs'
import type { ChangedReference } from './changed-references'
import { findModel, NotFound, placeName, type FoundWords } from './find-words'
import { changeKept, markedLook, type Kept } from './kept-words'
import { notesIn, outcomeOf, placeForUser, placesWith, type MadeChange } from './outcomes'
import { plain } from './plain-words'
import { reword } from './reworded'
import { addRows, endsWithRow, findRow, isToldRow, rowAround, standingRows, tableAround } from './told-rows'
import { toldClause, type ToldDocument } from './told-text'
import { renamedIn, rowFor, withLines, withParagraphs, wordsFor, type NamedWords, type OtherChanges } from './wanted-words'

/** As the model gives it. */
export interface WantedChange extends Kept {
  old?: string
  new?: string
  add_after?: readonly NewParagraph[]
  html?: string
  clause?: string
  everywhere?: boolean
}

export type EditedDocument = ToldDocument &
  Pick<DocsEditor, 'suggest' | 'shown'> & { snapshot: Pick<DocsEditor['snapshot'], 'isRecording'> }

export interface Signature {
  author: string
  /** Changes of one answer are undone together. */
  answer?: () => object
}

/** What one call has added behind a paragraph or row: more that it adds there comes after that. */
export type Additions = WeakMap<Node, number>

export interface Call extends Signature, OtherChanges {
  readHtml: (html: string) => Fragment
  references: ChangedReference[]
  isBlank: boolean
  additions: Additions
}

/** A change that writes, once it is clear what it asks for. */
interface Writing extends NamedWords {
  follow: readonly NewParagraph[]
  html: string | undefined
  /** The words are to go, or the model has filled in every argument. */
  isEmptied: boolean
  /** Several paragraphs make way for a list or a table. */
  isList: boolean
}

interface Place {
  node: Node
  at: number
}

const LAST_NOTE = /\[\^[^\]\s]+\]\s*$/

/**
 * Each is a step of its own, so that what a later one cannot find takes no earlier one with it. `versions`: the document as the model may
 * mean it.
 */
export function makeChange(editor: EditedDocument, versions: readonly ToldDocument[], wanted: WantedChange, call: Call): MadeChange {
  const { old } = wanted
  if (typeof old !== 'string') throw new NotFound('"old" is missing: the words as they stand there, beside what they become as "new"')
  if (explains(wanted, old)) {
    makeKept(editor, versions, { old, clause: wanted.clause }, { comment: wanted.comment }, call)
    try {
      return makeChange(editor, versions, { ...wanted, comment: undefined }, call)
    } catch (error) {
      throw error instanceof NotFound ? new NotFound(`only the comment stands there now: ${error.message}`) : error
    }
  }
  const noted = notedWords(wanted, old)
  if (noted) {
    const made = makeChange(editor, versions, { ...wanted, new: noted, footnote: undefined }, call)
    try {
      makeKept(editor, versions, { old: noted, clause: wanted.clause }, { footnote: wanted.footnote }, call)
    } catch (error) {
      throw error instanceof NotFound ? new NotFound(`only the words are changed, without the footnote: ${error.message}`) : error
    }
    return made
  }
  const longer = withRowsBehind(wanted, old)
  if (longer) return makeChange(editor, versions, longer, call)
  const kept = keptBy(wanted, old)
  if (kept) return makeKept(editor, versions, { ...wanted, old }, kept, call)
  const writing = writingOf(wanted, old)
  const { now, clause, everywhere, isList } = writing
  const { tr } = editor.view.state
  const { found, added, isReplaced } = wordsOf(editor, versions, writing, call)
  const references: ChangedReference[] = []
  for (const words of found.toReversed()) references.push(...reword(tr, editor, words))
  // Whatever goes has gone by now: beside a paragraph that goes afterwards, new ones would be taken for a part of it.
  for (const { node, at, follow = [] } of found.toReversed()) {
    const texts = follow.map(one => ({ ...one, text: plain(one.text, old) }))
    if (texts.length > 0) addAfter(tr, editor, { node, at, end: tr.mapping.map(at + node.nodeSize) }, texts)
  }
  const { before, row, table, rows, blocks, earlier, count } = addWanted(tr, editor, versions, { writing, found, added, isReplaced }, call)
  const [first] = found
  if (!tr.docChanged) {
    if (references.length === 0) {
      const words = nothingToDo(editor, writing, first)
      return { words: () => words }
    }
    call.references.push(...references)
    const { doc } = editor.view.state
    const place = (): number => movedPlace(doc, editor.view.state.doc, first!.at, 1) ?? first!.at
    return { words: () => `suggested in ${placeName(editor, place())}`, place: () => placeForUser(editor, place()) }
  }
  const { doc } = editor.view.state
  // A letter that begins on an empty page replaces nothing on which somebody could decide.
  suggest(editor, call.isBlank ? alreadyRecorded(tr) : tr, call)
  call.references.push(...references)
  const beforeAt = before && (movedPlace(doc, editor.view.state.doc, before.at, 1) ?? before.at)
  if (isReplaced && beforeAt !== undefined) dropLineBelow(editor, beforeAt, call)
  const stays = before && editor.view.state.doc.nodeAt(beforeAt!)
  if (stays) call.additions.set(stays, earlier + count)
  if (everywhere) call.renamed.push(...renamedIn(editor, doc, found))
  const isApart = (row && !table) || blocks || !before
  return outcomeOf(editor, {
    earlier: doc,
    old,
    now,
    found,
    blocks,
    rows,
    places: isApart ? [] : placesAfter(editor, beforeAt!, earlier + count).slice(earlier),
    isInWholeText: everywhere === true && !clause,
    isEverywhere: everywhere === true,
    isReplaced: isReplaced || (isList && now === ''),
    oldStays: writing.isEmptied && now === undefined && old.trim() !== '',
    hasTable: table !== undefined,
  })
}

/** Its comment tells why these words change, and stays on them where they are struck out. */
function explains({ new: given, add_after: follow = [], html, look, footnote, comment }: WantedChange, old: string): boolean {
  const changes = follow.length > 0 || !!html || (given !== undefined && given.trim() !== old.trim())
  return !!comment && !look && !footnote && changes
}

/** Rows that are given again with others behind them: these are added. */
function withRowsBehind(wanted: WantedChange, old: string): WantedChange | undefined {
  const [olds, news] = [old, wanted.new ?? ''].map(text => text.trim().split(/\n\s*/)) as [string[], string[]]
  if (news.length <= olds.length || ![...olds, ...news].every(isToldRow)) return undefined
  const aligned = alignedLines(olds, news)
  const last = aligned?.at(-1)
  if (!last || !aligned!.every(line => line.now !== undefined && (line === last || line.follow.length === 0))) return undefined
  const now = aligned!.map(line => line.now).join('\n')
  return {
    ...wanted,
    new: now === olds.join('\n') ? undefined : now,
    add_after: [...last.follow.map(({ text }) => ({ text })), ...(wanted.add_after ?? [])],
  }
}

/** The new words of a paragraph that get a footnote at once. */
function notedWords(
  { new: given, add_after: follow = [], html, look, footnote, everywhere }: WantedChange,
  old: string,
): string | undefined {
  if (!footnote || !given || follow.length > 0 || html || look || everywhere || endsWithRow(old)) return undefined
  const words = plain(given, old).replace(LAST_NOTE, '').trim()
  return words === '' || words.includes('\n') || words === old.replace(LAST_NOTE, '').trim() ? undefined : words
}

/** What a change does to words that stay. */
function keptBy(
  { new: given, add_after: follow = [], html, look: wantedLook, footnote, comment }: WantedChange,
  old: string,
): Kept | undefined {
  const look = wantedLook ?? (follow.length === 0 ? markedLook(given || html, old, plain) : undefined)
  if (!look && !footnote && !comment) return undefined
  // A model shows by a mark where the new note shall stand.
  const stays = !given || plain(given, old).replace(LAST_NOTE, '').trim() === old.replace(LAST_NOTE, '').trim()
  if ((wantedLook || footnote || comment) && (follow.length > 0 || html || !stays)) {
    throw new NotFound(
      '"look" and "footnote" change no words. Give them in a change of their own, with the words as they stand there by then',
    )
  }
  return { look, footnote, comment }
}

function writingOf({ new: given, add_after: follow = [], html, clause, everywhere }: WantedChange, old: string): Writing {
  const adds = follow.length > 0 || !!html
  if (given === undefined && !adds) throw new NotFound('it has neither "new" nor "add_after"')
  const invented = notesIn([given, html, ...follow.map(({ text }) => text)].join('\n')).find(note => !old.includes(note))
  if (invented) throw new NotFound(`${invented} is no note of the words in "old". Leave such marks out, and make new notes by "footnote"`)
  // Whoever adds something and fills in every argument removes nothing. But nobody copies a list of which a table is to be made for that.
  const isList = html !== undefined && old.trim().includes('\n') && !endsWithRow(old)
  const now = adds && given === '' && !isList ? undefined : given && plain(given, old)
  return { old, now, clause, everywhere, follow, html, isEmptied: given === '', isList }
}

interface ChangedWords {
  found: readonly FoundWords[]
  /** What comes behind them. */
  added: readonly NewParagraph[]
  /** A whole table makes way for what is added. */
  isReplaced: boolean
}

function wordsOf(editor: EditedDocument, versions: readonly ToldDocument[], writing: Writing, call: Call): ChangedWords {
  const { old, clause, follow, html, isEmptied } = writing
  // But a whole table is not repeated to add another one.
  const rows = isEmptied && html && endsWithRow(old) ? wordsFor(editor, versions, { old, now: '', clause }, call) : []
  const isReplaced = rows.length > 0 && standingRows(tableAround(editor, rows[0]!.at).node) === rows.length
  const own = follow.map(one => ({ ...one, text: plain(one.text, old) }))
  if (isReplaced) return { found: rows, added: own, isReplaced }
  const all = wordsFor(editor, versions, writing, call)
  // The empty line above stays where something comes below it.
  const words = html && all.length > 1 && all[0]!.now === '' && isEmptyLine(all[0]!.node) ? all.slice(1) : all
  const inLine = withLines(editor, words, own)
  if (inLine) return { found: inLine, added: [], isReplaced }
  const { found, more } = withParagraphs(editor, words)
  return { found, added: [...more.map(one => ({ ...one, text: plain(one.text, old) })), ...own], isReplaced }
}

interface Added {
  /** What it follows: a paragraph, a row or a table. */
  before?: Place | undefined
  row?: Place | undefined
  /** What is no row cannot stand between rows. */
  table?: Place | undefined
  /** The words of new rows. */
  rows: readonly string[]
  blocks?: Fragment | undefined
  /** How many others this call had added there before, and how many now. */
  earlier: number
  count: number
}

function addWanted(
  tr: Transaction,
  editor: EditedDocument,
  versions: readonly ToldDocument[],
  { writing, found, added, isReplaced }: ChangedWords & { writing: Writing },
  { additions, readHtml, repeats }: Call,
): Added {
  const { old, follow, html, everywhere } = writing
  const rows = added.filter(({ text }) => isToldRow(text))
  const others = added.filter(({ text }) => !isToldRow(text))
  const isOfRow = rows.length > 0 || (endsWithRow(old) && (follow.length > 0 || !!html))
  // New ones come behind the last of several rows, whichever of these change.
  const areRows = old.trim().split(/\n\s*/).every(isToldRow) && old.trim().includes('\n')
  const row = isOfRow ? rowFor(editor, versions, old, areRows ? undefined : found[0], repeats) : undefined
  const table = row && (others.length > 0 || html) ? tableAround(editor, row.at) : undefined
  const last = everywhere ? found[0] : found.at(-1)
  const before = table ?? row ?? last
  if (!before) return { rows: [], earlier: 0, count: 0 }
  const endOf = (place: Place): number => tr.mapping.map(endAfter(editor.view.state.doc, place.at, additions.get(place.node) ?? 0))
  const end = endOf(before)
  let count = others.length > 0 ? addAfter(tr, editor, { ...(table ? paragraphBeside(editor, table) : before), end }, others) : 0
  if (row && rows.length > 0) {
    addRows(
      tr,
      editor,
      endOf(row),
      rows.map(({ text, like }) => ({ text, like: like ? rowNamed(editor, like, row) : row })),
    )
    if (!table) count = rows.length
  }
  const blocks = html ? readHtml(html) : undefined
  // The cursor may stand in a line with words, or with a picture, which stay.
  const isInPlace = old.trim() === '' && before.node.isTextblock && liveText(before.node).text.trim() === ''
  if (blocks) count += addBlocks(tr, { ...(table ?? last ?? before), end }, blocks, isInPlace, isReplaced)
  return { before, row, table, rows: rows.map(({ text }) => text), blocks, earlier: additions.get(before.node) ?? 0, count }
}

function nothingToDo(editor: EditedDocument, { old, now }: Writing, first: FoundWords | undefined): string {
  if (now !== undefined && /\n\s*\n|^\s*\n|\n\s*$/.test(old) && old.trim() !== '') {
    throw new NotFound(
      'only empty lines differ. To remove them, give the paragraphs above and below with them as "old", and without as "new"',
    )
  }
  return `nothing to do: ${first ? toldClause(editor, first.at + 1) : 'the row'} says so already`
}

/** The words stay: they look otherwise, or get a footnote or a comment. */
function makeKept(
  editor: EditedDocument,
  versions: readonly ToldDocument[],
  { old, clause, everywhere }: NamedWords,
  { look, footnote, comment }: Kept,
  call: Call,
): MadeChange {
  if (!old.trim() || endsWithRow(old)) throw new NotFound('"look", "footnote" and "comment" need words of one paragraph or cell as "old"')
  const found = wordsFor(editor, versions, { old, now: old, clause, everywhere: everywhere && !footnote && !comment }, call)
  const { tr } = editor.view.state
  const changed = changeKept(tr, editor, found, { look, footnote, comment }, call.author)
  if (changed.length === 0) return { words: () => 'nothing to do: these words look so already' }
  const { doc } = editor.view.state
  suggest(editor, tr, call)
  const place = (): number => movedPlace(doc, editor.view.state.doc, changed[0]!.at, 1) ?? changed[0]!.at
  return {
    words: () => `suggested in ${changed.length > 1 ? `${changed.length} places` : placeName(editor, place())}`,
    place: () => placesWith(old, changed.length),
  }
}

function suggest(editor: EditedDocument, tr: Transaction, { author, answer }: Signature): void {
  const { doc } = editor.view.state
  editor.suggest(tr, author, answer?.())
  if (editor.view.state.doc === doc) throw new NotFound('this place is protected, and only its author can change it')
}

/** The empty line that keeps two tables apart goes with the old one, whatever is decided. */
function dropLineBelow(editor: EditedDocument, table: number, { author, answer }: Signature): void {
  const { doc, tr } = editor.view.state
  const at = table + doc.nodeAt(table)!.nodeSize
  const line = doc.nodeAt(at)
  const change = line?.attrs.change as RevisionRecord | null | undefined
  if (!line?.isTextblock || line.content.size > 0 || change?.kind !== 'ins') return
  const { kind: _, ...insertion } = change
  editor.suggest(alreadyRecorded(tr.setNodeAttribute(at, 'change', { ...insertion, kind: 'del', insertion })), author, answer?.())
}

/** Whose look a new one takes, such as that of a heading. */
function rowNamed(document: ToldDocument, like: string, near: Place): Place {
  return (isToldRow(like) ? findRow(document, like, 1) : rowAround(document, findModel(document, like, near.at).at)) ?? near
}
