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

/** The same pages while none of the others has to be known for this place. */
export function withSupposedPages(doc: Node, starts: readonly PagePlace[], wanted: number): readonly PagePlace[] {
  const last = starts.at(-1)!.at
  if (wanted <= last) return starts
  const lettersOfPage = Math.max(LETTERS_OF_A_PAGE, Math.round(last / starts.length))
  const supposed: PagePlace[] = []
  let letters = 0
  const add = (at: number, size: number): void => {
    if (at <= last) return
    if (letters >= lettersOfPage) {
      supposed.push({ at, isForced: false })
      letters = 0
    }
    letters += Math.max(size, LETTERS_OF_A_LINE)
  }
  doc.forEach((block, at) => {
    if (at + block.nodeSize <= last) return
    const inside = (from: number): number => (from === 0 ? at : at + 1 + from)
    if (isLongText(block)) for (let from = 0; from < block.content.size; from += lettersOfPage) add(inside(from), lettersOfPage)
    else if (block.type.name === 'table' && isLong(block)) block.forEach((row, rowAt) => add(inside(rowAt), row.nodeSize))
    else add(at, block.nodeSize)
  })
  return supposed[0] && supposed[0].at <= wanted ? [...starts, ...supposed] : starts
}
