// Numbers that each version has for its drawings, bookmarks and controls.

import { rawAttr, setAttrs } from '../../office-graphics/markup'
import { earlierBookmarkName } from '../parts/bookmarks'

/** The largest of numbers as text; what is none counts as 0. */
export function largestOf(numbers: Iterable<string | undefined>): number {
  let largest = 0
  for (const number of numbers) largest = Math.max(largest, Number(number) || 0)
  return largest
}

/** Numbers that a program gives to its drawings say nothing about them. */
export function withoutOwnNumbers(xml: string): string {
  if (!/<wp:|<v:/.test(xml)) return xml
  return xml
    .replace(/<(?:wp:docPr|pic:cNvPr|wps:cNvPr)\s[^<>]*>/g, tag => setAttrs(tag, { id: null, name: null }))
    .replace(/<(?:wp:inline|wp:anchor|v:\w+|o:OLEObject)\s[^<>]*>/g, tag =>
      setAttrs(tag, {
        id: null,
        'o:spid': null,
        'o:gfxdata': null,
        'wp14:anchorId': null,
        'wp14:editId': null,
        ShapeID: null,
        ObjectID: null,
      }),
    )
}

/**
 * Bookmarks stay that lie in the text as a whole, under another name where somebody else has theirs; comments go, since nothing tracks
 * them, and so do the numbers of controls (`w:id`), which need none.
 */
export function withNewNumbers(xml: string, taken: ReadonlySet<string | undefined>, newNumber: () => number): string {
  const plain = xml.replace(/<w:(?:comment(?:RangeStart|RangeEnd|Reference)|id)\s[^<>]*\/>/g, '')
  const marks = new Map<string | undefined, { number: number; name: string }>()
  for (const [tag] of plain.matchAll(/<w:bookmarkStart\s[^<>]*>/g)) {
    const [id, own = ''] = ['w:id', 'w:name'].map(name => rawAttr(tag, name))
    const name = taken.has(own) ? earlierBookmarkName(own) : own
    if (name && plain.includes(`<w:bookmarkEnd w:id="${id}"`)) marks.set(id, { number: newNumber(), name })
  }
  return plain
    .replace(/<w:bookmark(?:Start|End)\s[^<>]*\/>/g, tag => {
      const mark = marks.get(rawAttr(tag, 'w:id'))
      if (!mark) return ''
      return setAttrs(tag, { 'w:id': mark.number, ...(tag.startsWith('<w:bookmarkStart') && { 'w:name': mark.name }) })
    })
    .replace(/<wp:docPr\s[^<>]*>/g, tag => setAttrs(tag, { id: newNumber() }))
}
