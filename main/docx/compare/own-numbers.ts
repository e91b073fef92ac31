// Numbers that each version has for its drawings, bookmarks and controls.

import { rawAttr, setAttrs } from '../../office-graphics/markup'

/** Of numbers as text; what is none counts as 0. */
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
 * Of bookmarks those stay that nobody else has and that lie in the text as a whole; comments go, since nothing tracks them, and so do the
 * numbers of controls (`w:id`), which need none.
 */
export function withNewNumbers(xml: string, taken: ReadonlySet<string | undefined>, newNumber: () => number): string {
  const plain = xml.replace(/<w:(?:comment(?:RangeStart|RangeEnd|Reference)|id)\s[^<>]*\/>/g, '')
  const numbers = new Map<string | undefined, number>()
  for (const [tag] of plain.matchAll(/<w:bookmarkStart\s[^<>]*>/g)) {
    const id = rawAttr(tag, 'w:id')
    if (!taken.has(rawAttr(tag, 'w:name')) && plain.includes(`<w:bookmarkEnd w:id="${id}"`)) numbers.set(id, newNumber())
  }
  return plain
    .replace(/<w:bookmark(?:Start|End)\s[^<>]*\/>/g, tag => {
      const number = numbers.get(rawAttr(tag, 'w:id'))
      return number === undefined ? '' : setAttrs(tag, { 'w:id': number })
    })
    .replace(/<wp:docPr\s[^<>]*>/g, tag => setAttrs(tag, { id: newNumber() }))
}
