// Which pages are in sight, and which of their neighbours are real elements with them.

import type { Node } from 'prosemirror-model'
import type { EditorState } from 'prosemirror-state'
import { bodyOf } from '../model/stories'
import { isLongText } from './long-text'
import { isInCells } from './page-places'
import { pagesOf } from './pages'
import type { PlacedFrame } from './placed-pages'
import { isLong } from './tables/table-rows'

export function visiblePages(canvas: HTMLElement, frames: readonly PlacedFrame[], zoom: number): [from: number, to: number] {
  const from = canvas.scrollTop / zoom
  const to = (canvas.scrollTop + canvas.clientHeight) / zoom
  const lowest = frames.findLast(page => page.top <= from)?.top
  const first = frames.findIndex(page => page.top === lowest)
  const last = frames.findLastIndex(page => page.top < to)
  return [Math.max(0, first), Math.max(0, last)]
}

/** One page more on each side, and from there up to one that does not begin within a paragraph. */
export function nearPages(
  state: EditorState,
  [from, to]: readonly [number, number],
  starts = pagesOf(state).starts,
): readonly [number, number] {
  let first = Math.max(0, Math.min(from, starts.length) - 1)
  while (first > 0 && isInsideBlock(bodyOf(state.doc), starts[first]!.at)) first--
  return [first, Math.min(starts.length, to + 2)]
}

/** Such a page cannot be the first near one: what is before it in its paragraph or its table is there as well. */
function isInsideBlock(doc: Node, at: number): boolean {
  const { parent, depth } = doc.resolve(at)
  return depth > 1 || (depth === 1 && (!(parent.isTextblock ? isLongText(parent) : isLong(parent)) || isInCells(doc, { at })))
}
