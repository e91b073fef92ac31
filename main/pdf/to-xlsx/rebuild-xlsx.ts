// A workbook with a sheet for each page, or for all pages of a table that runs on.

import type { FurnitureEntry, IrDocument, IrPage } from '../layout'
import { applyOutputFontSubstitutions, textBlocksOf, type InstalledFonts } from '../rebuild'
import { blockText } from './cell-texts'
import { isAmbiguous, parseCellValue, usesDecimalComma, type CellValue } from './cell-values'
import { headerFooterOf, paperOf } from './header-footer'
import { planPageGroups, tablesOf } from './page-groups'
import { emptySheet, layOutSheet } from './sheet-layout'
import { writeWorkbook, type PrintedSheet } from './workbook'

export interface RebuildXlsxOptions {
  /** The fonts of the machine that will show the workbook. */
  fonts: Pick<InstalledFonts, 'isFamilyInstalled'>
}

/** Changes fonts in the document it is given, which was read for cells. */
export async function rebuildXlsx(document: IrDocument, { fonts }: RebuildXlsxOptions): Promise<{ bytes: Uint8Array; warnings: string[] }> {
  const { irPages: pages, furnitureHf: running, warnings } = document
  applyOutputFontSubstitutions(pages, [], family => fonts.isFamilyInstalled(family), document.fontKinds)
  const hasDecimalComma = usesDecimalComma(pages.flatMap(textBlocksOf).map(block => blockText(block)))
  const readValue = (text: string): CellValue => (hasDecimalComma && isAmbiguous(text) ? { text } : parseCellValue(text))
  const sheets = planPageGroups(pages).map(group => ({
    ...layOutSheet(group, readValue, hasDecimalComma),
    ...printOf(group[0]!, pages, running),
  }))
  const hasTables = pages.some(page => tablesOf(page).length > 0)
  const isMissed = !hasTables && pages.some(page => !page.scanned && !page.degraded)
  return {
    bytes: await writeWorkbook(sheets.length > 0 ? sheets : [emptySheet('Page 1')]),
    warnings: [...warnings, ...(isMissed ? ['no tables detected'] : [])],
  }
}

/** The first page may go without the lines that all others have. Odd and even pages may differ, but a sheet has one header. */
function printOf(page: IrPage, pages: readonly IrPage[], running: readonly FurnitureEntry[]): Pick<PrintedSheet, 'print'> {
  const side = page.index % 2 === 0 ? 'odd' : 'even'
  const lines = running.filter(line => (line.side ?? side) === side && (page !== pages[0] || line.coversFirstPage))
  const isNumbered = lines.length > 0 && running.some(line => line.pageNo)
  return {
    print: {
      ...headerFooterOf(lines, pages[0]!.widthPt),
      ...paperOf(page),
      ...(isNumbered && { firstPageNumber: page.index + 1 }),
    },
  }
}
