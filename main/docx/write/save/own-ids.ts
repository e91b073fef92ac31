// Drawings, content controls and embedded objects have ids. Some programs take a document for damaged in which one stands twice, and open
// the wrong object. A copy brings that of the first along.

import { applySplices } from '../../../office-graphics/xml'
import { findElements, firstTagAttr, readAttr, setAttrs } from '../../../office-graphics/markup'

export interface WrittenElement {
  xml: string
  /** What it is in the opened document. */
  before?: string
}

interface Kind {
  name: string
  idOf: (element: string) => string | undefined
  withId: (element: string, id: number) => string
}

const KINDS: readonly Kind[] = [
  { name: 'wp:docPr', idOf: drawing => readAttr(drawing, 'id'), withId: (drawing, id) => setAttrs(drawing, { id }) },
  // Only content controls have such an element.
  { name: 'w:id', idOf: control => readAttr(control, 'w:val'), withId: (control, id) => setAttrs(control, { 'w:val': id }) },
  { name: 'w:object', idOf: shapeOf, withId: withShape },
]

/** What an element had before stays, also where the opened document has an id twice. */
export function withOwnIds(elements: readonly WrittenElement[], newId: () => number): string[] {
  return KINDS.reduce(
    (texts, kind) =>
      withOwnIdsOf(
        kind,
        texts.map((xml, position) => ({ xml, before: elements[position]!.before })),
        newId,
      ),
    elements.map(({ xml }) => xml),
  )
}

function withOwnIdsOf(kind: Kind, elements: readonly WrittenElement[], newId: () => number): string[] {
  const own = elements.map(({ xml, before }) => {
    const old = new Set(idsIn(kind, before))
    return new Set(idsIn(kind, xml).filter(id => old.has(id)))
  })
  const taken = new Set(own.flatMap(ids => [...ids]))
  return elements.map(({ xml }, position) => {
    const splices = findElements(xml, kind.name).flatMap(({ from, to }) => {
      const element = xml.slice(from, to)
      const id = kind.idOf(element)
      if (id === undefined || own[position]!.has(id)) return []
      if (taken.has(id)) return [{ from, to, insert: kind.withId(element, newId()) }]
      taken.add(id)
      return []
    })
    return splices.length > 0 ? applySplices(xml, splices) : xml
  })
}

function idsIn({ name, idOf }: Kind, xml = ''): string[] {
  return findElements(xml, name).flatMap(({ from, to }) => idOf(xml.slice(from, to)) ?? [])
}

/** The object names the shape that shows it. */
function shapeOf(object: string): string | undefined {
  return firstTagAttr(object, 'o:OLEObject', 'ShapeID')
}

function withShape(object: string, id: number): string {
  const numbered = object.replaceAll(`"${shapeOf(object)}"`, `"_x0000_i${id}"`)
  return numbered.replace(/(?<=<o:OLEObject\s[^<>]*ObjectID=")[^"]*/, `_${id}`)
}
