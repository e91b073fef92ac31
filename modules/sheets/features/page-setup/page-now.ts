// How a sheet is printed: what the file says, with what the user has changed.

import { PAPERS, type PaperName } from '../../../../common'
import {
  PAGE_MARGINS,
  PAPER_NUMBERS,
  USUAL_PAPER,
  type CellArea,
  type HeaderFooterParts,
  type PageSetupRecord,
} from '../../../../main/xlsx/contract'
import type { Book } from '../../book/book'
import { readAreas } from '../../formula/cell-ranges'
import { areasLeft } from '../../model/features/page-setup'
import { copyFollower, followerOf } from '../../model/steps'
import { copyIdOf, type Sheet } from '../../model/workbook'
import { isWholeRows } from '../../model/selection'
import { readSections } from './header-text'

export type Margins = NonNullable<PageSetupRecord['margins']>

export interface PageNow {
  isLandscape: boolean
  /** By the numbers of the file format. */
  paperSize: number
  /** In percent. */
  scale: number
  /** So many pages across and down; 0 for as many as it takes. Missing when the scale counts. */
  fit: { width: number; height: number } | undefined
  /** In inches. */
  margins: Margins
  hasGridlines: boolean
  hasHeadings: boolean
  /** Missing for all that is used. */
  areas: readonly CellArea[] | undefined
  titleRows: [from: number, to: number] | undefined
  titleColumns: [from: number, to: number] | undefined
  header: HeaderFooterParts
  footer: HeaderFooterParts
  /** The first row, or column, after each break. */
  rowBreaks: readonly number[]
  columnBreaks: readonly number[]
}

/**
 * What the user has changed comes before what the file says, and the usual values fill the rest.
 * In the changes undefined means untouched, while null for a print area, a header or a footer
 * means that it was taken away.
 */
export function pageNow(book: Book, sheet: Sheet): PageNow {
  const inFile = book.fileSheet(sheet)
  const stored: Partial<PageSetupRecord> = inFile?.pageSetup ?? {}
  const changed = book.feature(sheet, 'page')
  // Areas and breaks of the file are given in the file's own rows and columns; the follower leads
  // them through the steps made on this sheet since.
  const follower = followerOf(book.workbook.steps, sheet.id)
  const {
    orientation,
    paperSize = USUAL_PAPER,
    scale = 100,
    fitToPage,
    fitToWidth = 1,
    fitToHeight = 1,
    printGridlines,
    printHeadings,
  } = { ...stored, ...changed }
  // No formula and one that cannot be read both give an empty list.
  const areasOf = (formula: string | null | undefined): readonly CellArea[] => (formula ? (readAreas(book, sheet.id, formula) ?? []) : [])
  // The order counts: for a copied sheet the formula is first rewritten from the sheet's name in
  // the file to the copy, then marked by the follower, and only what areasLeft gives back is read.
  // Changed formulas skip all this and go straight to areasOf.
  const inRecord = (name: 'printArea' | 'printTitles'): readonly CellArea[] => {
    const formula = inFile?.record[name]
    if (!inFile || !formula) return []
    const copyId = copyIdOf(sheet)
    const own = copyId === undefined ? formula : copyFollower(inFile.record.name, copyId).formula(formula)
    return areasOf(areasLeft(follower.marked(own)))
  }
  // An empty list becomes missing areas below, so without its print area the sheet is printed as
  // far as it is used.
  const areas = changed.printArea === undefined ? inRecord('printArea') : areasOf(changed.printArea)
  const titles = inRecord('printTitles')
  // A change of the titles counts for the rows alone, by its first area; the columns still come
  // from the file.
  const rows = changed.printTitles === undefined ? titles.find(isWholeRows) : areasOf(changed.printTitles)[0]
  const columns = titles.find(area => !isWholeRows(area))
  // Breaks of the file that the follower cannot place drop out, as flatMap adds nothing for an
  // empty list. The fit counts only with fitToPage, and is then one page by one unless told
  // otherwise. Changed margins are a name to look up, those of the file are measures already.
  return {
    isLandscape: orientation === 'landscape',
    paperSize,
    scale,
    fit: fitToPage ? { width: fitToWidth, height: fitToHeight } : undefined,
    margins: changed.margins ? PAGE_MARGINS[changed.margins] : (stored.margins ?? PAGE_MARGINS.normal),
    hasGridlines: printGridlines ?? false,
    hasHeadings: printHeadings ?? false,
    areas: areas.length > 0 ? areas : undefined,
    titleRows: rows && [rows.startRow, rows.endRow],
    titleColumns: columns && [columns.startColumn, columns.endColumn],
    header: changed.header === undefined ? readSections(stored.oddHeader) : (changed.header ?? {}),
    footer: changed.footer === undefined ? readSections(stored.oddFooter) : (changed.footer ?? {}),
    rowBreaks: changed.rowBreaks ?? (inFile?.rowBreaks ?? []).flatMap(row => follower.place({ row, column: 0 })?.row ?? []),
    columnBreaks: changed.colBreaks ?? (inFile?.colBreaks ?? []).flatMap(column => follower.place({ row: 0, column })?.column ?? []),
  }
}

/** In inches, upright. What nobody knows is printed on the usual paper. */
export function paperOf(paperSize: number): { width: number; height: number } {
  // The table leads from names to numbers, so it is searched backwards; a number that it lacks
  // gives A4.
  const known = Object.entries(PAPER_NUMBERS).find(([, number]) => number === paperSize)
  return PAPERS[(known?.[0] ?? 'A4') as PaperName]
}
