// New rows between a list and its sums, and new columns before the totals of their rows: what is written there belongs to the list.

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
import { rewrittenFormulas, withFormulas } from './rewritten-formulas'

/** Where the formulas right behind the new lines end with the line before these, all that have the same stretch now take them in. */
export async function lengthenSums(editor: SheetsEditor, { sheetId, area }: SheetCells): Promise<void> {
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
    const longer = await rewrittenFormulas(editor, (formula, home) =>
      withReferences(formula, ({ sheetName = home.name, area: named }, written) => {
        const isList = sheetName.toLowerCase() === sheet.name.toLowerCase() && endOf(named) === first - 1 && starts.has(startOf(named))
        return isList ? endingAt(written, isColumns ? { column: last } : { row: last }) : written
      }),
    )
    // Somebody else has changed something meanwhile.
    if (book.workbook !== workbook) continue
    editor.edit(now => withFormulas(now, longer))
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
function endingAt(written: string, { row, column }: { row?: number; column?: number }): string {
  return written.replace(/([A-Z]+)(\$?)(\d+)$/i, (_, letters: string, mark: string, digits: string) => {
    return `${column === undefined ? letters : columnToLetters(column)}${mark}${row === undefined ? digits : row + 1}`
  })
}
