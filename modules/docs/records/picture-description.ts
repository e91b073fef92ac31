import { firstElement, readAttr } from '../../../main/office-graphics/markup'

/** What the author says that the picture of a drawing shows. Empty for mere decoration, nothing where he says nothing. */
export function readDescription(xml: string): string | undefined {
  const properties = firstElement(xml, 'wp:docPr') ?? ''
  if (/:decorative\s[^>]*val="(?:1|true)"/.test(properties)) return ''
  return readAttr(properties, 'descr') || undefined
}
