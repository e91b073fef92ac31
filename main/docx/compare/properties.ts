// Properties of texts, paragraphs, tables and sections: whether two say the same, and the record of what they were before.

import { appendChildren, element, rawAttrs, splitXmlChildren, startTagOf } from '../../office-graphics/markup'
import type { RevisionInfo } from '../model'
import { isOnValue } from '../markup/on-off'
import { changeAttributes } from '../parts/paragraph-mark'

/**
 * Nobody sees them, and they change with the program and the computer on which somebody types. How wide cells are, the columns of their
 * table say, whose changes the format cannot track.
 */
export const UNSEEN = ['w:lang', 'w:noProof', 'w:webHidden', 'w:widowControl', 'w:tcW', 'w:tblLook', 'w:cnfStyle']
export const TOGGLES =
  /^w:(?:b|i|bCs|iCs|caps|smallCaps|strike|dstrike|outline|shadow|emboss|imprint|vanish|keepNext|keepLines|widowControl|contextualSpacing|rtl|bidi|cantSplit|tblHeader)$/

/** Newer names of the same. */
const SIDES: Readonly<Record<string, string>> = { 'w:start': 'w:left', 'w:end': 'w:right', start: 'left', end: 'right' }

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
      const said = Array.from(attributes, ([attribute, value]) => `${attribute}=${SIDES[value] ?? value}`).toSorted()
      return `${SIDES[name] ?? name} ${said.join(' ')} {${meaningOfChildren(contentOf(xml))}}`
    })
    .join(' ')
}

/** What an element holds as text. */
export function contentOf(xml: string): string {
  const tag = startTagOf(xml)
  return tag.endsWith('/>') ? '' : xml.slice(tag.length, xml.lastIndexOf('</'))
}

/** What some programs say of every table, cell and section, and what holds where others say nothing. */
const USUAL: Readonly<Record<string, RegExp>> = {
  'w:tblPr':
    /<w:jc\s+w:val="(?:left|start)"\s*\/>|<w:tblInd\s+w:w="0"[^<>]*>|<w:tblLayout\s[^<>]*>|<w:tblCellMar>(?:\s*<w:(?:top|bottom)\s+w:w="0"[^<>]*>|\s*<w:(?:left|start|right|end)\s+w:w="108"[^<>]*>)*\s*<\/w:tblCellMar>/g,
  'w:tcPr': /<w:tcBorders>\s*<\/w:tcBorders>|<w:tcBorders\s*\/>|<w:vAlign\s+w:val="top"\s*\/>/g,
  'w:sectPr':
    /<w:(?:formProt|noEndnote|bidi|rtlGutter|titlePg)\s+w:val="(?:0|false|off)"\s*\/>|<w:type\s+w:val="nextPage"\s*\/>|<w:textDirection\s+w:val="lrTb"\s*\/>|<w:pgNumType(?:\s+w:fmt="decimal")?\s*\/>|<w:footnotePr>\s*<w:numFmt\s+w:val="decimal"\s*\/>\s*<\/w:footnotePr>|<w:cols(?:\s+w:(?:space="\d+"|num="1"))*\s*\/>|<w:docGrid(?:\s+w:(?:type="default"|linePitch="\d+"|charSpace="-?\d+"))*\s*\/>/g,
}

export function isSameBesideUsual(name: string, one: string, other: string): boolean {
  const usual = USUAL[name]
  return usual ? isSameFormat(one.replace(usual, ''), other.replace(usual, '')) : isSameFormat(one, other)
}

/** The properties with a record of what they were, where that was something else. Either may be missing. */
export function withOldFormat(
  name: string,
  now: string,
  old: string,
  change: RevisionInfo,
  isSame = isSameBesideUsual(name, now, old),
): string {
  if (isSame) return now
  const record = element(`${name}Change`, changeAttributes(change, 0), old || `<${name}/>`)
  return appendChildren(now || `<${name}/>`, record)
}
