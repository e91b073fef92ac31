// "____, __/__/20__" is to be filled in by hand, and "3*50*2" is a product: no words of them are bold or italic.

import type { MarkdownIt, StateInline } from 'markdown-it'

/** Nobody emphasises with so many. */
const LONG_LINE = 4
/** There are no words beside such a line, or another one stands there. */
const BEFORE_LINE = /(?:^|[\s([{/€$£]|_[.,:/–—-]+)$/
const BEHIND_LINE = /^(?:$|[\s)\]},;:!?%/]|[.–—-]+(?:[\s_]|$))/
const PRODUCT = /^\d\*\d/
/** How far the signs beside it may reach. */
const BESIDE = 4

export function plainSigns(markdown: MarkdownIt): void {
  markdown.inline.ruler.before('emphasis', 'plain_signs', (state: StateInline, silent) => {
    const length = silent ? 0 : plainSignsAt(state.src, state.pos)
    state.pending += state.src.slice(state.pos, state.pos + length)
    state.pos += length
    return length > 0
  })
}

/** How many signs there mean no emphasis. */
export function plainSignsAt(text: string, at: number): number {
  if (text[at] === '*') return PRODUCT.test(text.slice(Math.max(0, at - 1), at + 2)) ? 1 : 0
  if (text[at] !== '_') return 0
  let end = at + 1
  while (text[end] === '_') end++
  const isLine =
    end - at >= LONG_LINE || (BEFORE_LINE.test(text.slice(Math.max(0, at - BESIDE), at)) && BEHIND_LINE.test(text.slice(end, end + BESIDE)))
  return isLine ? end - at : 0
}
