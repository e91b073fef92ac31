// Bookmarks whose end was deleted with the text that it stood in. Without one, other programs drop the bookmark, and what refers to it
// shows an error.

import { applySplices, type Splice } from '../../../office-graphics/xml'
import { TagCursor, element, readAttr, startTags } from '../../../office-graphics/markup'

/** They end with the paragraph that they begin in. */
export function withBookmarkEnds(xml: string): string {
  const idsOf = (name: string): (string | undefined)[] => startTags(xml, name).map(tag => readAttr(tag, 'w:id'))
  const lost = new Set(idsOf('w:bookmarkStart'))
  for (const id of idsOf('w:bookmarkEnd')) lost.delete(id)
  if (lost.size === 0) return xml
  const splices: Splice[] = []
  const paragraphs: string[][] = []
  const tags = new TagCursor(xml)
  while (tags.next()) {
    const { name, kind, from } = tags
    if (name === 'w:p' && kind === 'open') paragraphs.push([])
    else if (name === 'w:p' && kind === 'close') {
      const insert = paragraphs.pop()?.join('')
      if (insert) splices.push({ from, to: from, insert })
    } else if (name === 'w:bookmarkStart') {
      const id = readAttr(tags.text, 'w:id')
      if (lost.delete(id)) paragraphs.at(-1)?.push(element('w:bookmarkEnd', { 'w:id': id }))
    }
  }
  return applySplices(xml, splices)
}
