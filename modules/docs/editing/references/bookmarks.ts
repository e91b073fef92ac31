// Bookmarks with names that people give them.

import type { Command } from 'prosemirror-state'
import { bookmarkPlaces } from '../../model/bookmarks'
import type { Bookmark } from '../../records/bookmarks'
import { pieceAt } from './targets'

const MOST_LETTERS = 40

/** As the format wants it: letters, digits and underlines, and first a letter. Empty when nothing is left. */
export function bookmarkName(text: string): string {
  return text
    .trim()
    .replaceAll(/[^\p{L}\p{M}\p{N}]+/gu, '_')
    .replace(/^[^\p{L}]+/u, '')
    .slice(0, MOST_LETTERS)
}

/** On the selected text, as far as it lies in one paragraph, or on the paragraph at the cursor. One of the same name moves here. */
export function addBookmark(name: string): Command {
  return (state, dispatch) => {
    const { $from, $to, empty } = state.selection
    if (!$from.parent.isTextblock || $from.parent.attrs.isLocked) return false
    const { tr } = state
    const old = bookmarkPlaces(state.doc).get(name)
    if (old) tr.setNodeAttribute(old.at, 'bookmarks', withoutBookmark(old.paragraph.attrs.bookmarks, name))
    const to = $to.sameParent($from) ? $to.parentOffset : $from.parent.content.size
    const bookmark: Bookmark = { name, ...(!empty && { piece: pieceAt($from.parent, $from.parentOffset, to) }) }
    const at = $from.before()
    dispatch?.(tr.setNodeAttribute(at, 'bookmarks', [...(tr.doc.nodeAt(at)!.attrs.bookmarks as readonly Bookmark[]), bookmark]))
    return true
  }
}

export function deleteBookmark(name: string): Command {
  return (state, dispatch) => {
    const place = bookmarkPlaces(state.doc).get(name)
    if (!place) return false
    dispatch?.(state.tr.setNodeAttribute(place.at, 'bookmarks', withoutBookmark(place.paragraph.attrs.bookmarks, name)))
    return true
  }
}

export function withoutBookmark(bookmarks: readonly Bookmark[], name: string): readonly Bookmark[] {
  return bookmarks.filter(one => one.name !== name)
}
