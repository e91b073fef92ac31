// The entry: what the analysis found in a PDF, written as a Word document in which people go on working.

import { buildBlankDocx, parseDocx, saveDocx } from '../../docx'
import type { IrDocument, IrPage } from '../layout'
import { applyOutputFontSubstitutions, systemFontMeasurer, type InstalledFonts } from '../rebuild'
import { defaultTextStyle, isHyphenated } from './default-text'
import { dominantBgColor } from './page-color'
import { pagesToSaveBlocks } from './write-pages'

/** 22 inches: no side of a page may be longer. */
const WORD_MAX_PAGE_PT = 22 * 72

export interface RebuildDocxOptions {
  /** Of the machine that will show the document. */
  fonts: InstalledFonts
  /** Gets a line for each page of flowing text: how its height was shared out. */
  onBudget?: (line: string) => void
}

export interface RebuiltDocx {
  bytes: Uint8Array
  /** Notes for a person: those of the analysis, then those of the rebuild. */
  warnings: string[]
}

/** Changes fonts and sizes in the document it is given. */
export async function rebuildDocx(
  { irPages, furnitureHf, fontKinds, warnings }: IrDocument,
  { fonts, onBudget }: RebuildDocxOptions,
): Promise<RebuiltDocx> {
  for (const page of irPages) limitPicturePage(page)
  applyOutputFontSubstitutions(irPages, furnitureHf, family => fonts.isFamilyInstalled(family), fontKinds)
  const { blocks, options } = pagesToSaveBlocks(irPages, furnitureHf, systemFontMeasurer(fonts), onBudget)
  const blank = await parseDocx(await buildBlankDocx())
  const looks = {
    styleUpserts: [...defaultTextStyle(irPages), ...(options.styleUpserts ?? [])],
    pageColor: dominantBgColor(irPages),
    autoHyphenation: isHyphenated(irPages) || undefined,
  }
  return { bytes: await saveDocx(blank, blocks, { ...options, ...looks }), warnings: [...warnings] }
}

/** A picture can be shown smaller, text cannot. */
function limitPicturePage(page: IrPage): void {
  if (!page.render) return
  const scale = Math.min(1, WORD_MAX_PAGE_PT / page.widthPt, WORD_MAX_PAGE_PT / page.heightPt)
  page.widthPt *= scale
  page.heightPt *= scale
}
