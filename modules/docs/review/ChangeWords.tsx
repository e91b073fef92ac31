// What a change did, in a few words.

import { Fragment } from 'react'
import { PAGE_MARK, TOTAL_PAGES_MARK } from '../../../common'
import { useStrings } from '../../../page/strings'
import type { DocsEditor } from '../editing/editor'
import { referencesIn, storyOf } from '../model/stories'
import { DOCS_STRINGS, type DocsKey } from '../strings'
import type { Change } from '../editing/review/changes'

/**
 * Counted after runs of white space have become one blank. The ellipsis comes on top, so a cut
 * text can have 61 characters.
 */
const MOST_LETTERS = 60
/** Stands for words that look different from those around them. */
const MARK = '\u0001'
/** As it is shown where nothing else was changed. */
const SPACE = '\u2423'
/**
 * The g flag must stay: replaceAll throws a TypeError for a pattern without it.
 */
const PAGE_NUMBERS = new RegExp(`[${PAGE_MARK}${TOTAL_PAGES_MARK}]`, 'g')

type Translate = (key: DocsKey, params?: Record<string, string>) => string

export function ChangeWords({ editor, change }: { editor: DocsEditor; change: Change }) {
  const t = useStrings(DOCS_STRINGS)
  const { kind, added, deleted } = change
  if (kind === 'replaced') {
    // The sentence is translated with a mark in both places and cut there, so that a del element
    // can stand in the middle. The translation has to name the old words before the new ones, or
    // the wrong part would be struck through.
    const [before, between, after] = t('changeReplaced', { old: MARK, new: MARK }).split(MARK)
    return (
      <Fragment>
        {before}
        <del>{shortened(deleted) || SPACE}</del>
        {between}
        {shortened(added) || SPACE}
        {after}
      </Fragment>
    )
  }
  const { key, params } = wordsFor(editor, change, t)
  return t(key, params)
}

/** The same for a screen reader. */
export function changeText(editor: DocsEditor, change: Change, t: Translate): string {
  if (change.kind === 'replaced')
    return t('changeReplaced', { old: shortened(change.deleted) || SPACE, new: shortened(change.added) || SPACE })
  const { key, params } = wordsFor(editor, change, t)
  return t(key, params)
}

/**
 * The first case that fits wins, so their order matters: what was moved is told as moved before
 * the number of a clause is asked for, and a blank within a line has to be caught before empty
 * cells and paragraph ends, which have no text either.
 */
function wordsFor(
  editor: DocsEditor,
  { kind, from, to, counterpart, added, deleted, isObject, isOfTable }: Change,
  t: Translate,
): { key: DocsKey; params: { text: string } } {
  const text = shortened(noteAt(editor, from, to, t) ?? (added || deleted))
  if (kind === 'formatted') {
    const { doc } = editor.view.state
    // Only the end is marked of a paragraph whose own format has changed.
    const words = doc.textBetween(from, to, ' ') || doc.resolve(from).parent.textContent
    // A paragraph that is empty or holds blanks alone leaves nothing after shortening and is shown
    // by its sign.
    return { key: 'changeFormatted', params: { text: shortened(words) || '¶' } }
  }
  if (counterpart) return { key: 'changeMoved', params: { text } }
  const isAdded = kind === 'added'
  const number = wholeClause(editor, from, to)
  if (number) return { key: isAdded ? 'clauseAdded' : 'clauseDeleted', params: { text: number } }
  if (isObject) return { key: isAdded ? 'objectAdded' : 'objectDeleted', params: { text } }
  if (!text && isInLine(editor, from, to)) return { key: isAdded ? 'changeAdded' : 'changeDeleted', params: { text: SPACE } }
  if (!text && isOfTable) return { key: isAdded ? 'emptyCellsAdded' : 'emptyCellsDeleted', params: { text } }
  if (!text) return { key: isAdded ? 'paragraphBegun' : 'paragraphsJoined', params: { text } }
  return { key: isAdded ? 'changeAdded' : 'changeDeleted', params: { text } }
}

/** The note, where nothing but its number was changed. */
function noteAt({ view }: DocsEditor, from: number, to: number, t: Translate): string | undefined {
  const { doc } = view.state
  const number = doc.nodeAt(from)
  // Holds when one inline node fills the range exactly. With a letter more beside it, the change
  // is told by its own text.
  const [reference] = number?.isInline && to === from + number.nodeSize ? referencesIn(number) : []
  const note = reference && storyOf(doc, reference.key)?.node
  return note && `${t(reference.key.startsWith('footnote') ? 'footnote' : 'endnote')}: ${note.textBetween(0, note.content.size, ' ')}`
}

/** The number of the clause of which nothing else is left, or was there before. */
function wholeClause({ view, clauses }: DocsEditor, from: number, to: number): string {
  const { doc } = view.state
  const $from = doc.resolve(from)
  // The end of the paragraph must be in the range, too. In a paragraph at 10 with five letters,
  // the words run from 11 to 16 and after() is 17: 11 to 17 is the clause, 11 to 16 just its
  // words. The parent is checked first because after() throws at the top of the document.
  const isWhole = $from.parent.isTextblock && $from.parentOffset === 0 && to === $from.after()
  return isWhole ? clauses.at(doc, from) : ''
}

function isInLine({ view }: DocsEditor, from: number, to: number): boolean {
  const $from = view.state.doc.resolve(from)
  return $from.parent.isTextblock && to <= $from.end()
}

function shortened(text: string): string {
  const words = text.replaceAll(PAGE_NUMBERS, '#').replaceAll(/\s+/g, ' ').trim()
  return words.length > MOST_LETTERS ? `${words.slice(0, MOST_LETTERS).trimEnd()}…` : words
}
