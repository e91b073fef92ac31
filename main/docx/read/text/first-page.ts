// Which places of the main document part lie on the first page. No text is laid out here, so breaks and lengths must tell.

import { rawAttr } from '../../../office-graphics/markup'
import { rawBool } from '../../markup/on-off'
import { paragraphStart } from './element-text'

const FIRST_PAGE_PARAGRAPHS = 30
const FIRST_PAGE_TEXT_CHARS = 1800

/** Answers for an offset into the part. */
export function firstPageTest(documentXml: string, breakParagraph = firstPageBreakParagraph(documentXml)): (offset: number) => boolean {
  const proofs = [breakParagraph, firstSectionEnd(documentXml)].filter(offset => offset >= 0)
  if (proofs.length > 0) {
    const proof = Math.min(...proofs)
    return offset => offset < proof
  }
  let limit: number | undefined
  return offset => offset < (limit ??= firstPageTextLimit(documentXml))
}

/** Where the paragraph with the first page break begins, -1 without one. */
export function firstPageBreakParagraph(documentXml: string): number {
  for (const marker of documentXml.matchAll(/<w:(br|pageBreakBefore|lastRenderedPageBreak)(?=[\s/>])[^<>]*>/g)) {
    const [tag, name] = marker
    if (name === 'br' && rawAttr(tag, 'w:type') !== 'page') continue
    if (name === 'pageBreakBefore' && !rawBool(tag)) continue
    return paragraphStart(documentXml, marker.index)
  }
  return -1
}

/** Only a section that another one follows surely ends a page. */
function firstSectionEnd(xml: string): number {
  const end = xml.indexOf('</w:sectPr>')
  return end >= 0 && xml.includes('<w:sectPr', end) ? end : -1
}

/** Where thirty paragraphs or 1800 characters are reached, whichever comes first. */
function firstPageTextLimit(xml: string): number {
  const body = Math.max(0, xml.indexOf('<w:body'))
  let limit = Infinity
  let paragraphs = 0
  for (const { 0: tag, index } of matchesFrom(/<w:p[\s>]/g, xml, body)) {
    if (++paragraphs < FIRST_PAGE_PARAGRAPHS) continue
    limit = index + tag.length
    break
  }
  let characters = 0
  for (const { 0: element, 1: text, index } of matchesFrom(/<w:t(?:\s[^<>]*)?>([^<]*)<\/w:t>/g, xml, body)) {
    const end = index + element.length
    if (end >= limit) break
    characters += text!.length
    if (characters >= FIRST_PAGE_TEXT_CHARS) return end
  }
  return limit
}

function matchesFrom(pattern: RegExp, text: string, from: number): Iterable<RegExpExecArray> {
  pattern.lastIndex = from
  return text.matchAll(pattern)
}
