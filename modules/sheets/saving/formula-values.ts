// The results that formulas have by now, for programs that show them without calculating. Only those that differ from the file's are sent.

import type { CellArea, WorkbookSaveRequest } from '../../../main/xlsx/contract'
import type { SheetArea } from '../book/calculation'
import type { SheetsEditor } from '../editor/sheets-editor'
import type { Place } from '../model/steps'
import type { Sheet, Workbook } from '../model/workbook'

type SavedResults = Pick<WorkbookSaveRequest, 'formulaValues' | 'hasAllResults'>

interface FormulaPlace extends Place {
  /** What the file has; missing for a new formula. */
  stored?: unknown
  /** Its results stand in several cells, of which a save writes the first. */
  isArray?: boolean
}

/** More would keep the user waiting. Of these only results that have been shown are sent: programs calculate what they open. */
const MAX_FORMULAS = 50_000
const PATIENCE_MS = 5_000

export async function resultsFor(editor: SheetsEditor, workbook: Workbook): Promise<SavedResults> {
  if (editor.calculation.isAsInFile) return { formulaValues: [], hasAllResults: true }
  const sheets = await Promise.all(workbook.sheets.map(async sheet => ({ sheet, places: await formulaPlaces(editor, sheet) })))
  const areFew = sheets.reduce((sum, { places }) => sum + places.length, 0) <= MAX_FORMULAS
  const areas = sheets.flatMap(({ sheet, places }) => areasOf(places).map((area): SheetArea => ({ sheetId: sheet.id, area })))
  const hasArrays = sheets.some(({ places }) => places.some(place => place.isArray))
  const areSettled =
    areFew &&
    (await Promise.race([editor.calculation.settle(areas), new Promise<boolean>(resolve => setTimeout(() => resolve(false), PATIENCE_MS))]))
  const formulaValues = sheets.flatMap(({ sheet, places }) =>
    places.flatMap(({ row, column, stored }) => {
      const value = editor.book.results.at(sheet, sheet.rows.idAt(row), sheet.columns.idAt(column))
      return value === undefined || value === stored ? [] : { sheetId: sheet.id, row, column, value }
    }),
  )
  return { formulaValues, hasAllResults: areSettled && !hasArrays }
}

async function formulaPlaces({ api, file }: SheetsEditor, { cells, rows, columns, source }: Sheet): Promise<FormulaPlace[]> {
  const places: FormulaPlace[] = []
  const add = (rowId: number, columnId: number, more: Omit<FormulaPlace, keyof Place>): void => {
    const [row, column] = [rows.placeOf(rowId), columns.placeOf(columnId)]
    if (row !== undefined && column !== undefined) places.push({ row, column, ...more })
  }
  for (const { row, column, value } of cells) if (value.content?.formula) add(row, column, {})
  if (source === undefined) return places
  const { cells: stored } = await api.readFormulaCells({ sessionId: file.sessionId, sheetId: source })
  for (const { row, column, value, arrayRef } of stored) {
    if (!cells.get(row, column)?.content) add(row, column, { stored: value, isArray: arrayRef?.includes(':') })
  }
  return places
}

/** Formulas mostly stand below each other. */
function areasOf(places: readonly Place[]): CellArea[] {
  const areas: CellArea[] = []
  for (const { row, column } of places.toSorted((a, b) => a.column - b.column || a.row - b.row)) {
    const last = areas.at(-1)
    if (last?.startColumn === column && last.endRow === row - 1) last.endRow = row
    else areas.push({ startRow: row, endRow: row, startColumn: column, endColumn: column })
  }
  return areas
}
