// A paragraph that goes on over many pages, or consists of thousands of pieces. Only its text on near pages is displayed, or each key would
// have the browser lay out all of it.

import type { Node } from 'prosemirror-model'
import { Decoration } from 'prosemirror-view'
import type { Range } from './touched-range'

const MANY_LETTERS = 30_000
const MANY_PIECES = 2_000
/** More than fits on a page, as a rule. Tabs, breaks and short texts take more room and work than letters. */
const LETTERS_OF_A_PAGE = 10_000
const PIECES_OF_A_PAGE = 500

/** Pages may come near one by one within it, as in a long table. */
export function isLongText(block: Node): boolean {
  return block.isTextblock && (block.content.size > MANY_LETTERS || block.childCount > MANY_PIECES)
}

/** How many letters to begin with when a page is to be filled from there on. */
export function lettersOfPage(paragraph: Node, from: number): number {
  const { index, offset } = paragraph.childAfter(from)
  let to = offset
  for (let at = index; at < paragraph.childCount && at < index + PIECES_OF_A_PAGE && to < from + LETTERS_OF_A_PAGE;) {
    to += paragraph.child(at++).nodeSize
  }
  return Math.min(to - from, LETTERS_OF_A_PAGE)
}

let hidesElements = false

/** Such a rule costs a little at every change of the page, so it comes with the first long text. */
function hideEmptyElements(): void {
  if (hidesElements) return
  hidesElements = true
  const rules = new CSSStyleSheet()
  rules.replaceSync('.text > p > :has(> .far:only-child) { display: none }')
  document.adoptedStyleSheets.push(rules)
}

/** Hides what stands before and behind the near text, both as places in the paragraph's content, which begins at `start`. */
export function hideFarText(paragraph: Node, start: number, { from, to }: Range): Decoration[] {
  hideEmptyElements()
  const { size } = paragraph.content
  const decorations: Decoration[] = []
  const add = (first: number, last: number, attrs: Record<string, string>): void => {
    if (first < last) decorations.push(Decoration.inline(start + first, start + last, attrs))
  }
  add(0, from, { class: 'far' })
  add(to, size, { class: 'far' })
  // Elements around nothing but hidden text are hidden, too. Text that is shown in part has to be an element to be told from nothing.
  const [first, last] = [paragraph.childAfter(from), paragraph.childBefore(to)]
  if (from > first.offset) add(from, Math.min(to, first.offset + (first.node?.nodeSize ?? 0)), { 'data-near': '' })
  if (last.node && to < last.offset + last.node.nodeSize) add(Math.max(from, last.offset), to, { 'data-near': '' })
  return decorations
}
