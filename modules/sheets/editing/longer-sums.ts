// New rows between a list and its sums, and new columns before the totals of their rows: what is written there belongs to the list, also for
// charts, names and lists of choices.

import type { CellArea } from '../../../main/xlsx/contract'
import { columnToLetters, formatSheetQualifier, toA1Address } from '../../../main/xlsx/package'
import type { Book } from '../book/book'
import { readEntered } from '../book/read-cells'
import type { SheetsEditor } from '../editor/sheets-editor'
import type { SheetCells } from '../formula/cell-ranges'
import { namedCells, withReferences } from '../formula/references'
import { isWholeColumns } from '../model/selection'
import type { Place } from '../model/steps'
import type { Sheet } from '../model/workbook'
import { loadSources, rewrittenFormulas, withFormulas, withRewrittenSources } from './rewritten-formulas'

export async function lengthenSums(editor: SheetsEditor, lines: SheetCells): Promise<void> {
  await takeInAtEnd(editor, lines)
  await takeInAtStart(editor, lines)
}

/** Where the formulas right behind the new lines end with the line before these, all that have the same stretch now take them in. */
async function takeInAtEnd(editor: SheetsEditor, { sheetId, area }: SheetCells): Promise<void> {
  const { book } = editor
  const isColumns = isWholeColumns(area)
  const [first, last] = isColumns ? [area.startColumn, area.endColumn] : [area.startRow, area.endRow]
  const endOf = ({ endRow, endColumn }: CellArea): number => (isColumns ? endColumn : endRow)
  const startOf = ({ startRow, startColumn }: CellArea): number => (isColumns ? startColumn : startRow)
  for (;;) {
    const { workbook } = book
    const sheet = workbook.sheets.find(({ id }) => id === sheetId)
    if (!sheet || first === 0) return
    const behind = isColumns ? { ...area, startColumn: last + 1, endColumn: last + 1 } : { ...area, startRow: last + 1, endRow: last + 1 }
    const starts = new Set((await areasNamedIn(book, sheet, behind)).flatMap(named => (endOf(named) === first - 1 ? startOf(named) : [])))
    // A single cell is no list.
    starts.delete(first - 1)
    if (starts.size === 0) return
    const lengthened = (formula: string, home: Sheet): string =>
      withReferences(formula, ({ sheetName = home.name, area: named }, written) => {
        const isList = sheetName.toLowerCase() === sheet.name.toLowerCase() && endOf(named) === first - 1 && starts.has(startOf(named))
        return isList ? endingAt(written, isColumns ? { column: last } : { row: last }) : written
      })
    const longer = await rewrittenFormulas(editor, lengthened)
    await loadSources(book)
    // Somebody else has changed something meanwhile.
    if (book.workbook !== workbook) continue
    editor.edit(now => withRewrittenSources(book, withFormulas(now, longer), lengthened))
    return
  }
}

/** The same between the header of a list and its first entry, which the sums of the list begin with. */
async function takeInAtStart(editor: SheetsEditor, { sheetId, area: lines }: SheetCells): Promise<void> {
  const { book } = editor
  const isColumns = isWholeColumns(lines)
  const [first, last] = isColumns ? [lines.startColumn, lines.endColumn] : [lines.startRow, lines.endRow]
  const endOf = ({ endRow, endColumn }: CellArea): number => (isColumns ? endColumn : endRow)
  const startOf = ({ startRow, startColumn }: CellArea): number => (isColumns ? startColumn : startRow)
  const lineOf = ({ row, column }: Place): number => (isColumns ? column : row)
  for (;;) {
    const { workbook } = book
    const sheet = workbook.sheets.find(({ id }) => id === sheetId)
    if (!sheet || first === 0) return
    const before = isColumns
      ? { ...lines, startColumn: first - 1, endColumn: first - 1 }
      : { ...lines, startRow: first - 1, endRow: first - 1 }
    const headed = new Set<number>()
    for await (const { row, cells } of readEntered(book, sheet, before)) {
      for (const { column, cell } of cells) if (typeof cell.value === 'string' && cell.value !== '') headed.add(isColumns ? row : column)
    }
    if (headed.size === 0) return
    const isOfList = (sheetName: string, area: CellArea): boolean =>
      sheetName.toLowerCase() === sheet.name.toLowerCase() &&
      startOf(area) === last + 1 &&
      endOf(area) > last + 1 &&
      headed.has(isColumns ? area.startRow : area.startColumn)
    /** Where the lists end that are counted from elsewhere. */
    const ends = new Set<number>()
    await rewrittenFormulas(editor, (formula, home, place) => {
      for (const { sheetName = home.name, area } of namedCells(`=${formula}`)) {
        const isOutside = home.id !== sheetId || lineOf(place) < startOf(area) || lineOf(place) > endOf(area)
        if (isOutside && isOfList(sheetName, area)) ends.add(endOf(area))
      }
      return formula
    })
    if (ends.size === 0) return
    const lengthened = (formula: string, home: Sheet, place?: Place): string =>
      withReferences(formula, ({ sheetName = home.name, area }, written) => {
        // The last one of the balances counts as far as the total, but goes on with those above it.
        const isAtEnd = place !== undefined && home.id === sheetId && lineOf(place) === endOf(area)
        const isBalance = isAtEnd && !(isColumns ? /\$[A-Z]+\$?\d+$/i : /\$\d+$/).test(written)
        const isWhole = isOfList(sheetName, area) && ends.has(endOf(area)) && !isBalance
        return isWhole ? beginningAt(written, isColumns ? { column: first } : { row: first }) : written
      })
    const longer = await rewrittenFormulas(editor, lengthened)
    await loadSources(book)
    // Somebody else has changed something meanwhile.
    if (book.workbook !== workbook) continue
    editor.edit(now => withRewrittenSources(book, withFormulas(now, longer), (formula, home) => lengthened(formula, home)))
    return
  }
}

/** By cells: the formulas that count a list of several rows and end right above these new cells, which are in one row. */
export async function sumsEndingAbove(editor: SheetsEditor, sheetId: string, cells: readonly Place[]): Promise<Record<string, string>> {
  const found: Record<string, string> = {}
  if (cells.length === 0) return found
  const { name: ownName } = editor.book.sheet(sheetId)
  await rewrittenFormulas(editor, (formula, home, place) => {
    const isHere = home.id === sheetId
    const isShort = namedCells(`=${formula}`).some(({ sheetName = home.name, area }) => {
      // A balance counts up to its own row.
      const isBalance = isHere && place.row === area.endRow
      return !isBalance && sheetName.toLowerCase() === ownName.toLowerCase() && cells.some(cell => isRightBelow(cell, area))
    })
    if (isShort) found[`${isHere ? '' : formatSheetQualifier(home.name) + '!'}${toA1Address(place.row, place.column)}`] = `=${formula}`
    return formula
  })
  return found
}

/** Whether a formula counts a list that ends right above its cell, as totals do. */
export function isTotal(field: string, { row }: Place): boolean {
  return namedCells(field).some(({ area }) => isRightBelow({ row, column: area.startColumn }, area))
}

/** The list right above, in its own column, that a formula adds up. */
export function totalledBy(field: string, place: Place): CellArea | undefined {
  return namedCells(field).find(({ sheetName, area }) => sheetName === undefined && isRightBelow(place, area))?.area
}

function isRightBelow({ row, column }: Place, { startRow, endRow, startColumn, endColumn }: CellArea): boolean {
  return startRow < endRow && endRow === row - 1 && startColumn <= column && column <= endColumn
}

/** By formulas in these cells, on their own sheet. */
async function areasNamedIn(book: Book, sheet: Sheet, area: CellArea): Promise<CellArea[]> {
  const found: CellArea[] = []
  for await (const { cells } of readEntered(book, sheet, area)) {
    for (const { cell } of cells) {
      if (!cell.formula) continue
      found.push(...namedCells(`=${book.formula(sheet, cell.formula)}`).flatMap(named => (named.sheetName === undefined ? named.area : [])))
    }
  }
  return found
}

/** "F$2:F7" that ends one row or column further; "$" stays. */
function endingAt(written: string, line: { row?: number; column?: number }): string {
  return withCorner(written, /([A-Z]+)(\$?)(\d+)$/i, line)
}

function beginningAt(written: string, line: { row?: number; column?: number }): string {
  return withCorner(written, /([A-Z]+)(\$?)(\d+)(?=:)/i, line)
}

function withCorner(written: string, corner: RegExp, { row, column }: { row?: number; column?: number }): string {
  return written.replace(corner, (_, letters: string, mark: string, digits: string) => {
    return `${column === undefined ? letters : columnToLetters(column)}${mark}${row === undefined ? digits : row + 1}`
  })
}
