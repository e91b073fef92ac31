// Drawings are numbered, and some programs take a document for damaged in which a number stands twice. A copied drawing brings that of
// the first along.

import { applySplices } from '../../../office-graphics/xml'
import { findElements, readAttr, setAttrs, startTags } from '../../../office-graphics/markup'

export interface WrittenElement {
  xml: string
  /** What it is in the opened document. */
  before?: string
}

/** What an element had before stays, also where the opened document has a number twice. */
export function withOwnDrawingIds(elements: readonly WrittenElement[], newId: () => number): string[] {
  const own = elements.map(({ xml, before }) => {
    const old = new Set(idsIn(before))
    return new Set(idsIn(xml).filter(id => old.has(id)))
  })
  const taken = new Set(own.flatMap(ids => [...ids]))
  return elements.map(({ xml }, position) => {
    if (!xml.includes(DRAWING)) return xml
    const splices = findElements(xml, DRAWING).flatMap(({ from, to }) => {
      const id = readAttr(xml.slice(from, to), 'id')
      if (own[position]!.has(id)) return []
      if (taken.has(id)) return [{ from, to, insert: setAttrs(xml.slice(from, to), { id: newId() }) }]
      taken.add(id)
      return []
    })
    return applySplices(xml, splices)
  })
}

const DRAWING = 'wp:docPr'

function idsIn(xml = ''): (string | undefined)[] {
  return xml.includes(DRAWING) ? startTags(xml, DRAWING).map(tag => readAttr(tag, 'id')) : []
}
