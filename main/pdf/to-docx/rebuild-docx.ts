// The entry: what the analysis found in a PDF, written as a Word document in which people go on working.

import { buildBlankDocx, parseDocx, saveDocx, type DocxSaveOptions } from '../../docx'
import type { IrDocument, IrPage } from '../layout'
import { applyOutputFontSubstitutions, systemFontMeasurer, type InstalledFonts } from '../rebuild'
import { defaultTextStyle, isHyphenated } from './default-text'
import { takeRunningPictures, withRunningPictures } from './running-pictures'
import { TIGHT_LINE_TWIPS } from './text-measures'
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
  const running = takeRunningPictures(irPages)
  const hasPictures = running.pictures.length > 0 || running.ground !== undefined
  const { blocks, options, geo } = pagesToSaveBlocks(irPages, furnitureHf, systemFontMeasurer(fonts), onBudget)
  const blank = await parseDocx(await buildBlankDocx())
  const looks = {
    styleUpserts: [...defaultTextStyle(irPages), ...(options.styleUpserts ?? [])],
    pageColor: dominantBgColor(irPages),
    autoHyphenation: isHyphenated(irPages) || undefined,
  }
  const headers = hasPictures ? headersForAll(options) : {}
  const bytes = await saveDocx(blank, blocks, { ...options, ...headers, ...looks })
  return { bytes: hasPictures ? await withRunningPictures(bytes, running, irPages[0]!, geo) : bytes, warnings: [...warnings] }
}

/** Pages without a header have no place for its pictures. */
function headersForAll(options: DocxSaveOptions): DocxSaveOptions {
  const empty = { text: '', paras: [{ runs: [], spaceAfter: 0, lineRule: 'exact', lineRawTwips: TIGHT_LINE_TWIPS }] }
  const kinds = ['header', ...(['headerFirst', 'headerEven'] as const).filter(kind => kind in options)] as const
  return Object.fromEntries(kinds.map(kind => [kind, options[kind] ?? empty]))
}

/** A picture can be shown smaller, text cannot. */
function limitPicturePage(page: IrPage): void {
  if (!page.render) return
  const scale = Math.min(1, WORD_MAX_PAGE_PT / page.widthPt, WORD_MAX_PAGE_PT / page.heightPt)
  page.widthPt *= scale
  page.heightPt *= scale
}
