// Whoever adds an entry to a list that is no table writes its figures, and means that the list goes on to reckon with them.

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
export function continueFormulas(editor: SheetsEditor, { sheetId, area }: SheetCells): Place[] {
  const { book } = editor
  const sheet = book.sheet(sheetId)
  const { startRow, endRow, startColumn, endColumn } = area
  if (startRow < 2) return []
  const formulaAt = (place: Place): string | undefined => {
    const { formula } = book.cell(sheet, place)
    return formula && book.formula(sheet, formula)
  }
  const isWritten = (place: Place): boolean => {
    const { value, formula } = book.cell(sheet, place)
    return formula !== undefined || (value !== null && value !== '')
  }
  const [above, before] = [startRow - 1, startRow - 2]
  /** Below amounts, "see note" is no amount. */
  const isAlike = (column: number, row: number): boolean => {
    const [cell, model] = [book.cell(sheet, { row, column }), book.cell(sheet, { row: above, column })]
    return cell.formula !== undefined || model.formula !== undefined || typeof cell.value === typeof model.value
  }
  const reckoned = Array.from({ length: book.usedArea(sheet).endColumn + 1 }, (_, column) => column).flatMap(column => {
    const formula = formulaAt({ row: above, column })
    const earlier = formula && formulaAt({ row: before, column })
    return earlier && movedFormula(earlier, { row: before, column }, { row: above, column }) === formula ? [{ column, formula }] : []
  })
  if (reckoned.length === 0) return []
  const columns = Array.from({ length: endColumn - startColumn + 1 }, (_, at) => startColumn + at)
  const edits: CellEdit[] = []
  for (let row = startRow; row <= endRow; row++) {
    const written = columns.filter(column => isWritten({ row, column }))
    if (written.some(column => isTotal(`=${formulaAt({ row, column }) ?? ''}`, { row, column }))) return []
    const known = new Set(written)
    for (const { column, formula } of reckoned) {
      if (known.has(column) || isWritten({ row, column })) continue
      const next = movedFormula(formula, { row: above, column }, { row, column })
      const own = namedCells(`=${next}`).filter(({ sheetName, area: named }) => !sheetName && named.startRow <= row && named.endRow >= row)
      const isKnown = own.every(({ area: { startColumn: from, endColumn: to } }) => {
        const there = [...known].filter(one => one >= from && one <= to && isAlike(one, row))
        return there.length === to - from + 1
      })
      const isRefused = refusalOf(editor, [{ startRow: row, endRow: row, startColumn: column, endColumn: column }]) !== undefined
      if (own.length === 0 || !isKnown || isRefused) continue
      known.add(column)
      const style = styleEditOf(book.cell(sheet, { row: above, column }).style)
      edits.push({
        row,
        column,
        content: { value: null, formula: { text: next, steps: book.workbook.steps.length } },
        ...(style && { style }),
      })
      // A balance below went on from the row above, and now leaves these out.
      const below = { row: endRow + 1, column }
      const whole = movedFormula(formula, { row: above, column }, below)
      const skipping = withReferences(whole, ({ area: named }, text) =>
        named.startRow === endRow && named.endRow === endRow ? text.replace(/\d+$/, String(startRow)) : text,
      )
      if (row === endRow && whole !== skipping && formulaAt(below) === skipping) {
        edits.push({ ...below, content: { value: null, formula: { text: whole, steps: book.workbook.steps.length } } })
      }
    }
  }
  if (edits.length > 0) editor.edit(workbook => editCells(workbook, sheetId, edits))
  return edits.map(({ row, column }) => ({ row, column }))
}
