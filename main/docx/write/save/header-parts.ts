// Which header and footer parts a save writes: the one that a section refers to, or a new one with its reference.

import type { ParsedDocx } from '../../model'
import { element, elementsOf, firstElement } from '../../../office-graphics/markup'
import { headerReferenceId } from '../../read/headers/header-parts'
import { headerFooterPartXml, patchWatermarkInPart, type HfEdit, type HfKind, type WatermarkEdit } from '../headers/header-part'
import type { DocxSaveOptions } from './options'
import type { PackageEdit } from './package-edit'

type ReferenceType = 'default' | 'first' | 'even'

/** References to new parts, to be put into the properties of sections. */
export interface NewReferences {
  /** For the last section, and with `hfAllSections` for all that have none. */
  document: string
  /** By the index of the block that ends the section. */
  sections: Map<number, string>
}

/** `ownReferences` are those that the save gives to sections besides. */
export async function writeHeadersAndFooters(
  edit: PackageEdit,
  document: ParsedDocx,
  options: DocxSaveOptions,
  ownReferences: NewReferences['sections'],
): Promise<NewReferences> {
  const lastSection = document.blocks.find(block => block.hidden && block.originalXml.includes('<w:sectPr'))?.originalXml ?? ''
  const edits: [HfKind, ReferenceType, HfEdit | undefined][] = [
    ['footer', 'default', options.footer],
    ['header', 'first', options.headerFirst],
    ['footer', 'first', options.footerFirst],
    ['header', 'even', options.headerEven],
    ['footer', 'even', options.footerEven],
  ]
  const references = [await writeDefaultHeader(edit, document, lastSection, options, [...ownReferences.values()])]
  for (const [kind, type, hf] of edits) {
    if (hf) references.push(await planHeaderFooter(edit, kind, hf, undefined, { type, sectPr: lastSection }))
  }
  const sections = new Map<number, string>()
  for (const { kind, lastBlockIndex, hf } of options.sectionHf ?? []) {
    const sectPr = firstElement(document.blocks[lastBlockIndex]?.originalXml ?? '', 'w:sectPr') ?? ''
    const reference = await planHeaderFooter(edit, kind, hf, undefined, { type: 'default', sectPr })
    sections.set(lastBlockIndex, (sections.get(lastBlockIndex) ?? '') + reference)
  }
  return { document: references.join(''), sections }
}

async function writeDefaultHeader(
  edit: PackageEdit,
  document: ParsedDocx,
  sectPr: string,
  options: DocxSaveOptions,
  ownReferences: string[],
): Promise<string> {
  const { header, watermark } = options
  const place = { type: 'default', sectPr } as const
  if (header) {
    // A new part would hide the watermark of the header that the section had from the one before.
    const hasPart = referencedPart(edit, 'header', place) !== undefined
    return planHeaderFooter(edit, 'header', header, watermark === undefined && !hasPart ? document.watermarkText : watermark, place)
  }
  if (watermark === undefined) return ''
  // A section without a header of its own shows the one before it.
  const sections = [...elementsOf(document.internal.documentXml, 'w:sectPr'), ...ownReferences].toReversed()
  const path = sections.map(section => referencedPart(edit, 'header', { type: 'default', sectPr: section })).find(Boolean)
  const stored = path === undefined ? undefined : await edit.text(path)
  if (path !== undefined && stored !== undefined) {
    edit.put(path, patchWatermarkInPart(stored, watermark))
    return ''
  }
  return planHeaderFooter(edit, 'header', { text: document.headerText ?? '' }, watermark, place)
}

interface ReferencePlace {
  type: ReferenceType
  sectPr: string
}

/** Answers the reference to a new part, or empty text when the section has one already. */
async function planHeaderFooter(
  edit: PackageEdit,
  kind: HfKind,
  hf: HfEdit,
  watermark: WatermarkEdit,
  place: ReferencePlace,
): Promise<string> {
  const stored = referencedPart(edit, kind, place)
  if (stored !== undefined) {
    edit.put(stored, headerFooterPartXml(kind, hf, watermark, await edit.text(stored)), kind)
    return ''
  }
  const { id } = newHeaderPart(edit, kind, headerFooterPartXml(kind, hf, watermark, undefined))
  return headerReferenceXml(kind, place.type, id)
}

export interface HeaderPart {
  /** Of its relationship. */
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
