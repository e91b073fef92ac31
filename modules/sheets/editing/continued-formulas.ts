// Whoever adds an entry to a list that is no table writes its figures, and means that the list goes on to reckon with them.

import { LAST_COLUMN } from '../../../main/xlsx/contract'
import type { Book } from '../book/book'
import { readEntered, type EnteredCell } from '../book/read-cells'
import { styleEditOf } from '../book/styles'
import type { SheetsEditor } from '../editor/sheets-editor'
import type { SheetCells } from '../formula/cell-ranges'
import { movedFormula, namedCells, withReferences } from '../formula/references'
import { editCells, type CellEdit } from '../model/edits/cells'
import type { Place } from '../model/steps'
import { refusalOf } from './guard'
import { isTotal } from './longer-sums'

/**
 * `area` has just been written. Empty cells beside it get the formulas that the rows above have in their columns, if these reckon with what
 * was written. Answers them by their places.
 */
export async function continueFormulas(editor: SheetsEditor, written: SheetCells): Promise<Place[]> {
  for (;;) {
    const { workbook } = editor.book
    const cells = await cellsAround(editor.book, written)
    // Somebody else has changed something meanwhile.
    if (editor.book.workbook === workbook) return continueAmong(editor, written, cells)
  }
}

type CellsByRow = ReadonlyMap<number, ReadonlyMap<number, EnteredCell>>

/** From the file too: what is written there may be on no screen. */
async function cellsAround(book: Book, { sheetId, area: { startRow, endRow } }: SheetCells): Promise<CellsByRow> {
  const sheet = book.sheet(sheetId)
  const rows = new Map<number, ReadonlyMap<number, EnteredCell>>()
  const area = { startRow: Math.max(0, startRow - 2), endRow: endRow + 2, startColumn: 0, endColumn: LAST_COLUMN }
  for await (const { row, cells } of readEntered(book, sheet, area)) rows.set(row, new Map(cells.map(({ column, cell }) => [column, cell])))
  return rows
}

function continueAmong(editor: SheetsEditor, { sheetId, area }: SheetCells, cells: CellsByRow): Place[] {
  const { book } = editor
  const sheet = book.sheet(sheetId)
  const { startRow, endRow, startColumn, endColumn } = area
  const cellAt = ({ row, column }: Place): EnteredCell | undefined => cells.get(row)?.get(column)
  const formulaAt = (place: Place): string | undefined => {
    const formula = cellAt(place)?.formula
    return formula && book.formula(sheet, formula)
  }
  const isWritten = (place: Place): boolean => {
    const { value = null, formula } = cellAt(place) ?? {}
    return formula !== undefined || (value !== null && value !== '')
  }
  const [above, before, below] = [startRow - 1, startRow - 2, endRow + 1]
  /** Below amounts, "see note" is no amount. */
  const isAlike = (column: number, row: number, from: number): boolean => {
    const [cell, model] = [cellAt({ row, column }), cellAt({ row: from, column })]
    return cell?.formula !== undefined || model?.formula !== undefined || typeof (cell?.value ?? null) === typeof (model?.value ?? null)
  }
  const reckoned = Array.from({ length: book.usedArea(sheet).endColumn + 1 }, (_, column) => column).flatMap(column => {
    const isLike = (from: number, other: number): boolean => {
      const [formula, next] = [formulaAt({ row: from, column }), formulaAt({ row: other, column })]
      return formula !== undefined && next !== undefined && movedFormula(next, { row: other, column }, { row: from, column }) === formula
    }
    // At the start of a list, below its header, there is none above.
    const isFirst = isWritten({ row: above, column }) && isLike(below, below + 1)
    const from = isLike(above, before) || isLike(above, below) ? above : isFirst ? below : undefined
    return from === undefined ? [] : [{ column, from, formula: formulaAt({ row: from, column })! }]
  })
  if (reckoned.length === 0) return []
  const columns = Array.from({ length: endColumn - startColumn + 1 }, (_, at) => startColumn + at)
  const edits: CellEdit[] = []
  for (let row = startRow; row <= endRow; row++) {
    const written = columns.filter(column => isWritten({ row, column }))
    if (written.some(column => isTotal(`=${formulaAt({ row, column }) ?? ''}`, { row, column }))) return []
    // An entry may come bit by bit.
    const known = new Set(Array.from(cells.get(row)?.keys() ?? []).filter(column => isWritten({ row, column })))
    const fresh = new Set(written)
    for (const { column, from, formula } of reckoned) {
      if (known.has(column) || isWritten({ row, column })) continue
      const next = movedFormula(formula, { row: from, column }, { row, column })
      const own = namedCells(`=${next}`).filter(({ sheetName, area: named }) => !sheetName && named.startRow <= row && named.endRow >= row)
      const isFresh = own.some(({ area: named }) => Array.from(fresh).some(one => one >= named.startColumn && one <= named.endColumn))
      const isKnown = own.every(({ area: named }) => {
        const there = [...known].filter(one => one >= named.startColumn && one <= named.endColumn && isAlike(one, row, from))
        // What counts from the first entry on cannot be had from those below.
        return there.length === named.endColumn - named.startColumn + 1 && (from < row || named.startRow === named.endRow)
      })
      const isRefused = refusalOf(editor, [{ startRow: row, endRow: row, startColumn: column, endColumn: column }]) !== undefined
      if (!isFresh || !isKnown || isRefused) continue
      known.add(column)
      fresh.add(column)
      const style = styleEditOf(cellAt({ row: from, column })!.style)
      edits.push({
        row,
        column,
        content: { value: null, formula: { text: next, steps: book.workbook.steps.length } },
        ...(style && { style }),
      })
      // A balance below went on from the row above, and now leaves these out.
      const following = { row: below, column }
      const whole = movedFormula(formula, { row: from, column }, following)
      const skipping = withReferences(whole, ({ area: named }, text) =>
        named.startRow === endRow && named.endRow === endRow ? text.replace(/\d+$/, String(startRow)) : text,
      )
      if (row === endRow && whole !== skipping && formulaAt(following) === skipping) {
        edits.push({ ...following, content: { value: null, formula: { text: whole, steps: book.workbook.steps.length } } })
      }
    }
  }
  if (edits.length > 0) editor.edit(workbook => editCells(workbook, sheetId, edits))
  return edits.map(({ row, column }) => ({ row, column }))
}
