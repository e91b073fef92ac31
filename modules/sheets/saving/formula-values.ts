// The results that formulas have by now, for programs that show them without calculating. Only those that differ from the file's are sent.

import { OWN_ERRORS, type CellArea, type CellScalar, type WorkbookSaveRequest } from '../../../main/xlsx/contract'
import { parseA1Area } from '../../../main/xlsx/package'
import type { SheetArea } from '../book/calculation'
import type { ResultSize } from '../book/results'
import type { SheetsEditor } from '../editor/sheets-editor'
import type { Place } from '../model/steps'
import type { Sheet, Workbook } from '../model/workbook'
import { readFormulaCells } from '../book/formula-cells'

type SavedResults = Pick<WorkbookSaveRequest, 'formulaValues' | 'hasAllResults'>

interface FormulaPlace extends Place {
  /** What the file has; missing for a new formula. */
  stored?: unknown
  /** How many rows and columns its results take in the file, where they may be several. */
  size?: ResultSize
  /** The user has said which cells they take. */
  isFixed?: boolean
}

/** More would keep the user waiting. Of these only results that have been shown are sent: programs calculate what they open. */
const MAX_FORMULAS = 50_000
/** Results of formulas with several. */
const MAX_RESULTS = 100_000
const PATIENCE_MS = 5_000

export async function resultsFor(editor: SheetsEditor, workbook: Workbook, patienceMs = PATIENCE_MS): Promise<SavedResults> {
  const { calculation } = editor
  if (calculation.isAsInFile) return { formulaValues: [], hasAllResults: true }
  const sheets = await Promise.all(workbook.sheets.map(async sheet => ({ sheet, places: await formulaPlaces(editor, sheet) })))
  const late = new Promise<boolean>(resolve => setTimeout(() => resolve(false), patienceMs))
  const settle = (areasIn: (sheet: Sheet, places: readonly FormulaPlace[]) => CellArea[]): Promise<boolean> => {
    const areas = sheets.flatMap(({ sheet, places }) => areasIn(sheet, places).map((area): SheetArea => ({ sheetId: sheet.id, area })))
    return Promise.race([calculation.settle(areas), late])
  }
  const areFew = sheets.reduce((sum, { places }) => sum + places.length, 0) <= MAX_FORMULAS
  // Only then it is known how many results each has.
  let areSettled = areFew && (await settle((_, places) => areasOf(places)))
  areSettled &&= await settle((sheet, places) => places.flatMap(place => filledArea(editor, sheet, place) ?? []))
  const formulaValues = sheets.flatMap(({ sheet, places }) =>
    places.flatMap(place => {
      const { row, column, stored } = place
      const value = editor.book.results.at(sheet, sheet.rows.idAt(row), sheet.columns.idAt(column))
      const isOwnError = typeof value === 'string' && OWN_ERRORS.includes(value)
      if (isOwnError) areSettled = false
      if (value === undefined || isOwnError) return []
      const area = areSettled ? filledArea(editor, sheet, place) : undefined
      const results = area && resultsIn(editor, sheet, area)
      if (area && !results) areSettled = false
      return value === stored && !results ? [] : { sheetId: sheet.id, row, column, value, ...(results && { results }) }
    }),
  )
  return { formulaValues, hasAllResults: areSettled }
}

/** The area of a formula that has several results, or had. */
function filledArea({ book }: SheetsEditor, sheet: Sheet, { row, column, size: old, isFixed }: FormulaPlace): CellArea | undefined {
  const now = isFixed ? old : book.results.sizeAt(sheet, sheet.rows.idAt(row), sheet.columns.idAt(column))
  if (!now && !old) return undefined
  const [rows, columns] = now ?? [1, 1]
  return { startRow: row, startColumn: column, endRow: row + rows - 1, endColumn: column + columns - 1 }
}

/** Undefined where there are too many, or some are unknown. */
function resultsIn(
  { book }: SheetsEditor,
  sheet: Sheet,
  { startRow, endRow, startColumn, endColumn }: CellArea,
): CellScalar[][] | undefined {
  if ((endRow - startRow + 1) * (endColumn - startColumn + 1) > MAX_RESULTS) return undefined
  const results: CellScalar[][] = []
  for (let row = startRow; row <= endRow; row++) {
    const line: CellScalar[] = []
    for (let column = startColumn; column <= endColumn; column++) {
      const value = book.results.at(sheet, sheet.rows.idAt(row), sheet.columns.idAt(column))
      if (value === undefined) return undefined
      line.push(value)
    }
    results.push(line)
  }
  return results
}

async function formulaPlaces({ api, file }: SheetsEditor, { cells, rows, columns, source }: Sheet): Promise<FormulaPlace[]> {
  const places: FormulaPlace[] = []
  const add = (rowId: number, columnId: number, more: Omit<FormulaPlace, keyof Place>): void => {
    const [row, column] = [rows.placeOf(rowId), columns.placeOf(columnId)]
    if (row !== undefined && column !== undefined) places.push({ row, column, ...more })
  }
  for (const { row, column, value } of cells) if (value.content?.formula) add(row, column, {})
  if (source === undefined) return places
  const stored = await readFormulaCells(api, { sessionId: file.sessionId, sheetId: source })
  for (const { row, column, value, arrayRef, spillRef } of stored) {
    if (!cells.get(row, column)?.content)
      add(row, column, { stored: value, size: sizeOf(arrayRef ?? spillRef), isFixed: arrayRef !== undefined })
  }
  return places
}

function sizeOf(range: string | undefined): ResultSize | undefined {
  const area = range?.includes(':') ? parseA1Area(range) : undefined
  return area && [area.endRow - area.startRow + 1, area.endColumn - area.startColumn + 1]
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
