// Cells as a model names them, and as they are named to it.

import type { Book } from '../book/book'
import { readRanges, type SheetCells } from '../formula/cell-ranges'
import { referenceText } from '../formula/references'
import { withoutTotal } from '../editing/selected-cells'
import type { ToolContext } from './tool-context'

export const CELLS = { type: 'string', description: 'Such as "B2:D9", or "Costs!B2:D9" on another sheet than the one that is shown' }

export function findCells({ desk, places }: Pick<ToolContext, 'desk' | 'places'>, text: unknown): SheetCells {
  const { book } = desk.editor
  const { shownSheet, changedSheet } = places
  // Sheets are told in quotation marks.
  const asked = String(text).replace(/^"(.*)"!/, '$1!')
  const at = asked.lastIndexOf('!')
  // Formulas put names with blanks between apostrophes; models forget them.
  const inQuotes = `'${asked.slice(0, at).replaceAll(/^'|'$/g, '').replaceAll("'", "''")}'${asked.slice(at)}`
  const [found, ...others] = readRanges(book, shownSheet, asked) ?? readRanges(book, shownSheet, inQuotes) ?? []
  if (others.length > 0) throw new Error(`"${asked}" names several ranges. Give one in each call`)
  const names = book.workbook.sheets.map(({ name }) => name).join(', ')
  const meant = book.workbook.sheets.filter(({ id }) => id === shownSheet || id === changedSheet)
  if (found && at < 0 && meant.length > 1) {
    const either = meant.map(({ name }) => referenceText(found.area, name)).join(' or ')
    throw new Error(`"${asked}" could be ${either}, and nothing was done. Name the sheet too`)
  }
  if (found) return found
  throw new Error(`"${asked}" names no cells. Name them as "B2:D9" or "Costs!B2:D9". The sheets are ${names}`)
}

/** Models name a list as far as it goes. Its total would be hidden with other rows, counted twice, or dwarf all else in a chart. */
export async function withoutItsTotal({ desk }: Pick<ToolContext, 'desk'>, { sheetId, area }: SheetCells): Promise<SheetCells> {
  const { book, file } = desk.editor
  const sheet = book.sheet(sheetId)
  if (sheet.source !== undefined) await file.load(sheet.source)
  return { sheetId, area: await withoutTotal(book, sheet, area) }
}

export function reference(book: Book, { sheetId, area }: SheetCells): string {
  return referenceText(area, book.sheet(sheetId).name)
}
