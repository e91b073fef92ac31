// A presentation with a slide for each page, on which everything stands at its place.

import { EMU_PER_PT } from '../../office-graphics/geometry'
import { openPptx, savePptx } from '../../pptx'
import { insertBlankSlide, setSlideSize } from '../../pptx/edit'
import { createBlankPptx } from '../../pptx/writer'
import type { IrDocument, IrPage } from '../layout'
import { applyOutputFontSubstitutions, systemFontMeasurer, type InstalledFonts } from '../rebuild'
import { paintPage } from './paint-page'

/** The page of a document without any. */
const FALLBACK_PAGE = { widthPt: 720, heightPt: 540 }
/** What the format allows for a side. */
const LEAST_SIDE_PT = 914_400 / EMU_PER_PT
const MOST_SIDE_PT = 51_206_400 / EMU_PER_PT

export interface RebuildPptxOptions {
  /** The fonts of the machine that will show the presentation. */
  fonts: InstalledFonts
}

/** Changes fonts and sizes in the document it is given, which has its repeated lines on its pages. */
export async function rebuildPptx(document: IrDocument, { fonts }: RebuildPptxOptions): Promise<{ bytes: Uint8Array; warnings: string[] }> {
  const { irPages: pages, warnings } = document
  applyOutputFontSubstitutions(pages, [], family => fonts.isFamilyInstalled(family), document.fontKinds)
  const measure = systemFontMeasurer(fonts)
  const opened = await openPptx(await createBlankPptx())
  const size = deckSize(pages[0] ?? FALLBACK_PAGE)
  setSlideSize(opened, size.widthPt * EMU_PER_PT, size.heightPt * EMU_PER_PT)
  for (const [index, page] of pages.entries()) {
    if (index > 0) insertBlankSlide(opened, index - 1)
    paintPage(opened, opened.deck.slides[index]!, page, { size, measure })
  }
  return { bytes: await savePptx(opened), warnings }
}

/** The size of the first page, enlarged or reduced where presentations cannot have it. */
function deckSize({ widthPt, heightPt }: Pick<IrPage, 'widthPt' | 'heightPt'>): { widthPt: number; heightPt: number } {
  const enlarged = Math.max(1, LEAST_SIDE_PT / Math.min(widthPt, heightPt))
  const scale = Math.min(enlarged, MOST_SIDE_PT / Math.max(widthPt, heightPt))
  const side = (length: number) => Math.max(LEAST_SIDE_PT, length * scale)
  return { widthPt: side(widthPt), heightPt: side(heightPt) }
}
