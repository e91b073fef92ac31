// Headings that the document itself names: by its tags, or by bookmarks that say what stands on their pages.

import { groupedBy } from '../../../../common'
import type { Bookmark } from '../reading'
import type { IrPage, IrTextBlock } from '../records'
import { lineText } from '../text'

const MOST_LINES = 3
const MOST_LEVELS = 6
/** Bookmarks may leave out the number of a heading, such as "12.3.4". */
const MOST_NUMBER = 8
const LEAST_TITLE = 3

/** Changes the pages. */
export function nameHeadings(pages: readonly IrPage[], bookmarks: readonly Bookmark[]): void {
  const texts = new Map(pages.map(page => [page.index, page.blocks.filter(isText)]))
  let areTagged = false
  for (const text of [...texts.values()].flat()) {
    const level = text.lines[0]?.tag?.headingLevel
    if (level === undefined) continue
    text.headingLevel = level
    areTagged = true
  }
  if (areTagged) return
  for (const [pageIndex, own] of groupedBy(bookmarks, bookmark => bookmark.pageIndex)) {
    const left = (texts.get(pageIndex) ?? []).filter(({ lines, tocEntry }) => lines.length <= MOST_LINES && !tocEntry)
    for (const { title, level } of own) {
      const at = left.findIndex(text => isTitled(text, keyOf(title)))
      if (at >= 0) left.splice(at, 1)[0]!.headingLevel = Math.min(level, MOST_LEVELS)
    }
  }
}

function isText(block: IrPage['blocks'][number]): block is IrTextBlock {
  return block.kind === 'text'
}

function isTitled({ lines, list }: IrTextBlock, title: string): boolean {
  const text = keyOf((list?.marker ?? '') + lines.map(lineText).join(''))
  return text === title || (title.length >= LEAST_TITLE && text.endsWith(title) && text.length - title.length <= MOST_NUMBER)
}

function keyOf(text: string): string {
  return text.normalize('NFKC').replaceAll(/[\s\p{C}]/gu, '')
}
