// Where pages may begin that nobody has laid out yet. Who goes to the end of a long document that has just opened, or to a word far down in
// it, sees that place at once and can write there: the layout moves the pages when it gets there.

import type { Node } from 'prosemirror-model'
import { isLongText } from './long-text'
import type { PagePlace } from './page-places'
import { isLong } from './tables/table-rows'

/** While no page is known that could tell. */
const LETTERS_OF_A_PAGE = 3000
/** What takes a line also with few letters or none. */
const LETTERS_OF_A_LINE = 80

/** So much more in one edit is not drawn before the layout has been there. */
const LETTERS_OF_LONG_EDIT = 10 * LETTERS_OF_A_PAGE

/** The same pages while none of the others has to be known for this place. */
export function withSupposedPages(doc: Node, starts: readonly PagePlace[], wanted: number): readonly PagePlace[] {
  const last = starts.at(-1)!.at
  if (wanted <= last) return starts
  const supposed = supposedPages(doc, last, doc.content.size, Math.round(last / starts.length))
  return supposed[0] && supposed[0].at <= wanted ? [...starts, ...supposed] : starts
}

/** What is pasted by the thousand paragraphs would else stand on one page, where all of it were real. */
export function withPagesInLongEdit(before: Node, doc: Node, starts: readonly PagePlace[]): readonly PagePlace[] {
  if (doc.content.size - before.content.size < LETTERS_OF_LONG_EDIT) return starts
  return starts.flatMap((start, index) => {
    const end = starts[index + 1]?.at ?? doc.content.size
    const isLongEdit = !start.laidOut && end - start.at > LETTERS_OF_LONG_EDIT
    return isLongEdit ? [start, ...supposedPages(doc, start.at, end, 0)] : start
  })
}

/** Between two places; `letters` are those that the known pages have. */
function supposedPages(doc: Node, start: number, end: number, letters: number): PagePlace[] {
  const lettersOfPage = Math.max(LETTERS_OF_A_PAGE, letters)
  const supposed: PagePlace[] = []
  let found = 0
  const add = (at: number, size: number): void => {
    if (at <= start || at >= end) return
    if (found >= lettersOfPage) {
      supposed.push({ at, isForced: false })
      found = 0
    }
    found += Math.max(size, LETTERS_OF_A_LINE)
  }
  doc.forEach((block, at) => {
    if (at + block.nodeSize <= start || at >= end) return
    const inside = (from: number): number => (from === 0 ? at : at + 1 + from)
    if (isLongText(block)) for (let from = 0; from < block.content.size; from += lettersOfPage) add(inside(from), lettersOfPage)
    else if (block.type.name === 'table' && isLong(block)) block.forEach((row, rowAt) => add(inside(rowAt), row.nodeSize))
    else add(at, block.nodeSize)
  })
  return supposed
}
