// A model speaks of the document as it has read it. Since then clauses may have been added, which moves the numbers in references to others,
// or a party may have got another name: what it means is found all the same, and what was changed there stays.

import type { Node } from 'prosemirror-model'
import { loosely } from '../../../common'
import { movedPlace } from '../editing/moved-places'
import { liveText } from '../model/live-text'
import { placesOf } from '../proofread/corrections'
import { wordChanges, type WordChange } from '../records/word-changes'
import { NotFound, type FoundWords } from './find-words'
import { wordsIn, type ToldDocument } from './told-text'

/**
 * What is found in a document as it was told, where it is by now; in the next one where any of it is not found, or has become something
 * else.
 */
export function asTold(
  told: readonly ToldDocument[],
  document: ToldDocument,
  find: (document: ToldDocument) => readonly FoundWords[] | undefined,
): FoundWords[] | undefined {
  for (const earlier of told) {
    if (earlier.view.state.doc === document.view.state.doc) continue
    try {
      const found = find(earlier)?.map(one => carriedOver(earlier, document, one))
      if (found?.every(one => one !== undefined)) return found
    } catch (error) {
      if (!(error instanceof NotFound)) throw error
    }
  }
  return undefined
}

/** The node that stood there; nothing when it is gone. */
export function nodeSince(earlier: Node, now: Node, { node, at }: { node: Node; at: number }): { node: Node; at: number } | undefined {
  const [start, end] = [movedPlace(earlier, now, at, 1), movedPlace(earlier, now, at + node.nodeSize, -1)]
  if (start === undefined || end === undefined || end <= start) return undefined
  const moved = now.nodeAt(start)
  return moved?.type === node.type ? { node: moved, at: start } : undefined
}

function carriedOver(told: ToldDocument, document: ToldDocument, found: FoundWords): FoundWords | undefined {
  const since = nodeSince(told.view.state.doc, document.view.state.doc, found)
  if (!since?.node.isTextblock) return since && { ...found, ...since }
  const was = liveText(found.node, wordsIn(told.view.state.doc)).text
  const is = liveText(since.node, wordsIn(document.view.state.doc)).text
  if (was === is) return { ...found, ...since }
  const [start, ...others] = found.start === undefined ? placesOf(was, found.old) : [found.start]
  if (start === undefined || others.length > 0) return undefined
  const end = start + found.old.length
  const changes = wordChanges(was, is)
  const before = changes.filter(({ to }) => to <= start)
  const within = changes.filter(change => !before.includes(change) && change.from < end)
  if (within.some(({ from, to }) => from < start || to > end)) return undefined
  const own = within.map(({ from, to, text }) => ({ from: from - start, to: to - start, text }))
  const now = found.now && withBoth(found.old, own, wordChanges(found.old, found.now, wordingOf(found)))
  if (found.now && now === undefined) return undefined
  const moved = start + growthOf(before)
  return { ...found, ...since, start: moved, old: is.slice(moved, moved + found.old.length + growthOf(own)), now }
}

/** Which pieces of a text count as the same: typographic signs, and other blanks where a model has not seen them. */
export function wordingOf({ hasOtherBlanks }: Pick<FoundWords, 'hasOtherBlanks'>): (words: string) => string {
  return hasOtherBlanks ? words => loosely(words).replace(/^\s+$/, ' ') : loosely
}

function growthOf(changes: readonly WordChange[]): number {
  return changes.reduce((sum, { from, to, text }) => sum + text.length - (to - from), 0)
}

/** Where both change the same words the later wording holds. Nothing when it changes words in the middle of what has gone. */
function withBoth(old: string, earlier: readonly WordChange[], later: readonly WordChange[]): string | undefined {
  const kept = earlier.filter(
    one => !later.some(({ from, to, text }) => from <= one.from && to >= one.to && (to > from || text.includes(one.text.trim()))),
  )
  if (kept.some(one => later.some(({ from, to }) => from < one.to && one.from < to))) return undefined
  let text = ''
  let at = 0
  for (const change of [...kept, ...later].toSorted((one, other) => one.from - other.from || one.to - other.to)) {
    text += old.slice(at, change.from) + change.text
    at = change.to
  }
  return text + old.slice(at)
}
