// Formulas of the whole workbook, written anew where cells that they name are moved or go.

import type { CellArea } from '../../../main/xlsx/contract'
import type { SheetsEditor } from '../editor/sheets-editor'
import { namedCells } from '../formula/references'
import { editCells, type CellEdit } from '../model/edits/cells'
import type { Place } from '../model/steps'
import type { Sheet, Workbook } from '../model/workbook'

export type FormulaEdits = readonly { sheetId: string; edits: readonly CellEdit[] }[]

/** `rewrite` gets formulas without "=". Those that it answers unchanged stay as they are. */
export function rewrittenFormulas(
  { book, api, file }: SheetsEditor,
  rewrite: (formula: string, home: Sheet, place: Place) => string,
): Promise<FormulaEdits> {
  const steps = book.workbook.steps.length
  return Promise.all(
    book.workbook.sheets.map(async sheet => {
      const edits: CellEdit[] = []
      const add = (rowId: number, columnId: number, formula: string): void => {
        const [row, column] = [sheet.rows.placeOf(rowId), sheet.columns.placeOf(columnId)]
        if (row === undefined || column === undefined) return
        const text = rewrite(formula, sheet, { row, column })
        if (text !== formula) edits.push({ row, column, content: { value: null, formula: { text, steps } } })
      }
      for (const { row, column, value } of sheet.cells) {
        if (value.content?.formula) add(row, column, book.formula(sheet, value.content.formula))
      }
      if (sheet.source !== undefined) {
        const { cells } = await api.readFormulaCells({ sessionId: file.sessionId, sheetId: sheet.source })
        for (const { row, column, formula } of cells) {
          if (formula === undefined || sheet.cells.get(row, column)?.content) continue
          add(row, column, book.formula(sheet, { text: formula, steps: 0 }))
        }
      }
      return { sheetId: sheet.id, edits }
    }),
  )
}

export function withFormulas(workbook: Workbook, changed: FormulaEdits): Workbook {
  return changed.reduce((now, { sheetId, edits }) => (edits.length > 0 ? editCells(now, sheetId, edits) : now), workbook)
}

/** Before cells go: what names nothing else says so. No save would write a formula that names removed cells. */
export function formulasWithout(editor: SheetsEditor, sheet: Sheet, isGone: (area: CellArea) => boolean): Promise<FormulaEdits> {
  return rewrittenFormulas(editor, (formula, home) => {
    let text = `=${formula}`
    for (const { from, to, sheetName = home.name, area } of namedCells(text).toReversed()) {
      if (sheetName.toLowerCase() === sheet.name.toLowerCase() && isGone(area)) text = `${text.slice(0, from)}#REF!${text.slice(to)}`
    }
    return text.slice(1)
  })
}
