// Bookmarks go with their words: when a line is begun above them, when their paragraph is joined with the one before, and when it is moved.

import { Plugin } from 'prosemirror-state'
import type { Mapping } from 'prosemirror-transform'
import { textWay } from '../editing/text-way'
import { bookmarkPlaces, hasWords, type BookmarkPlace } from '../model/bookmarks'
import { withoutBookmark } from './bookmarks'

export function keepBookmarks(): Plugin {
  return new Plugin({
    appendTransaction(transactions, before, { doc, tr }) {
      const way = textWay(transactions)
      if (!way) return null
      const places = bookmarkPlaces(doc)
      for (const [name, place] of bookmarkPlaces(before.doc)) {
        const words = wordsNow(place, way)
        const known = places.get(name)
        if (words === undefined || known?.at === words - 1) continue
        const $words = doc.resolve(words)
        if (!$words.parent.isTextblock || known?.at === $words.before()) continue
        // A clause that is moved while changes are tracked is still there, too.
        if (known && hasWords(known.paragraph) && !hasWords($words.parent)) continue
        if (known) tr.setNodeAttribute(known.at, 'bookmarks', withoutBookmark(known.paragraph.attrs.bookmarks, name))
        const others = withoutBookmark(tr.doc.nodeAt($words.before())!.attrs.bookmarks, name)
        tr.setNodeAttribute($words.before(), 'bookmarks', [...others, place.bookmark])
      }
      return tr.docChanged ? tr : null
    },
  })
}

/** Nothing when neither the first letter of the paragraph is left nor the last. */
function wordsNow({ paragraph, at }: BookmarkPlace, way: Mapping): number | undefined {
  if (paragraph.content.size === 0) return undefined
  const first = way.mapResult(at + 1, 1)
  if (!first.deletedAfter) return first.pos
  const last = way.mapResult(at + paragraph.nodeSize - 1, -1)
  return last.deletedBefore ? undefined : last.pos
}
