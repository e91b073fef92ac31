// The visible text of XML that is kept as text. Texts of parsed trees are decoded already and must not pass through here.

import { decodeXmlEntities } from '../../../office-graphics/xml'

const TEXT_OR_CELL_END = /<w:t(?:\s[^<>]*)?>|<\/w:tc>/g
const TEXT_END = '</w:t>'

/** The contents of `w:t` elements; texts of different table cells stand a space apart. */
export function plainText(xml: string): string {
  let text = ''
  let isCellBetween = false
  TEXT_OR_CELL_END.lastIndex = 0
  for (let found = TEXT_OR_CELL_END.exec(xml); found; found = TEXT_OR_CELL_END.exec(xml)) {
    if (found[0] === '</w:tc>') {
      isCellBetween = text !== ''
      continue
    }
    if (found[0].endsWith('/>')) continue
    const start = TEXT_OR_CELL_END.lastIndex
    const end = xml.indexOf(TEXT_END, start)
    if (end < 0) break
    text += isCellBetween ? ` ${xml.slice(start, end)}` : xml.slice(start, end)
    isCellBetween = false
    TEXT_OR_CELL_END.lastIndex = end + TEXT_END.length
  }
  return decodeXmlEntities(text)
}

export function isBlank(text: string): boolean {
  return text.trim() === ''
}
