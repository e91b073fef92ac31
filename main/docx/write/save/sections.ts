// What a save says anew of a section, in the `w:sectPr` at its end.

import { applySplices } from '../../../office-graphics/xml'
import { findElements, openTag, rawAttr } from '../../../office-graphics/markup'
import type { ParsedDocx } from '../../model'
import { applyPageNumType, applySectionSettings, applySectionStartType, applyTitlePg } from '../../parts/sections'
import type { SectionEdit } from './options'

const REFERENCE = /<w:(?:header|footer)Reference(?:\s[^<>]*)?\/>/g

/** The last section, where the body says nothing of it and so has no block for it. */
export const UNTOLD_SECTION = -1

/** By what a save knows a section that its caller names by the last block, or by the number of a new one. */
export function sectionKey({ blocks }: ParsedDocx, name: number): number {
  const isTold = name >= blocks.length || blocks[name]?.originalXml.includes('<w:sectPr') === true
  return isTold ? name : UNTOLD_SECTION
}

/** `xml` may be the paragraph with the properties of the section. */
export function editSection(xml: string, { settings, startType, pageNumbers, titlePg }: SectionEdit): string {
  const [place] = findElements(xml, 'w:sectPr')
  if (!place) return xml
  let section = xml.slice(place.from, place.to)
  if (settings) section = applySectionSettings(section, settings)
  if (startType !== undefined) section = applySectionStartType(section, startType)
  if (pageNumbers) section = applyPageNumType(section, pageNumbers.fmt, pageNumbers.start)
  if (titlePg !== undefined) section = applyTitlePg(section, titlePg)
  return applySplices(xml, [{ from: place.from, to: place.to, insert: section }])
}

/** References come first in the properties of a section, one of each kind and type. */
export function addReferences(xml: string, references: string | undefined): string {
  const [sectPr] = references ? findElements(xml, 'w:sectPr') : []
  if (!sectPr) return xml
  const { from, contentFrom, contentTo, to } = sectPr
  const endTag = contentTo === to ? '</w:sectPr>' : ''
  const added = new Set(Array.from(references!.matchAll(REFERENCE), ([tag]) => referenceKind(tag)))
  const content = xml.slice(contentFrom, to).replace(REFERENCE, tag => (added.has(referenceKind(tag)) ? '' : tag))
  return xml.slice(0, from) + openTag(xml.slice(from, contentFrom)) + references + endTag + content + xml.slice(to)
}

/** A section without them shows the headers and footers of the one before it. */
export function withoutReferences(sectPr: string): string {
  return sectPr.replace(REFERENCE, '')
}

function referenceKind(tag: string): string {
  const type = rawAttr(tag, 'w:type') ?? 'default'
  return `${tag.startsWith('<w:header') ? 'header' : 'footer'}/${type === 'odd' ? 'default' : type}`
}
