// The bookmarks of paragraphs: places that references, links and tables of contents name. A paragraph knows them by their names; what
// exactly the file's own enclose, only the worker needs to know.

import { ownEntry } from '../../../common'
import type { BookmarkTag, DocRun, ParagraphBlock } from '../../../main/docx'
import { commonEnds } from './common-ends'
import { wordChanges, type WordChange } from './word-changes'

export interface Bookmark {
  name: string
  /** The words that it encloses, and the text in which they were counted; without them it is the whole paragraph. */
  piece?: { from: number; to: number; text: string }
  /** The bookmark's start, and its end if that is here too, when it encloses no words of this paragraph alone. */
  tags?: { all: readonly BookmarkTag[]; text: string }
}

/** What a bookmark counts: letters, and one for whatever stands in a line without being text. */
export function unitText(runs: readonly DocRun[]): string {
  return runs
    .map(({ text, math, ruby, noteRef, image, xeTerm }) => {
      if (math || ruby || noteRef) return '\ufffc'
      return text + (image ? '\ufffc' : '') + (xeTerm === undefined ? '' : '\ufffc')
    })
    .join('')
}

/**
 * Where the same words are after the text around them, or they themselves, have changed. What is written right before them is none of
 * them, except at the start of the paragraph.
 */
export function movedPiece({ from, to, text: before }: NonNullable<Bookmark['piece']>, after: string): [from: number, to: number] {
  const changes = changesOf(before, after)
  const moved = (at: number, isStart: boolean): number => {
    let grown = 0
    for (const change of changes) {
      const growth = change.text.length - (change.to - change.from)
      if (at < change.from || (at === change.from && !(isStart && change.to === at))) break
      if (at < change.to) {
        // Within a word that was changed itself.
        const { head } = commonEnds(before.slice(change.from, change.to), change.text)
        const inside = at - change.from
        return change.from + grown + (inside <= head ? inside : Math.max(head, inside + growth))
      }
      grown += growth
    }
    return at + grown
  }
  return [moved(from, from > 0 && from < to), moved(to, false)]
}

/** The words of its paragraph that it encloses now. */
export function markedPiece({ piece, tags }: Bookmark, now: string): [from: number, to: number] {
  if (piece) return movedPiece(piece, now)
  if (!tags) return [0, now.length]
  const { text } = tags
  const [from = 0, to = text.length] = tags.all.map(({ at }) => at)
  // Some programs mark a paragraph by a point at its start.
  return from < to ? movedPiece({ from, to, text }, now) : [0, now.length]
}

/** Around the same words once others stand before them in the same paragraph. `text` is all that was there, `joined` is from now on. */
export function behindOthers({ name, piece, tags }: Bookmark, text: string, joined: string, others: number): Bookmark {
  const rest = joined.slice(others)
  if (tags) {
    const placeNow = (at: number): number => others + movedPiece({ from: at, to: at, text: tags.text }, rest)[0]
    return { name, tags: { all: tags.all.map(tag => ({ ...tag, at: placeNow(tag.at) })), text: joined } }
  }
  const [from, to] = movedPiece(piece ?? { from: 0, to: text.length, text }, rest)
  return { name, piece: { from: others + from, to: others + to, text: joined } }
}

/** All bookmarks of a paragraph ask for the same, one after the other. */
let last: { before: string; after: string; changes: readonly WordChange[] } | undefined

function changesOf(before: string, after: string): readonly WordChange[] {
  if (last?.before !== before || last.after !== after) last = { before, after, changes: wordChanges(before, after) }
  return last.changes
}

/** Where somebody last wrote, as other programs note it. It stays there when the paragraph is copied. */
const LAST_EDIT = '_GoBack'

type ReadNames = Pick<ParagraphBlock, 'bookmarks' | 'hiddenBookmarks' | 'hiddenBookmarkSpans' | 'bookmarkSpans' | 'bookmarkTags' | 'runs'>

export const NO_BOOKMARKS: readonly Bookmark[] = []

export function readBookmarks(block: ReadNames): readonly Bookmark[] {
  const { bookmarks = [], hiddenBookmarks = [], hiddenBookmarkSpans = {}, bookmarkSpans = {}, bookmarkTags = [] } = block
  const names = [...bookmarks, ...hiddenBookmarks].filter(name => name !== LAST_EDIT)
  if (names.length === 0) return NO_BOOKMARKS
  const text = unitText(block.runs)
  return names.map(name => {
    const tags = bookmarkTags.filter(tag => tag.name === name)
    if (tags.length > 0) return { name, tags: { all: tags, text } }
    const span = ownEntry(hiddenBookmarkSpans, name) ?? ownEntry(bookmarkSpans, name)
    return { name, ...(span && (span[0] > 0 || span[1] < text.length) && { piece: { from: span[0], to: span[1], text } }) }
  })
}
