// Some programs prefix every element of a part ("x:worksheet", "ns0:Types") that others write without. With the prefix taken off,
// such a part is like all others.

import { rawAttr, setAttrs, tagEnd } from '../markup'
import { CONTENT_TYPES_NS, RELATIONSHIPS_NS, SHEET_NS } from './namespaces'

/** Those that are usually written without a prefix. */
const MAIN_NAMESPACES = [SHEET_NS, 'http://purl.oclc.org/ooxml/spreadsheetml/main', RELATIONSHIPS_NS, CONTENT_TYPES_NS]
/** A byte order mark counts as a space. Two ways to pass one over would be tried for each, in all their mixtures. */
const PREFIXED_ROOT = /^(?:\s|<\?[^>]*\?>)*<([A-Za-z_][\w.-]*):/

/** The prefix stays declared, since attribute values may name it. */
export function withDefaultNamespace(xml: string): string {
  const found = PREFIXED_ROOT.exec(xml)
  if (!found) return xml
  const prefix = found[1]!
  const start = found[0].lastIndexOf('<')
  const contentFrom = tagEnd(xml, start)
  const tag = xml.slice(start, contentFrom)
  const namespace = rawAttr(tag, `xmlns:${prefix}`)
  // In a CDATA section "<x:" is text. Nobody writes both; such a part keeps its prefix, and an edit of it is refused.
  const isPlain = rawAttr(tag, 'xmlns') === undefined && !xml.includes('<![CDATA[')
  if (!isPlain || !MAIN_NAMESPACES.includes(namespace ?? '')) return xml
  const root = setAttrs(tag.replace(`<${prefix}:`, '<'), { xmlns: namespace! })
  const content = xml.slice(contentFrom).replaceAll(`<${prefix}:`, '<').replaceAll(`</${prefix}:`, '</')
  return xml.slice(0, start) + root + content
}
