// One block of a save as the XML of the part that it goes into: the body, a header, a footer or a note.

import type { CellParagraph, DocRun, ParagraphBlock, ParsedDocx, TableCellModel, TableModel } from '../../model'
import { retargetImageBlip } from '../drawing/picture'
import { generateParagraphXml } from '../paragraph/paragraph'
import type { HyperlinkAllocator } from '../paragraph/runs'
import { generateTableModelXml } from '../table/table'
import { changeChart } from './chart-parts'
import { DocxSaveError } from './errors'
import type { FinalBlock } from './options'
import { settledRuns, withOwnPictures, type RunOwner } from './settled-runs'

/** `originalAt` gives an element of the part as it was opened; nothing where it has none. */
export async function blockXml(
  document: ParsedDocx,
  block: FinalBlock,
  owner: RunOwner,
  originalAt: (docxIndex: number) => string | undefined,
): Promise<string> {
  // The chart is changed last because that step works on the finished XML of the block, whichever
  // kind it is.
  const xml = await plainBlockXml(document, block, owner, originalAt)
  return block.changedChart ? changeChart(owner.edit, owner.owner, xml, block.changedChart) : xml
}

/**
 * Each kind returns from its own case and there is no default, so a kind added to `FinalBlock`
 * needs a case here too.
 */
async function plainBlockXml(
  document: ParsedDocx,
  block: FinalBlock,
  owner: RunOwner,
  originalAt: (docxIndex: number) => string | undefined,
): Promise<string> {
  const { media, story } = owner
  switch (block.kind) {
    case 'original': {
      // Passed on exactly as opened. Only `undefined` counts as a wrong index; an empty string
      // would go through.
      const original = originalAt(block.docxIndex)
      if (original === undefined) throw new DocxSaveError('block-index', `invalid docxIndex ${block.docxIndex} in ${story ?? 'the body'}`)
      return original
    }
    case 'generated':
      return paragraphXml(document, block.block, owner)
    case 'xml':
      // A replacement image takes precedence: `pictures` is not looked at then. It is embedded
      // first, since the blip is pointed at the result.
      return block.replaceImage
        ? retargetImageBlip(block.xml, await media.embedImageMedia(block.replaceImage, owner.owner))
        : withOwnPictures(block.xml, block.pictures ?? [], owner)
    case 'table':
      return tableXml(block.table, owner)
    case 'image':
      return media.embedImage(block.image, owner.owner)
    case 'chart':
      // Checked before embedding, so a refused chart adds nothing to the package.
      if (story !== undefined) throw new DocxSaveError('story', `charts have no place in ${story}`)
      return media.embedChart(block.xml, block.extentPx)
  }
}

async function paragraphXml(document: ParsedDocx, block: ParagraphBlock, owner: RunOwner): Promise<string> {
  // Settled first, because the links are gathered from these runs and the same runs are then
  // written.
  const runs = await settledRuns(block.runs, owner)
  const { headingStyleIds, listParagraphStyleId } = document
  const context = { headingStyleIds, listParagraphStyleId, allocateHyperlinkRel: await linksOf(runs, owner) }
  const { openXml = '', closeXml = '' } = block.sdtShell ?? {}
  return openXml + generateParagraphXml({ ...block, runs }, context) + closeXml
}

async function tableXml(table: TableModel, owner: RunOwner): Promise<string> {
  // Keyed by the paragraph object itself. `cellOf` looks up the same objects of the same table, so
  // each lookup finds its runs.
  const settled = new Map<CellParagraph, DocRun[]>()
  for (const paragraph of table.rows.flat().flatMap(({ richParas = [] }) => richParas)) {
    settled.set(paragraph, await settledRuns(paragraph.runs, owner))
  }
  const cellOf = ({ richParas = [], ...cell }: TableCellModel): TableCellModel => ({
    ...cell,
    richParas: richParas.map(paragraph => ({ ...paragraph, runs: settled.get(paragraph)! })),
  })
  // One lookup for the whole table: an address used in several cells gets a single relationship.
  const links = await linksOf(Array.from(settled.values()).flat(), owner)
  return generateTableModelXml({ ...table, rows: table.rows.map(row => row.map(cellOf)) }, links)
}

/** Relationships to the outside addresses that have none yet. */
async function linksOf(runs: readonly DocRun[], { edit, owner }: RunOwner): Promise<HyperlinkAllocator> {
  // Filled completely before the lookup is handed out, as the generators call it without waiting.
  const links = new Map<string, string>()
  for (const { link } of runs) {
    // Of two runs linking to one outside address and a third to `#top`, only the first run leads
    // to a relationship. This relies on the loop awaiting each in turn; in parallel, both of the
    // first two would pass the check.
    if (!link?.href || link.rId || link.href.startsWith('#') || links.has(link.href)) continue
    links.set(link.href, await edit.relateFrom(owner, 'hyperlink', link.href, true))
  }
  // Addresses that were skipped, such as `#top`, give `undefined`.
  return href => links.get(href)
}
