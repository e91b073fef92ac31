// The new text of the main part: its body put together from the blocks of a save.

import { injectInkRunsIntoParagraph, stripInkRuns } from '../../../office-graphics/ink'
import { MATH_NS, R_NS } from '../../../office-graphics/package'
import { applySplices } from '../../../office-graphics/xml'
import type { ParsedDocx } from '../../model'
import { findElements, firstTag, rawAttr } from '../../../office-graphics/markup'
import { blockRevisionXml } from '../revisions/record-block'
import { settleRevisions } from '../revisions/settle-revisions'
import { blockXml } from './block-xml'
import { withOwnIds, type WrittenElement } from './own-ids'
import type { NewReferences } from './header-parts'
import type { SaveMedia } from './media'
import type { DocxSaveOptions, FinalBlock, SectionEdit } from './options'
import type { PackageEdit } from './package-edit'
import { addReferences, editSection, sectionKey, UNTOLD_SECTION } from './sections'
import { indexOf, withWholeControls } from './split-controls'
import { withWholeFields } from './split-fields'

interface BodyTools {
  edit: PackageEdit
  media: SaveMedia
  references: NewReferences
}

/**
 * Both are looked up with one key: the block's `section` if it has one, else its index, else
 * UNTOLD_SECTION.
 */
interface SectionChanges {
  edits: ReadonlyMap<number, SectionEdit>
  references: NewReferences
}

/** Elements that were not changed are copied, and so is what stands between them where they are still neighbours. */
export async function writeMainPart(
  document: ParsedDocx,
  blocks: readonly FinalBlock[],
  options: DocxSaveOptions,
  tools: BodyTools,
): Promise<string> {
  const { documentXml, bodyInnerStart, bodyInnerEnd } = document.internal
  const pieces = [documentXml.slice(0, bodyInnerStart)]
  // The keys of an object are text, so each goes through Number before sectionKey turns it into
  // the key that withSection and lastSectionXml look up.
  const edits = new Map(Object.entries(options.sections ?? {}).map(([name, edit]) => [sectionKey(document, Number(name)), edit]))
  const changes = { edits, references: tools.references }
  let previous: number | undefined
  const add = (xml: string, index: number | undefined): void => {
    // This reads `previous` before the next line moves it. The other way round, each element would
    // be compared with itself and the text between would be lost.
    pieces.push(textBetween(document, previous, index), xml)
    previous = index
  }
  const owner = { ...tools, owner: tools.edit.mainPath }
  const elements: (WrittenElement & { index: number | undefined })[] = []
  const indexes = new Set<number>()
  for (const [position, block] of withWholeControls(document, blocks).entries()) {
    const written = await blockXml(document, block, owner, index => originalAt(document, index))
    const index = indexOf(block)
    const sectioned = withSection(written, block.section ?? index, options, changes)
    // Ink goes in before the revision is applied, since withInk adds it only to text that starts
    // with a paragraph tag.
    const xml = blockRevisionXml(withInk(sectioned, position, options, tools.media), block.revision)
    // Only the first block with an index gets `before`: of blocks 2, 5, 2 the last one goes
    // without it, as a copy. The test has to run before the index is noted below.
    elements.push({ xml, index, ...(index !== undefined && !indexes.has(index) && { before: originalAt(document, index) }) })
    if (index !== undefined) indexes.add(index)
  }
  // An id can stand twice in elements far apart, so this needs the full list and waits for the end
  // of the loop. Order and count must stay the same, as the index is found again by position.
  const numbered = withOwnIds(elements, () => tools.media.newDrawingId())
  const written = withWholeFields(
    numbered.map((xml, position) => ({ xml, index: elements[position]!.index })),
    () => document.blocks.map(({ originalXml }) => originalXml),
  )
  for (const [position, xml] of written.entries()) add(xml, elements[position]!.index)
  const hidden = document.blocks.filter(block => block.hidden)
  // Hidden blocks follow all that was written from the list, in their stored order.
  for (const block of hidden) add(lastSectionXml(block.originalXml, block.docxIndex, options, changes), block.docxIndex)
  if (hidden.length === 0) pieces.push(lastSectionXml('', UNTOLD_SECTION, options, changes))
  return pieces.join('') + documentXml.slice(bodyInnerEnd)
}

/** White space and the like, but never the end of one body and the start of another. */
function textBetween({ internal, extras }: ParsedDocx, previous: number | undefined, index: number | undefined): string {
  // After element 3, only element 4 keeps the text before it. A new block (no index), a jump to 5
  // or a second 3 gets none, and neither does the first element written.
  if (previous === undefined || index !== previous + 1) return ''
  const [before, after] = [extras.elements[previous], extras.elements[index]]
  const gap = before && after ? internal.documentXml.slice(before.end, after.start) : ''
  return gap.includes('</') ? '' : gap
}

/** An element as the document has it. */
function originalAt({ internal, extras }: ParsedDocx, index: number): string | undefined {
  const element = extras.elements[index]
  return element && internal.documentXml.slice(element.start, element.end)
}

function withSection(xml: string, key = UNTOLD_SECTION, options: DocxSaveOptions, { edits, references }: SectionChanges): string {
  // An edit for this key has no effect on a block without section properties.
  if (!xml.includes('<w:sectPr')) return xml
  const own = addReferences(editSection(xml, edits.get(key) ?? {}), references.sections.get(key))
  if (!options.hfAllSections) return own
  // Only the start of the properties is tested, and on `own`, so one header or footer reference
  // there, stored or just added, keeps all of the document's references out.
  const splices = findElements(own, 'w:sectPr').flatMap(({ from, to, contentFrom }) =>
    /^\s*<w:(?:header|footer)Reference[\s/]/.test(own.slice(contentFrom, to))
      ? []
      : [{ from, to, insert: addReferences(own.slice(from, to), references.document) }],
  )
  return applySplices(own, splices)
}

/** Given ink is all the ink there is. On anything but a paragraph it has no place. */
function withInk(xml: string, position: number, { inks }: DocxSaveOptions, media: SaveMedia): string {
  // Without a list the stored ink stays; an empty list removes it all.
  if (!inks) return xml
  const clean = stripInkRuns(xml)
  // `blockIndex` counts the blocks as they are written, not the elements of the opened document.
  const here = inks.filter(ink => ink.blockIndex === position)
  if (here.length === 0 || !/^<w:p[\s/>]/.test(clean)) return clean
  return injectInkRunsIntoParagraph(clean, here.map(ink => media.inkRunXml(ink)).join('')) ?? clean
}

/** A body without properties for its last section gets them as soon as there is something to say. */
function lastSectionXml(stored: string, key: number, options: DocxSaveOptions, { edits, references }: SectionChanges): string {
  // A hidden block that holds no section properties is copied as it is.
  if (stored && !stored.includes('<w:sectPr')) return stored
  const { section, sectionStartType, pgNumType, titlePg, settledRevisions } = options
  const single = { settings: section, startType: sectionStartType, pageNumbers: pgNumType, titlePg }
  const now = settledRevisions ? settleRevisions(stored, settledRevisions === 'accepted') : stored
  // The settings for the document go in first and the edit of this section second, so the edit
  // works on their result. Empty text becomes an empty element, to have something to edit.
  const edited = editSection(editSection(now || '<w:sectPr/>', single), edits.get(key) ?? {})
  const xml = addReferences(edited, references.document + (references.sections.get(key) ?? ''))
  // If nothing was added, the stored text stays, so a body without properties gets none. With a
  // watermark the empty element is kept, because writeWatermark adds header references to the main
  // part afterwards.
  return xml === '<w:sectPr/>' && !options.watermark ? stored : xml
}

/** New paragraphs rely on prefixes that the document may never have needed. */
export function withNamespaces(xml: string): string {
  const tag = firstTag(xml, 'w:document')
  if (!tag) return xml
  const needed = [
    ['xmlns:m', MATH_NS, xml.includes('<m:')],
    ['xmlns:r', R_NS, /\sr:(?:id|embed|link)=/.test(xml)],
  ] as const
  // A prefix that the root tag declares already is left alone, since an attribute given twice
  // would make the XML malformed.
  const missing = needed.flatMap(([name, uri, isUsed]) => (isUsed && rawAttr(tag, name) === undefined ? ` ${name}="${uri}"` : []))
  return missing.length > 0 ? xml.replace('<w:document', start => start + missing.join('')) : xml
}
