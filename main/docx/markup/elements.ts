// The elements of an XML text with their places and their kinship, for edits that copy everything they do not touch.

import { TagCursor } from './tag-cursor'

export interface ElementEntry {
  name: string
  start: number
  /** Just after the start tag. */
  openEnd: number
  /** Where the end tag begins; for an empty tag, and for an element that never ends, the same as `openEnd`. */
  closeStart: number
  end: number
  /** Index of the enclosing entry, -1 at the top. */
  parent: number
  children: number[]
  /** The element was closed, or written as an empty tag. */
  complete: boolean
}

/**
 * Lists the elements in the order of their start tags. An end tag closes the innermost open element whatever its name; one
 * that closes nothing ends the list, unless the text is known to be a piece of a larger one (`isPartial`).
 */
export function scan(xml: string, isPartial = false): ElementEntry[] {
  const entries: ElementEntry[] = []
  const tags = new TagCursor(xml)
  let open = -1
  while (tags.next()) {
    if (tags.kind === 'close') {
      const entry = entries[open]
      if (entry) {
        entry.closeStart = tags.start
        entry.end = tags.end
        entry.complete = true
        open = entry.parent
      } else if (!isPartial) break
      continue
    }
    const isEmpty = tags.kind === 'empty'
    const { start, end } = tags
    entries.push({ name: tags.name, start, openEnd: end, closeStart: end, end, parent: open, children: [], complete: isEmpty })
    entries[open]?.children.push(entries.length - 1)
    if (!isEmpty) open = entries.length - 1
  }
  return entries
}

export function childEntries(entries: readonly ElementEntry[], parent: ElementEntry): ElementEntry[] {
  return parent.children.map(index => entries[index]!)
}
