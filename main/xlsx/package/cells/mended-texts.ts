// A damaged list of texts: other programs take none of a list that does not close, and one text without its end would take away all that
// follow.

import { SHEET_NS } from '../../../office-graphics/package'
import { decodeXmlEntities, escapeXmlText, xmlFault, xmlParser } from '../../../office-graphics/xml'

const LIST = /<(?:[\w.-]+:)?sst(?:\s[^<>]*)?>/
const LIST_END = /<\/(?:[\w.-]+:)?sst\s*>\s*$/
/** Where a text of the list begins. */
export const TEXT_ITEM = /(?=<(?:[\w.-]+:)?si[\s/>])/
const WHOLE_ITEM = /^<((?:[\w.-]+:)?si)(?:\s[^<>]*)?(?:\/>|>[^]*<\/\1\s*>)/

/** The same text for a list that lacks nothing. Otherwise what can be read of each item stands in its place. */
export function mendedTexts(xml: string): string {
  if (xml === '' || xmlFault(xml) === undefined) return xml
  const [start = '', ...items] = xml.split(TEXT_ITEM)
  const list = LIST.exec(start)?.[0]
  const whole = items.map(wholeItem)
  if (list !== undefined && LIST_END.test(xml) && !whole.includes(undefined)) return xml
  const mended = items.map((item, at) => whole[at] ?? `<si><t xml:space="preserve">${lettersOf(item)}</t></si>`)
  // Prefixes are gone with the element that declared them.
  const isPlain = list === undefined || !/^<[\w.-]+:/.test(list)
  return isPlain ? `${list ?? `<sst xmlns="${SHEET_NS}">`}${mended.join('')}</sst>` : xml
}

function wholeItem(text: string): string | undefined {
  const item = WHOLE_ITEM.exec(text)?.[0]
  try {
    return item !== undefined && xmlParser.parse(item).length > 0 ? item : undefined
  } catch {
    return undefined
  }
}

/** What stands between tags. These may lack their beginning or end. */
function lettersOf(item: string): string {
  const texts = item.split('<').map(piece => (piece.includes('>') ? piece.slice(piece.lastIndexOf('>') + 1) : ''))
  return escapeXmlText(decodeXmlEntities(texts.join('')))
}
