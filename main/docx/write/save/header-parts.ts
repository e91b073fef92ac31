// Which header and footer parts a save writes: the one that a section refers to, or a new one with its reference.

import type { ParsedDocx } from '../../model'
import { element, firstElement, readAttr, startTags } from '../../../office-graphics/markup'
import { xmlFlagOn } from '../../markup/on-off'
import { headerReferenceId } from '../../read/headers/header-parts'
import { headerFooterPartXml, patchWatermarkInPart, type HfEdit, type HfKind } from '../headers/header-part'
import type { DocxSaveOptions } from './options'
import type { PackageEdit } from './package-edit'
import { addReferences } from './sections'

type ReferenceType = 'default' | 'first' | 'even'

/** References to new parts, to be put into the properties of sections. */
export interface NewReferences {
  /** For the last section, and with `hfAllSections` for all that have none. */
  document: string
  /** By the index of the block that ends the section. */
  sections: Map<number, string>
}

export async function writeHeadersAndFooters(edit: PackageEdit, document: ParsedDocx, options: DocxSaveOptions): Promise<NewReferences> {
  const lastSection = document.blocks.find(block => block.hidden && block.originalXml.includes('<w:sectPr'))?.originalXml ?? ''
  const edits: [HfKind, ReferenceType, HfEdit | undefined][] = [
    ['header', 'default', options.header],
    ['footer', 'default', options.footer],
    ['header', 'first', options.headerFirst],
    ['footer', 'first', options.footerFirst],
    ['header', 'even', options.headerEven],
    ['footer', 'even', options.footerEven],
  ]
  const references: string[] = []
  for (const [kind, type, hf] of edits) {
    if (hf) references.push(await planHeaderFooter(edit, kind, hf, document.watermarkText, { type, sectPr: lastSection }))
  }
  const sections = new Map<number, string>()
  for (const { kind, lastBlockIndex, hf } of options.sectionHf ?? []) {
    const sectPr = firstElement(document.blocks[lastBlockIndex]?.originalXml ?? '', 'w:sectPr') ?? ''
    const reference = await planHeaderFooter(edit, kind, hf, document.watermarkText, { type: 'default', sectPr })
    sections.set(lastBlockIndex, (sections.get(lastBlockIndex) ?? '') + reference)
  }
  return { document: references.join(''), sections }
}

/**
 * Every page shows the watermark, whichever header it has; kinds of pages that have none get one for it, in the first section, and
 * so in those after it. Answers the main part with the references.
 */
export async function writeWatermark(
  edit: PackageEdit,
  mainXml: string,
  watermark: string | null,
  hasEvenHeaders: boolean,
): Promise<string> {
  const shown = startTags(mainXml, 'w:headerReference').flatMap(tag => edit.relatedPart(readAttr(tag, 'r:id')) ?? [])
  for (const path of new Set(shown)) {
    const stored = await edit.text(path)
    if (stored !== undefined) edit.put(path, patchWatermarkInPart(stored, watermark))
  }
  if (!watermark) return mainXml
  const sectPr = firstElement(mainXml, 'w:sectPr') ?? ''
  const types: ReferenceType[] = ['default']
  if (xmlFlagOn(mainXml, 'w:titlePg')) types.push('first')
  if (hasEvenHeaders) types.push('even')
  const missing = types.filter(type => referencedPart(edit, 'header', { type, sectPr }) === undefined)
  const references = missing.map(type => {
    const { id } = newHeaderPart(edit, 'header', headerFooterPartXml('header', { text: '' }, watermark, undefined))
    return headerReferenceXml('header', type, id)
  })
  return addReferences(mainXml, references.join(''))
}

interface ReferencePlace {
  type: ReferenceType
  sectPr: string
}

/** Answers the reference to a new part, or empty text when the section has one already. Only a new one needs the document's watermark. */
async function planHeaderFooter(
  edit: PackageEdit,
  kind: HfKind,
  hf: HfEdit,
  watermark: string | null,
  place: ReferencePlace,
): Promise<string> {
  const stored = referencedPart(edit, kind, place)
  if (stored !== undefined) {
    edit.put(stored, headerFooterPartXml(kind, hf, undefined, await edit.text(stored)), kind)
    return ''
  }
  const { id } = newHeaderPart(edit, kind, headerFooterPartXml(kind, hf, kind === 'header' ? watermark : null, undefined))
  return headerReferenceXml(kind, place.type, id)
}

export interface HeaderPart {
  /** The id of its relationship. */
  id: string
  path: string
}

export function newHeaderPart(edit: PackageEdit, kind: HfKind, xml: string): HeaderPart {
  const path = `word/${kind}${edit.freeNumber(number => [`word/${kind}${number}.xml`])}.xml`
  edit.put(path, xml, kind)
  return { id: edit.relate(kind, path), path }
}

export function headerReferenceXml(kind: HfKind, type: string, id: string): string {
  return element(`w:${kind}Reference`, { 'w:type': type, 'r:id': id })
}

function referencedPart(edit: PackageEdit, kind: HfKind, { type, sectPr }: ReferencePlace): string | undefined {
  return edit.relatedPart(headerReferenceId(sectPr, kind, type))
}
