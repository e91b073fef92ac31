// Bookmarks go with their words: when a line is begun above them, when their paragraph is joined with the one before, and when it is moved.

import type { Fragment, Node } from 'prosemirror-model'
import { Plugin, PluginKey, type EditorState } from 'prosemirror-state'
import type { Mapping } from 'prosemirror-transform'
import { textWay, wayOf } from '../text-way'
import { bookmarkPlaces, hasWords, type BookmarkPlace } from '../../model/bookmarks'
import { behindOthers, unitText, type Bookmark } from '../../records/bookmarks'
import { runsOf } from '../../records/runs'
import { withoutBookmark } from './bookmarks'

/** By the name of the bookmark, where the words begin that it has had since before somebody wrote in front of them. */
type FirstWords = ReadonlyMap<string, number>

const key = new PluginKey<FirstWords>('bookmarks')

export function keepBookmarks(): Plugin {
  return new Plugin<FirstWords>({
    key,
    state: {
      init: () => new Map(),
      apply: (tr, known, before, after) => {
        if (!tr.docChanged) return known
        return firstWords(known, wayOf(tr), before, after, (tr.getMeta(key) as FirstWords | undefined) ?? new Map())
      },
    },
    appendTransaction(transactions, before, { doc, tr }) {
      const way = textWay(transactions)
      if (!way) return null
      const places = bookmarkPlaces(doc)
      const firsts = key.getState(before)!
      const moved = new Map<string, number>()
      for (const [name, place] of bookmarkPlaces(before.doc)) {
        const words = wordsNow(place, firsts.get(name) ?? place.at + 1, way)
        const known = places.get(name)
        if (words === undefined || known?.at === words - 1) continue
        const $words = doc.resolve(words)
        if (!$words.parent.isTextblock || known?.at === $words.before()) continue
        // A clause that is moved while changes are tracked is still there, too.
        if (known && hasWords(known.paragraph) && !hasWords($words.parent)) continue
        // A clause may have several.
        const othersAt = (paragraph: number) => withoutBookmark(tr.doc.nodeAt(paragraph)!.attrs.bookmarks, name)
        if (known) tr.setNodeAttribute(known.at, 'bookmarks', othersAt(known.at))
        const first = way.map(firsts.get(name) ?? place.at + 1, 1)
        const bookmark = behindWords(place, $words.parent, Math.min(words, first) - $words.start())
        tr.setNodeAttribute($words.before(), 'bookmarks', [...othersAt($words.before()), bookmark])
        moved.set(name, words)
      }
      return tr.docChanged ? tr.setMeta(key, moved) : null
    },
  })
}

/** What stood there before its paragraph came is none of its words. */
function behindWords({ bookmark, paragraph }: BookmarkPlace, now: Node, offset: number): Bookmark {
  const textOf = (content: Fragment): string => unitText(runsOf(content))
  const others = offset > 0 ? textOf(now.content.cut(0, offset)).length : 0
  return others > 0 ? behindOthers(bookmark, textOf(paragraph.content), textOf(now.content), others) : bookmark
}

/** Nothing when neither the first letter that belongs to it is left nor the last of its paragraph. */
function wordsNow({ paragraph, at }: BookmarkPlace, first: number, way: Mapping): number | undefined {
  if (paragraph.content.size === 0) return undefined
  const start = way.mapResult(first, 1)
  if (!start.deletedAfter) return start.pos
  const end = way.mapResult(at + paragraph.nodeSize - 1, -1)
  return end.deletedBefore ? undefined : end.pos
}

/** `moved` are those that have just come to other paragraphs. */
function firstWords(known: FirstWords, way: Mapping, before: EditorState, { doc }: EditorState, moved: FirstWords): FirstWords {
  const old = bookmarkPlaces(before.doc)
  const found = new Map<string, number>()
  for (const [name, { paragraph, at }] of bookmarkPlaces(doc)) {
    const last = old.get(name)
    const first = known.get(name)
    const here = moved.get(name)
    // Nobody has written here.
    if (here === undefined && (!last || (first === undefined && last.paragraph === paragraph))) continue
    const now = here ?? (last!.paragraph === paragraph ? at + first! - last!.at : way.map(first ?? last!.at + 1, 1))
    if (now > at + 1 && now < at + paragraph.nodeSize - 1) found.set(name, now)
  }
  return found.size === 0 && known.size === 0 ? known : found
}
