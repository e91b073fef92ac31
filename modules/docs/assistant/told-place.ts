/*
 * Puts into words for a model where the user is in the document. A cursor in a paragraph with
 * words is told by its clause and that text, a selection by the clauses of its two ends and its
 * text, and a cursor without words around it by the nearest words before and after. Nothing is
 * changed here; all is read from the current state of the view.
 */
import type { Node } from 'prosemirror-model'
import { liveLines, liveWords } from '../model/live-text'
import { toldClause, toldNumber, type ToldDocument } from './told-text'

/** A longer selection is told by its ends; the model has the text. */
const MOST_LETTERS = 8_000
const MOST_NEAR = 200

/** Where the cursor is, and what is selected. */
export function toldPlace(document: ToldDocument): string {
  const { doc, selection } = document.view.state
  const { from, to, empty, $head } = selection
  const clause = toldClause(document, from)
  if (empty) {
    const words = $head.parent.isTextblock ? liveWords($head.parent).trim() : ''
    return words ? `The cursor stands in ${clause}: ${words.slice(0, MOST_LETTERS)}` : emptyLine(document)
  }
  const text = liveLines(doc.cut(from, to)).join('\n')
  // Beyond 8,000 letters the first 4,000 and the last 4,000 are kept, with an ellipsis between
  // them.
  const shown = text.length > MOST_LETTERS ? `${text.slice(0, MOST_LETTERS / 2)}\n…\n${text.slice(-MOST_LETTERS / 2)}` : text
  return `Selected, from ${clause}${toldClause(document, to) === clause ? '' : ` to ${toldClause(document, to)}`}:\n${shown}`
}

/** By its number, if it has one, and the words around it. */
function emptyLine(document: ToldDocument): string {
  const { doc, selection } = document.view.state
  const { head } = selection
  const [before, after] = [wordsBetween(doc, 0, head).at(-1), wordsBetween(doc, head, doc.content.size)[0]]
  if (before === undefined && after === undefined)
    return 'The document has no words yet; the cursor stands in it. What the user wants written belongs here, and not into another document'
  const number = toldNumber(document, head)
  const around = [before && `after "${before.slice(-MOST_NEAR)}"`, after && `before "${after.slice(0, MOST_NEAR)}"`].filter(Boolean)
  return `The cursor stands in an empty line${number && `, which is clause ${number}`}, ${around.join(' and ')}`
}

/**
 * Whole texts of the paragraphs the range touches, in order, without empty ones: the last before
 * the cursor and the first behind it are its neighbours.
 */
function wordsBetween(doc: Node, from: number, to: number): string[] {
  const found: string[] = []
  doc.nodesBetween(from, to, node => {
    const words = node.isTextblock ? liveWords(node).trim() : ''
    if (words) found.push(words)
    return !node.isTextblock
  })
  return found
}
