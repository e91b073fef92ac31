// The entry: what the analysis found in a PDF, written as a Word document in which people go on working.

import { buildBlankDocx, parseDocx, saveDocx, type FinalBlock } from '../../docx'
import type { IrDocument } from '../layout'
import { applyOutputFontSubstitutions, type InstalledFonts } from '../rebuild'
import { ListNumbering } from './list-numbering'
import { computeGeometry } from './page-geometry'
import { textBlockToSave } from './paragraphs'

export interface RebuildDocxOptions {
  /** Of the machine that will show the document. */
  fonts: InstalledFonts
}

export interface RebuiltDocx {
  bytes: Uint8Array
  /** Notes for a person: those of the analysis, then those of the rebuild. */
  warnings: string[]
}

/** Changes fonts and sizes in the document it is given. */
export async function rebuildDocx(document: IrDocument, { fonts }: RebuildDocxOptions): Promise<RebuiltDocx> {
  const { irPages, furnitureHf, warnings } = document
  applyOutputFontSubstitutions(irPages, furnitureHf, family => fonts.isFamilyInstalled(family))
  const numbering = new ListNumbering()
  const blocks = irPages.flatMap(page =>
    page.blocks.flatMap((block, index): FinalBlock[] => {
      if (block.kind !== 'text') return []
      const pageBreakBefore = index === 0 && page.index > 0
      const spacingBeforePt = block.spacingBeforePt ?? 0
      return [textBlockToSave(block, { pageBreakBefore, spacingBeforePt, pageIndex: page.index, numbering, heightScale: 1 })]
    }),
  )
  const bytes = await saveDocx(await parseDocx(await buildBlankDocx()), blocks, {
    section: computeGeometry(irPages).section,
    numbering: numbering.toSaveOptions(),
  })
  return { bytes, warnings: [...warnings] }
}
