// Elements of one name, wherever they stand in a text.

import { closePlace, placeOf, type ElementPlace } from './element-place'
import { TagCursor } from './tag-cursor'

/** The outermost elements of that name, in document order. One that never ends is left out. */
export function findElements(xml: string, name: string): ElementPlace[] {
  const found: ElementPlace[] = []
  if (!xml.includes(`<${name}`)) return found
  const tags = new TagCursor(xml)
  let outermost: ElementPlace | undefined
  let depth = 0
  while (tags.next()) {
    if (!xml.startsWith(name, tags.start + (tags.kind === 'close' ? 2 : 1)) || tags.name !== name) continue
    if (tags.kind === 'open') {
      if (depth++ === 0) outermost = placeOf(tags)
    } else if (tags.kind === 'empty') {
      if (depth === 0) found.push(placeOf(tags))
    } else if (depth > 0 && --depth === 0) {
      closePlace(outermost!, tags)
      found.push(outermost!)
    }
  }
  return found
}

export function elementsOf(xml: string, name: string): string[] {
  return findElements(xml, name).map(({ start, end }) => xml.slice(start, end))
}

export function firstElement(xml: string, name: string): string | undefined {
  return elementsOf(xml, name)[0]
}

/** The first element of that name passed through `edit`; without one the text stays. */
export function editFirst(xml: string, name: string, edit: (element: string) => string): string {
  const [found] = findElements(xml, name)
  return found ? xml.slice(0, found.start) + edit(xml.slice(found.start, found.end)) + xml.slice(found.end) : xml
}
