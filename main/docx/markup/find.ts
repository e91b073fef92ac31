// Elements of one name, wherever they stand in a text.

import { TagCursor } from './tag-cursor'

export interface FoundElement {
  start: number
  openEnd: number
  /** The same as `end` for an empty tag. */
  closeStart: number
  end: number
}

/** The outermost elements of that name, in document order. One that never ends is left out. */
export function findElements(xml: string, name: string): FoundElement[] {
  const found: FoundElement[] = []
  if (!xml.includes(`<${name}`)) return found
  const tags = new TagCursor(xml)
  let depth = 0
  let start = 0
  let openEnd = 0
  while (tags.next()) {
    if (!xml.startsWith(name, tags.start + (tags.kind === 'close' ? 2 : 1)) || tags.name !== name) continue
    if (tags.kind === 'close') {
      if (depth > 0 && --depth === 0) found.push({ start, openEnd, closeStart: tags.start, end: tags.end })
      continue
    }
    if (depth === 0) {
      start = tags.start
      openEnd = tags.end
      if (tags.kind === 'empty') found.push({ start, openEnd, closeStart: openEnd, end: openEnd })
    }
    if (tags.kind === 'open') depth++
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
