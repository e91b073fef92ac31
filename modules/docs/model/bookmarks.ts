// Where the bookmarks of a document are.

import type { Node } from 'prosemirror-model'
import { NO_BOOKMARKS, type Bookmark } from '../records/bookmarks'
import { isDeleted } from './live-text'
import { inNestedBlocks, oncePerNode } from './once-per-node'

export interface BookmarkPlace {
  bookmark: Bookmark
  paragraph: Node
  /** Before the paragraph. */
  at: number
}

const allPlaces = inNestedBlocks((paragraph, at): readonly BookmarkPlace[] =>
  ((paragraph.attrs.bookmarks ?? NO_BOOKMARKS) as readonly Bookmark[]).map(bookmark => ({ bookmark, paragraph, at })),
)

/** By their names. Of the paragraphs that one was split into, or moved to under change tracking, the first with words has the bookmark. */
export const bookmarkPlaces = oncePerNode((doc): ReadonlyMap<string, BookmarkPlace> => {
  const places = new Map<string, BookmarkPlace>()
  for (const place of allPlaces(doc)) {
    const known = places.get(place.bookmark.name)
    const isBetter = known && !hasWords(known.paragraph) && hasWords(place.paragraph)
    if (!known || isBetter) places.set(place.bookmark.name, place)
  }
  return places
})

/** That are not deleted. */
export function hasWords(paragraph: Node): boolean {
  return paragraph.children.some(node => !isDeleted(node))
}
