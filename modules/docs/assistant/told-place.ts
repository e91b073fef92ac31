import { liveWords } from '../model/live-text'
import { toldClause, type ToldDocument } from './told-text'

/** A longer selection is told by its ends; the model has the text. */
const MOST_LETTERS = 8_000

/** Where the cursor is, and what is selected. */
export function toldPlace(document: ToldDocument): string {
  const { doc, selection } = document.view.state
  const { from, to, empty, $head } = selection
  const clause = toldClause(document, from)
  if (empty) {
    const words = $head.parent.isTextblock ? liveWords($head.parent).trim() : ''
    return words ? `The cursor stands in ${clause}: ${words.slice(0, MOST_LETTERS)}` : 'The cursor stands in an empty line'
  }
  const text = doc.textBetween(from, to, '\n', piece => piece.type.spec.leafText?.(piece) ?? '')
  const shown = text.length > MOST_LETTERS ? `${text.slice(0, MOST_LETTERS / 2)}\n…\n${text.slice(-MOST_LETTERS / 2)}` : text
  return `Selected, from ${clause}${toldClause(document, to) === clause ? '' : ` to ${toldClause(document, to)}`}:\n${shown}`
}
