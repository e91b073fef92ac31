// The entry: what the analysis found in a PDF, written as a Word document in which people go on working.

import { buildBlankDocx, parseDocx, saveDocx, type DocxSaveOptions } from '../../docx'
import { sum, type IrDocument, type IrPage } from '../layout'
import { applyOutputFontSubstitutions, systemFontMeasurer, type InstalledFonts } from '../rebuild'
import { defaultTextStyle, isHyphenated } from './default-text'
import { growingLines, type FontHeights } from './growing-lines'
import { hasOwnFirstPage } from './running-lines'
import { takeRunningPictures, withRunningPictures } from './running-pictures'
import { TIGHT_LINE_TWIPS } from './text-measures'
import { dominantBgColor } from './page-color'
import { twips } from './units'
import { pagesToSaveBlocks } from './write-pages'

/** 22 inches: no side of a page may be longer. */
const WORD_MAX_PAGE_PT = 22 * 72
const USUAL_HEADER_TWIPS = 708

export interface RebuildDocxOptions {
  /** The fonts of the machine that will show the document. */
  fonts: InstalledFonts & FontHeights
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
  const running = takeRunningPictures(irPages, hasOwnFirstPage(furnitureHf))
  const hasPictures = running.pictures.length > 0 || running.ground !== undefined
  const { blocks, options, geo } = pagesToSaveBlocks(irPages, furnitureHf, {
    measure: systemFontMeasurer(fonts),
    canGrow: await growingLines(irPages, fonts),
    onBudget,
  })
  const blank = await parseDocx(await buildBlankDocx())
  const looks = {
    styleUpserts: [...defaultTextStyle(irPages), ...(options.styleUpserts ?? [])],
    pageColor: dominantBgColor(irPages),
    autoHyphenation: isHyphenated(irPages) || undefined,
  }
  const headers = hasPictures
    ? headersForAll(options, twips(running.laterTextTopPt ?? 0) - (geo.section.headerDist ?? USUAL_HEADER_TWIPS))
    : {}
  const bytes = await saveDocx(blank, blocks, { ...options, ...headers, ...looks })
  return { bytes: hasPictures ? await withRunningPictures(bytes, running, irPages[0]!, geo) : bytes, warnings: [...warnings] }
}

/** Pages without a header have no place for its pictures. Those that only later pages have keep their text below them by its height. */
function headersForAll(options: DocxSaveOptions, laterHeightTwips: number): DocxSaveOptions {
  const empty = { text: '', paras: [{ runs: [], spaceAfter: 0, lineRule: 'exact', lineRawTwips: TIGHT_LINE_TWIPS }] }
  const kinds = ['header', ...(['headerFirst', 'headerEven'] as const).filter(kind => kind in options)] as const
  return Object.fromEntries(
    kinds.map(kind => {
      const header = options[kind] ?? empty
      const [last, ...before] = (header.paras ?? []).toReversed()
      const missing = laterHeightTwips - sum((header.paras ?? []).map(({ lineRawTwips = 0 }) => lineRawTwips))
      if (kind === 'headerFirst' || !last || missing <= 0) return [kind, header]
      return [kind, { ...header, paras: [...before.toReversed(), { ...last, spaceAfter: missing }] }]
    }),
  )
}

/** A picture can be shown smaller, text cannot. */
function limitPicturePage(page: IrPage): void {
  if (!page.render) return
  const scale = Math.min(1, WORD_MAX_PAGE_PT / page.widthPt, WORD_MAX_PAGE_PT / page.heightPt)
  page.widthPt *= scale
  page.heightPt *= scale
}
