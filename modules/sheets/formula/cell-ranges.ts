// Cells that fields name: "B5:C9", "Costs!A1", or several with commas between them.

import type { CellArea } from '../../../main/xlsx/contract'
import type { Book } from '../book/book'
import { cellSelection, type Selection } from '../model/selection'
import { namedCells, referenceText } from './references'

export interface SheetCells {
  sheetId: string
  area: CellArea
}

/** Undefined for anything but cells of this workbook. `homeId` is the sheet that needs no name. */
export function readRanges(book: Book, homeId: string, text: string): SheetCells[] | undefined {
  const formula = `=${text.trim().replace(/^=/, '')}`
  const named = namedCells(formula)
  const rest = named.reduceRight((left, { from, to }) => left.slice(0, from) + left.slice(to), formula)
  if (named.length === 0 || !/^=[\s,;()]*$/.test(rest)) return undefined
  const found = named.flatMap(({ sheetName, area }) => {
    const sheet = book.workbook.sheets.find(({ id, name }) =>
      sheetName === undefined ? id === homeId : name.toLowerCase() === sheetName.toLowerCase(),
    )
    return sheet ? [{ sheetId: sheet.id, area }] : []
  })
  return found.length === named.length ? found : undefined
}

/** Areas of the sheet itself, as rules and protected ranges have them. */
export function readAreas(book: Book, homeId: string, text: string): CellArea[] | undefined {
  const ranges = readRanges(book, homeId, text)
  return ranges?.every(({ sheetId }) => sheetId === homeId) ? ranges.map(({ area }) => area) : undefined
}

export function areasText(areas: readonly CellArea[]): string {
  return areas.map(area => referenceText(area)).join(', ')
}

/** As formulas of other sheets and programs name cells: "Costs!$A$1:$A$9". */
export function fixedReference(book: Book, { sheetId, area }: SheetCells): string {
  return referenceText(area, book.sheet(sheetId).name, 'cr')
}

/** Cells as they were typed, held fast: the list or the name that they are for would else move on with each row. Others stay as they are. */
export function withFixedCells(book: Book, homeId: string, text: string): string {
  const ranges = text.includes('$') ? undefined : readRanges(book, homeId, text)
  return ranges?.map(one => fixedReference(book, one)).join(',') ?? text
}

/** Selects cells that a panel speaks of. */
export function selectionOf(areas: readonly CellArea[]): Selection {
  const last = areas.at(-1)
  if (!last) return cellSelection({ row: 0, column: 0 })
  return { active: { row: last.startRow, column: last.startColumn }, ranges: areas }
}
