// Start tags of one name in a text, for readers that want an attribute or two.

import { readAttr } from './attributes'
import { tagEnd } from './tags'

const patterns = new Map<string, RegExp>()

/** Start tags and empty tags, in document order. */
export function startTags(xml: string, name: string): string[] {
  return xml.match(patternOf(name)) ?? []
}

export function firstTag(xml: string, name: string): string | undefined {
  const pattern = patternOf(name)
  pattern.lastIndex = 0
  return pattern.exec(xml)?.[0]
}

/** That attribute, decoded, of the first tag of the name that has it. */
export function firstTagAttr(xml: string, name: string, attribute: string): string | undefined {
  for (const tag of startTags(xml, name)) {
    const value = readAttr(tag, attribute)
    if (value !== undefined) return value
  }
  return undefined
}

/** The tag that an element begins with. */
export function startTagOf(element: string): string {
  return element.slice(0, tagEnd(element, 0))
}

/** Where the first tag begins, -1 without one. */
export function tagAt(xml: string, name: string, from = 0): number {
  const pattern = patternOf(name)
  pattern.lastIndex = from
  return pattern.exec(xml)?.index ?? -1
}

export function hasTag(xml: string, name: string): boolean {
  return tagAt(xml, name) >= 0
}

/** No tag reaches beyond the next "<", so that a text full of tags without an end is still searched in one pass. */
function patternOf(name: string): RegExp {
  let pattern = patterns.get(name)
  if (!pattern) patterns.set(name, (pattern = new RegExp(`<${name}(?=[\\s/>])(?:[^<>"']|"[^"<]*"|'[^'<]*')*>`, 'g')))
  return pattern
}
