// The first pages of a long document as a document of their own, which can be shown while the rest is read.

import { scanBody } from '../../markup/body-scan'
import { sectionsOf } from './section-lookup'

/** Shorter ones are read before anybody waits. */
const LONG_XML = 1_000_000
/** More than a screen has room for. */
const ELEMENTS = 100

export function beginningOf(documentXml: string): string | undefined {
  if (documentXml.length < LONG_XML) return undefined
  // A table or a paragraph as long as a book would be shown no sooner than the whole, and twice.
  const end = scanBody(documentXml, ELEMENTS).elements.findLast(element => element.end < LONG_XML)?.end
  if (end === undefined) return undefined
  // Pages look as the end of their section says.
  const section = sectionsOf(documentXml).find(one => one.end > end)
  return `${documentXml.slice(0, end)}${section?.xml ?? ''}</w:body></w:document>`
}
