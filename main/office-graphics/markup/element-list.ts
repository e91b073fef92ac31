// All elements of an XML text with their places and their kinship, for edits that copy everything they do not touch.

import type { MarkupElement } from './elements'
import { TagCursor } from './tags'

export interface ElementEntry extends MarkupElement {
  /** Index of the enclosing entry, -1 at the top. */
  parent: number
  children: number[]
  /** The element was closed, or written as an empty tag. One that never ends is as long as its start tag. */
  complete: boolean
}

/**
 * Lists the elements in the order of their start tags. An end tag closes the innermost open element whatever its name; one
 * that closes nothing ends the list, unless the text is known to be a piece of a larger one (`isPartial`).
 */
export function listElements(xml: string, isPartial = false): ElementEntry[] {
  const entries: ElementEntry[] = []
  const tags = new TagCursor(xml)
  let open = -1
  while (tags.next()) {
    if (tags.kind === 'close') {
      const entry = entries[open]
      if (entry) {
        entry.contentTo = tags.from
        entry.to = tags.to
        entry.complete = true
        open = entry.parent
      } else if (!isPartial) break
      continue
    }
    const isEmpty = tags.kind === 'empty'
    const { name, from, to } = tags
    entries.push({ name, from, contentFrom: to, contentTo: to, to, parent: open, children: [], complete: isEmpty })
    entries[open]?.children.push(entries.length - 1)
    if (!isEmpty) open = entries.length - 1
  }
  return entries
}

export function childEntries(entries: readonly ElementEntry[], parent: ElementEntry): ElementEntry[] {
  return parent.children.map(index => entries[index]!)
}
