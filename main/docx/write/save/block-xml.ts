// One block of a save as the XML of the part that it goes into: the body, a header, a footer or a note.

import type { ParagraphBlock, ParsedDocx } from '../../model'
import { retargetImageBlip } from '../drawing/picture'
import { generateParagraphXml } from '../paragraph/paragraph'
import { DocxSaveError } from './errors'
import type { FinalBlock } from './options'
import { settledRuns, type RunOwner } from './settled-runs'

/** `originalAt` gives an element of the part as it was opened; nothing where it has none. */
export async function blockXml(
  document: ParsedDocx,
  block: FinalBlock,
  owner: RunOwner,
  originalAt: (docxIndex: number) => string | undefined,
): Promise<string> {
  const { media, story } = owner
  switch (block.kind) {
    case 'original': {
      const original = originalAt(block.docxIndex)
      if (original === undefined) throw new DocxSaveError('block-index', `invalid docxIndex ${block.docxIndex} in ${story ?? 'the body'}`)
      return original
    }
    case 'generated':
      return paragraphXml(document, block.block, owner)
    case 'xml':
      return block.replaceImage ? retargetImageBlip(block.xml, await media.embedImageMedia(block.replaceImage, owner.owner)) : block.xml
    case 'image':
      return media.embedImage(block.image, owner.owner)
    case 'chart':
      if (story !== undefined) throw new DocxSaveError('story', `charts have no place in ${story}`)
      return media.embedChart(block.chart, block.extentPx)
  }
}

async function paragraphXml(document: ParsedDocx, block: ParagraphBlock, owner: RunOwner): Promise<string> {
  const runs = await settledRuns(block.runs, owner)
  const links = new Map<string, string>()
  for (const { link } of runs) {
    if (!link?.href || link.rId || link.href.startsWith('#') || links.has(link.href)) continue
    links.set(link.href, await owner.edit.relateFrom(owner.owner, 'hyperlink', link.href, true))
  }
  const { headingStyleIds, listParagraphStyleId } = document
  const context = { headingStyleIds, listParagraphStyleId, allocateHyperlinkRel: (href: string) => links.get(href) }
  const { openXml = '', closeXml = '' } = block.sdtShell ?? {}
  return openXml + generateParagraphXml({ ...block, runs }, context) + closeXml
}
