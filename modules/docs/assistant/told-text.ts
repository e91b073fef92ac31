// The document as a model reads it: clauses with the numbers by which people cite them, rows of tables in one line each, notes below the
// text, and then what is still to be decided.

import type { Node } from 'prosemirror-model'
import type { EditorState } from 'prosemirror-state'
import type { ShownDocument } from '../engine/messages'
import type { ClauseNumbers } from '../layout/numbers/clause-numbers'
import { noteNumbers } from '../layout/numbers/note-numbers'
import { liveWords, wordsOfPiece } from '../model/live-text'
import type { PieceFields } from '../model/runs'
import { bodyOf, storyOf } from '../model/stories'
import type { Change } from '../review/changes'
import { entriesOf, type Entry } from '../review/entries'

/** What the editor knows of its document. */
export interface ToldDocument {
  view: { state: EditorState }
  clauses: ClauseNumbers
  shown: Pick<ShownDocument, 'comments'>
}

const QUOTED_LETTERS = 60

export function toldText(document: ToldDocument): string {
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
  const entries = entriesOf(doc, document.shown.comments)
  const changes = entries.filter(entry => 'change' in entry)
  const comments = entries.filter(entry => 'comment' in entry)
  return [
    ...(entries.length > 0
      ? [
          `(Listed below the text: tracked changes, ${changes.length}, which it has as if they were accepted; comments, ${comments.length}.)`,
        ]
      : []),
    ...linesOf(document, bodyOf(doc), 0),
    ...notes.filter(Boolean),
    ...(changes.length > 0 ? ['', 'Tracked changes:', ...changes.map(entry => toldEntry(document, entry))] : []),
    ...(comments.length > 0 ? ['', 'Comments:', ...comments.map(entry => toldEntry(document, entry))] : []),
  ].join('\n')
}

/** `at` is where the content of the part begins. */
function linesOf(document: ToldDocument, part: Node, at: number): string[] {
  const lines: string[] = []
  part.forEach((block, offset) => {
    const place = at + offset
    if (block.isTextblock) lines.push(...toldParagraph(document, block, place))
    else lines.push(...(block.type.name === 'table' ? rowsOf(document, block, place + 1) : linesOf(document, block, place + 1)))
  })
  return lines
}

function rowsOf(document: ToldDocument, table: Node, start: number): string[] {
  const rows: string[] = []
  table.forEach((row, rowAt) => {
    const cells: string[] = []
    row.forEach((cell, cellAt) => void cells.push(linesOf(document, cell, start + rowAt + 1 + cellAt + 1).join(' / ')))
    rows.push(`| ${cells.join(' | ')} |`)
  })
  return rows
}

/** Nothing for one that is deleted under change tracking. */
function toldParagraph(document: ToldDocument, paragraph: Node, at: number): string[] {
  const { doc } = document.view.state
  const words = liveWords(paragraph, wordsIn(doc))
  if (words === '' && paragraph.attrs.change?.kind === 'del') return []
  const number = paragraph.attrs.list ? toldNumber(document, at + 1) || '-' : ''
  return [number ? `${number} ${words}` : words]
}

/** What is no text, in words: fields say what they show, notes their numbers. */
export function wordsIn(doc: Node): (piece: Node) => string {
  const numbers = noteNumbers(doc)
  return piece => {
    const { noteRef } = (piece.attrs.fields ?? {}) as Partial<PieceFields>
    return noteRef ? `[^${numbers.get(`${noteRef.kind}:${noteRef.id}`)}]` : wordsOfPiece(piece)
  }
}

function toldEntry(document: ToldDocument, entry: Entry): string {
  const place = toldClause(document, entry.from)
  if ('change' in entry) return `- ${signed(entry.change)}, ${place}: ${toldChange(entry.change)}`
  const { comment, answers } = entry
  const { doc } = document.view.state
  const about = quoted(doc.textBetween(entry.from, entry.to, ' '))
  const said = [comment, ...answers].map(({ author, text }) => `${author}: ${text}`).join(' — ')
  return `- ${place}, on ${about}${comment.done ? ' (done)' : ''}: ${said}`
}

/** Of the clause that holds a place; empty for none. */
export function toldNumber({ view, clauses }: ToldDocument, place: number): string {
  // "Cláusula 1.ª" and its number 2 are not "1.ª2".
  return clauses.at(view.state.doc, place).replaceAll(/([ªº])(?=[\p{L}\p{N}])/gu, '$1 ')
}

/** The clause that holds a place, as it is cited, or the start of its words. */
export function toldClause(document: ToldDocument, place: number): string {
  const { doc } = document.view.state
  const $place = doc.resolve(place)
  const paragraph = $place.parent.isTextblock ? $place.parent : $place.nodeAfter
  const number = paragraph?.attrs.list ? toldNumber(document, $place.parent.isTextblock ? place : place + 1) : ''
  if (/^\p{L}{3}/u.test(number)) return number
  return number ? `clause ${number}` : paragraph ? `the paragraph ${quoted(liveWords(paragraph))}` : 'the text'
}

function toldChange({ kind, added, deleted, isObject }: Change): string {
  if (isObject) return `${kind} an object`
  if (kind === 'replaced') return `replaced ${quoted(deleted)} by ${quoted(added)}`
  return kind === 'formatted' ? 'changed the format' : `${kind} ${quoted(added || deleted)}`
}

function signed({ author, date }: Change): string {
  return [author || 'Somebody', date?.slice(0, 10)].filter(Boolean).join(', ')
}

function quoted(text: string): string {
  const words = text.trim()
  return `"${words.length > QUOTED_LETTERS ? `${words.slice(0, QUOTED_LETTERS)}…` : words}"`
}
