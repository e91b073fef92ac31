// Which header, footer or note the cursor is in, in words.

import type { TextParams } from '../../../common'
import { numberedNote } from '../layout/numbers/note-numbers'
import type { DocsEditor } from '../editing/editor'
import { storyAt, storyKind } from '../model/stories'
import type { DocsKey } from '../strings'

/**
 * The name is the key of a text, and the params fill its gaps.
 */
export interface StoryHere {
  kind: 'header' | 'footer' | 'note'
  name: DocsKey
  params: TextParams
}

/** Nothing in the text. */
export function storyHere({ view: { state }, paged }: DocsEditor): StoryHere | undefined {
  // The moving end of the selection decides, not where it began.
  const key = storyAt(state.selection.$head)?.key
  if (!key) return undefined
  const story = storyKind(key)
  if (story === 'box') return { kind: 'note', name: 'textBox', params: {} }
  if (story !== 'header') {
    // A note without a number gets an empty one.
    return { kind: 'note', name: `${story}Number`, params: { number: numberedNote(state.doc, key)?.number ?? '' } }
  }
  const kind = paged.liveKind()
  const pages = paged.pagesWith(key)
  // With no pages known, both ends fall back to 1.
  const [from = 1, to = from] = [pages[0], pages.at(-1)]
  if (pages.length < 2) return { kind, name: `${kind}OnPage`, params: { page: from } }
  // Pages 2, 4, 6 each lie two apart and start even, so they read as even pages; 1, 2, 3 become a
  // range from 1 to 3.
  const isAlternate = pages.every((page, index) => index === 0 || page === pages[index - 1]! + 2)
  if (isAlternate) return { kind, name: from % 2 === 0 ? `${kind}OnEven` : `${kind}OnOdd`, params: {} }
  return { kind, name: `${kind}OnPages`, params: { from, to } }
}
