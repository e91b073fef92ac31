// The outline repeats the headings of the pages. When one of them changes, nobody may read there what it said.

import type { PDFDocument, PDFObject } from '@pdfme/pdf-lib'
import type { EditedContent } from './edit-content'
import { renameBookmarks } from './pages'

export function followHeadings(doc: PDFDocument, { texts, words }: Pick<EditedContent, 'texts' | 'words'>): void {
  const changed = texts.filter(({ oldText, newText, translate }) => oldText !== newText && !translate)
  if (changed.length === 0) return
  const places = new Map(doc.getPages().map(({ ref }, place): [PDFObject, number] => [ref, place]))
  renameBookmarks(doc, (title, page) => {
    const place = places.get(page)
    const [wasThere, isThere] = words.map(pages => lettersOf(pages.get(place!) ?? '').includes(lettersOf(title)))
    if (!wasThere || isThere) return title
    const own = changed.filter(({ pageIndex }) => pageIndex === place)
    return own.reduce((named, { oldText, newText }) => titleAfter(named, inOneLine(oldText), inOneLine(newText)), title)
  })
}

/** The heading may be longer than its line, and the line longer than the heading: some have their number, or the clause itself, beside them. */
function titleAfter(title: string, line: string, newLine: string): string {
  const heading = inOneLine(title)
  if (line === '' || heading === '') return title
  const at = placeIn(heading, line)
  if (at >= 0) return inOneLine(heading.slice(0, at) + newLine + heading.slice(at + line.length))
  const from = placeIn(line, heading)
  const behind = line.length - from - heading.length
  const isInside = from >= 0 && line.slice(0, from) === newLine.slice(0, from) && newLine.endsWith(line.slice(line.length - behind))
  return isInside && newLine.length >= from + behind ? inOneLine(newLine.slice(from, newLine.length - behind)) : title
}

/** Capitals may be those of the font. */
function placeIn(text: string, part: string): number {
  return text.toLowerCase().indexOf(part.toLowerCase())
}

function inOneLine(text: string): string {
  return text.replaceAll(/\s+/g, ' ').trim()
}

function lettersOf(text: string): string {
  return text.replaceAll(/\s/g, '').toLowerCase()
}
