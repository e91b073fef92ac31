// The bookmarks of a document, as programs list them beside its pages.

import { readUtf16, type Pdfium } from '../../pdfium'

export interface Bookmark {
  title: string
  /** From 1 for the outermost. */
  level: number
  /** From 0. */
  pageIndex: number
}

const MOST_BOOKMARKS = 20_000

/** In their order, without those that lead nowhere. */
export function readBookmarks(pdfium: Pdfium, doc: number): Bookmark[] {
  const found: Bookmark[] = []
  // In a damaged file they may hold each other.
  const seen = new Set<number>()
  const open = [{ bookmark: pdfium.FPDFBookmark_GetFirstChild(doc, 0), level: 1 }]
  while (open.length > 0 && seen.size < MOST_BOOKMARKS) {
    const { bookmark, level } = open.pop()!
    if (bookmark === 0 || seen.has(bookmark)) continue
    seen.add(bookmark)
    const title = readUtf16(pdfium, (buffer, size) => pdfium.FPDFBookmark_GetTitle(bookmark, buffer, size))
    const dest = pdfium.FPDFBookmark_GetDest(doc, bookmark)
    const pageIndex = dest === 0 ? -1 : pdfium.FPDFDest_GetDestPageIndex(doc, dest)
    if (pageIndex >= 0) found.push({ title, level, pageIndex })
    open.push({ bookmark: pdfium.FPDFBookmark_GetNextSibling(doc, bookmark), level })
    open.push({ bookmark: pdfium.FPDFBookmark_GetFirstChild(doc, bookmark), level: level + 1 })
  }
  return found
}
