// The document as a model reads it: clauses with the numbers by which people cite them, rows of tables in one line each, notes below the
// text, and then what is still to be decided.

import type { Node } from 'prosemirror-model'
import type { EditorState } from 'prosemirror-state'
import type { DocTextbox } from '../../../main/docx'
import type { ShownDocument } from '../records/messages'
import type { ClauseNumbers } from '../layout/numbers/clause-numbers'
import { noteNumbers } from '../layout/numbers/note-numbers'
import { liveLines, liveWords, wordsOfPiece } from '../model/live-text'
import type { PieceFields } from '../records/runs'
import { allStories, bodyOf, storyKind, storyOf } from '../model/stories'
import type { Change } from '../editing/review/changes'
import { entriesOf, type StoredEntry } from '../editing/review/entries'

/** What the editor knows of its document. */
export interface ToldDocument {
  view: { state: EditorState }
  clauses: ClauseNumbers
  shown: Pick<ShownDocument, 'comments' | 'numbering'>
}

/** Whatever becomes of it. */
export function asItIs({ clauses, shown, view }: ToldDocument): ToldDocument {
  return { clauses, shown, view: { state: view.state } }
}

const QUOTED_LETTERS = 60
/** What was deleted stands nowhere else. */
const DELETED_LETTERS = 10_000

export function toldText(document: ToldDocument): string {
  const entries = entriesOf(document.view.state.doc, document.shown.comments)
  const changes = entries.filter(entry => 'change' in entry)
  const comments = entries.filter(entry => 'comment' in entry)
  return [
    ...(entries.length > 0
      ? [
          `(Listed below the text: tracked changes, ${changes.length}, which it has as if they were accepted; comments, ${comments.length}.)`,
        ]
      : []),
    agreedText(document),
    ...(changes.length > 0 ? ['', 'Tracked changes:', ...changes.map(entry => toldEntry(document, entry))] : []),
    ...(comments.length > 0 ? ['', 'Comments:', ...comments.map(entry => toldEntry(document, entry))] : []),
  ].join('\n')
}

/** As it reads once all changes are accepted. */
export function agreedText(document: ToldDocument): string {
  const { doc } = document.view.state
  const numbers = noteNumbers(doc)
  const notes = Array.from(numbers, ([key, number]) => {
    const note = storyOf(doc, key)
    return note
      ? `[^${number}]: ${linesOf(document, note.node, note.at + 1)
          .join('\n')
          .trim()}`
      : ''
  })
  const headers = allStories(doc).flatMap(({ key, node, at }) => (storyKind(key) === 'header' ? linesOf(document, node, at + 1) : []))
  return [
    ...linesOf(document, bodyOf(doc), 0),
    ...notes.filter(Boolean),
    ...(headers.length > 0 ? ['', 'Headers and footers:', ...headers] : []),
  ].join('\n')
}

/** `at` is where the content of the part begins. */
function linesOf(document: ToldDocument, part: Node, at: number): string[] {
  const lines: string[] = []
  part.forEach((block, offset) => {
    const place = at + offset
    if (block.isTextblock) lines.push(...toldParagraph(document, block, place), ...block.children.flatMap(boxedWords))
    else if (block.isAtom) lines.push(...boxedWords(block))
    else lines.push(...(block.type.name === 'table' ? rowsOf(document, block, place + 1) : linesOf(document, block, place + 1)))
  })
  return lines
}

function rowsOf(document: ToldDocument, table: Node, start: number): string[] {
  const rows: string[] = []
  table.forEach((row, offset) => {
    if (!isDeletedRow(row)) rows.push(toldRow(document, row, start + offset))
  })
  return rows
}

/** Under change tracking: it would read like an empty one, to be filled in. */
export function isDeletedRow({ type, attrs }: Node): boolean {
  return type.name === 'table_row' && attrs.change?.kind === 'del'
}

/** `at` is where the row begins. */
export function toldRow(document: ToldDocument, row: Node, at: number): string {
  const cells: string[] = []
  for (const { cell, offset } of filledCells(row)) {
    // A cell may begin with a new page, where a row would seem to end.
    cells.push(
      linesOf(document, cell, at + 1 + offset + 1)
        .map(line => line.trim())
        .join(' / '),
    )
  }
  return `| ${cells.join(' | ')} |`
}

/** Without those that only stand for columns that the row skips: the file has none there, and nothing could be kept in them. */
export function filledCells(row: Node): { cell: Node; offset: number }[] {
  const cells: { cell: Node; offset: number }[] = []
  row.forEach((cell, offset) => {
    if (!cell.attrs.isGap) cells.push({ cell, offset })
  })
  return cells
}

/** No tool changes them. */
function boxedWords({ attrs }: Node): string[] {
  const shown = (attrs.block ?? (attrs.fields as PieceFields | undefined)?.drawing) as
    | { textboxes?: readonly DocTextbox[] }
    | null
    | undefined
  return (shown?.textboxes ?? []).flatMap(({ paras }) => {
    const words = paras
      .map(({ runs }) =>
        runs
          .map(({ text }) => text)
          .join('')
          .trim(),
      )
      .filter(Boolean)
    return words.length > 0 ? `[Text box, which only the user can change: ${words.join(' / ')}]` : []
  })
}

/** Nothing for one that is deleted under change tracking. */
function toldParagraph(document: ToldDocument, paragraph: Node, at: number): string[] {
  const { doc } = document.view.state
  const words = liveWords(paragraph, wordsIn(doc))
  if (words === '' && paragraph.attrs.change?.kind === 'del') return []
  const [number] = numbersBefore(document, paragraph, at)
  return [number ? `${number} ${words}` : words]
}

/** What stands before the words of a paragraph in a list: as a model reads it, and as the page shows it. A bullet is told as "-". */
export function numbersBefore(document: ToldDocument, paragraph: Node, at: number): string[] {
  if (!paragraph.attrs.list) return []
  return [toldNumber(document, at + 1) || '-', document.clauses.ownAt(document.view.state.doc, at + 1)]
}

/** The mark of a note, as its text is told: "[^2]:". */
export function noteBefore(doc: Node, at: number): string[] {
  const $at = doc.resolve(at)
  const number = $at.parent.type.name === 'story' && $at.index() === 0 ? noteNumbers(doc).get($at.parent.attrs.key) : undefined
  return number === undefined ? [] : [`[^${number}]:`]
}

/** What is no text, in words: fields say what they show, notes their numbers. */
export function wordsIn(doc: Node): (piece: Node) => string {
  const numbers = noteNumbers(doc)
  return piece => {
    const { noteRef } = (piece.attrs.fields ?? {}) as Partial<PieceFields>
    return noteRef ? `[^${numbers.get(`${noteRef.kind}:${noteRef.id}`)}]` : wordsOfPiece(piece)
  }
}

function toldEntry(document: ToldDocument, entry: StoredEntry): string {
  const place = toldClause(document, entry.from)
  if ('change' in entry) return `- ${signed(entry.change)}, ${place}: ${toldChange(entry.change)}`
  const { comment, answers } = entry
  const { doc } = document.view.state
  const about = quoted(liveLines(doc.cut(entry.from, entry.to)).join(' '))
  const said = [comment, ...answers].map(({ author, text }) => `${author}: ${text}`).join(' — ')
  return `- ${place}, on ${about}${comment.done ? ' (done)' : ''}: ${said}`
}

/** The number of the clause that holds a place; empty for none. */
export function toldNumber({ view, clauses }: ToldDocument, place: number, doc = view.state.doc): string {
  // "Cláusula 1.ª" and its number 2 are not "1.ª2".
  return clauses.at(doc, place).replaceAll(/([ªº])(?=[\p{L}\p{N}])/gu, '$1 ')
}

/** The clause that holds a place, as it is cited, or the start of its words. */
export function toldClause(document: ToldDocument, place: number): string {
  const { doc } = document.view.state
  const $place = doc.resolve(place)
  const paragraph = $place.parent.isTextblock ? $place.parent : $place.nodeAfter
  const number = paragraph?.attrs.list ? toldNumber(document, $place.parent.isTextblock ? place : place + 1) : ''
  if (/^\p{L}{3}/u.test(number)) return number
  // A paragraph that is deleted as a whole has no words to find it by.
  const before = !number && paragraph && liveWords(paragraph).trim() === '' ? lastWordsBefore(doc, place) : undefined
  if (before !== undefined) return `after ${toldClause(document, before)}`
  return number ? `clause ${number}` : paragraph ? `the paragraph ${quoted(liveWords(paragraph))}` : 'the text'
}

function lastWordsBefore(doc: Node, place: number): number | undefined {
  let last: number | undefined
  doc.nodesBetween(0, place, (node, at) => {
    if (node.isTextblock && at + node.nodeSize <= place && liveWords(node).trim() !== '') last = at + 1
    return !node.isTextblock
  })
  return last
}

function toldChange({ kind, added, deleted, isObject }: Change): string {
  if (isObject) return `${kind} an object`
  if (kind === 'replaced') return `replaced ${quoted(deleted, DELETED_LETTERS)} by ${quoted(added)}`
  if (kind === 'formatted') return 'changed the format'
  return added ? `added ${quoted(added)}` : `deleted ${quoted(deleted, DELETED_LETTERS)}`
}

function signed({ author, date }: Change): string {
  return [author || 'Somebody', date?.slice(0, 10)].filter(Boolean).join(', ')
}

function quoted(text: string, most = QUOTED_LETTERS): string {
  const words = text.trim()
  return `"${words.length > most ? `${words.slice(0, most)}…` : words}"`
}
