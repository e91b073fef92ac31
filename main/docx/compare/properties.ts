// Properties of texts, paragraphs, tables and sections: whether two say the same, and the record of what they were before.

import { appendChildren, element, rawAttrs, splitXmlChildren, startTagOf } from '../../office-graphics/markup'
import type { RevisionInfo } from '../model'
import { isOnValue } from '../markup/on-off'
import { changeAttributes } from '../parts/paragraph-mark'

/**
 * Nobody sees them, and they change with the program and the computer on which somebody types. How wide cells are, the columns of their
 * table say, whose changes the format cannot track.
 */
export const UNSEEN = ['w:lang', 'w:noProof', 'w:widowControl', 'w:tcW', 'w:tblLook', 'w:cnfStyle']
export const TOGGLES =
  /^w:(?:b|i|bCs|iCs|caps|smallCaps|strike|dstrike|outline|shadow|emboss|imprint|vanish|keepNext|keepLines|widowControl|contextualSpacing|rtl|bidi|cantSplit|tblHeader)$/

const known = new Map<string, string>()
const MOST_KNOWN = 20_000

/** Programs write the same properties with other words: an element as empty or not, attributes in any order, a toggle with "1" or "true". */
export function isSameFormat(one: string, other: string): boolean {
  return one === other || meaningOf(one) === meaningOf(other)
}

/** Equal for properties that say the same. */
export function meaningOf(properties: string): string {
  const meaning = known.get(properties)
  if (meaning !== undefined) return meaning
  const read = meaningOfChildren(contentOf(properties))
  if (known.size >= MOST_KNOWN) known.clear()
  known.set(properties, read)
  return read
}

function meaningOfChildren(content: string): string {
  return splitXmlChildren(content)
    .flatMap(({ name, xml }) => {
      if (UNSEEN.includes(name)) return []
      const tag = startTagOf(xml)
      const attributes = rawAttrs(tag)
      if (TOGGLES.test(name)) return `${name} ${isOnValue(attributes.get('w:val'))}`
      const said = Array.from(attributes, ([attribute, value]) => `${attribute}=${value}`).toSorted()
      return `${name} ${said.join(' ')} {${meaningOfChildren(contentOf(xml))}}`
    })
    .join(' ')
}

/** What an element holds as text. */
export function contentOf(xml: string): string {
  const tag = startTagOf(xml)
  return tag.endsWith('/>') ? '' : xml.slice(tag.length, xml.lastIndexOf('</'))
}

/** The properties with a record of what they were, where that was something else. Either may be missing. */
export function withOldFormat(name: string, now: string, old: string, change: RevisionInfo, isSame = isSameFormat(now, old)): string {
  if (isSame) return now
  const record = element(`${name}Change`, changeAttributes(change, 0), old || `<${name}/>`)
  return appendChildren(now || `<${name}/>`, record)
}
