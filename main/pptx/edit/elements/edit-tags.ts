import { TagCursor, setAttrs, type AttributeChanges } from '../../../office-graphics/markup'
import { applySplices, type Splice } from '../../../office-graphics/xml'

/** Changes attributes of all start tags at once, so that a new value is never taken for an old one. */
export function editTags(xml: string, edit: (name: string, tag: string) => AttributeChanges | undefined): string {
  const splices: Splice[] = []
  const tags = new TagCursor(xml)
  while (tags.next()) {
    const { from, to, text } = tags
    const changes = tags.kind === 'close' ? undefined : edit(tags.name, text)
    if (changes) splices.push({ from, to, insert: setAttrs(text, changes) })
  }
  return applySplices(xml, splices)
}
