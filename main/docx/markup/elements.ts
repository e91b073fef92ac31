// The elements of an XML text with their places and their kinship, for edits that copy everything they do not touch.

import { closePlace, type ElementPlace } from './element-place'
import { TagCursor } from './tag-cursor'

export interface ElementEntry extends ElementPlace {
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
        closePlace(entry, tags)
        entry.complete = true
        open = entry.parent
      } else if (!isPartial) break
      continue
    }
    const isEmpty = tags.kind === 'empty'
    const { name, start, end } = tags
    // Spreading a place here takes ten times as long, and a document has millions.
    entries.push({ name, start, openEnd: end, closeStart: end, end, parent: open, children: [], complete: isEmpty })
    entries[open]?.children.push(entries.length - 1)
    if (!isEmpty) open = entries.length - 1
  }
  return entries
}

export function childEntries(entries: readonly ElementEntry[], parent: ElementEntry): ElementEntry[] {
  return parent.children.map(index => entries[index]!)
}
