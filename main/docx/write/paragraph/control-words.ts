// Content controls whose words somebody has changed, in a line, around paragraphs and in tables.

import { findElements, hasTag, withoutElements } from '../../../office-graphics/markup'
import { applySplices } from '../../../office-graphics/xml'

/** What makes a reader show other words than those in a content control: the bound data, or its prompt. */
const OVERRULES_TEXT = ['w:dataBinding', 'w15:dataBinding', 'w:showingPlcHdr']

/** The properties of controls with new words in them. Those that repeat their content take only the number of items from their data. */
export function withNewWords(xml: string): string {
  const splices = findElements(xml, 'w:sdtPr').flatMap(({ from, to }) => {
    const properties = xml.slice(from, to)
    if (hasTag(properties, 'w15:repeatingSection')) return []
    return [{ from, to, insert: OVERRULES_TEXT.reduce((left, name) => withoutElements(left, name), properties) }]
  })
  return applySplices(xml, splices)
}
