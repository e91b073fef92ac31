// The `w:pPr` of a paragraph exactly as its text has it.

import { TagCursor } from '../../../office-graphics/markup'

/** White space before the properties does not matter: without them here, a changed paragraph would be written without them. */
export function rawPPrOf(paragraphXml: string): string | undefined {
  const tags = new TagCursor(paragraphXml)
  if (!tags.next() || !tags.next() || tags.name !== 'w:pPr' || tags.kind === 'close') return undefined
  const { from } = tags
  // A tracked change keeps the earlier properties in a `w:pPr` of its own.
  for (let depth = tags.kind === 'empty' ? 0 : 1; depth > 0;) {
    if (!tags.next()) return undefined
    if (tags.kind === 'empty' || tags.name !== 'w:pPr') continue
    depth += tags.kind === 'open' ? 1 : -1
  }
  return paragraphXml.slice(from, tags.to)
}
