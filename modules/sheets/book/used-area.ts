// How far the cells of a sheet reach that hold something or have a format of their own.

import type { CellArea } from '../../../main/xlsx/contract'
import type { Axis } from '../model/axis'
import type { FileSheet } from '../model/feature'
import type { Sheet } from '../model/workbook'
import type { Results } from './results'

interface Known {
  sheet: Sheet
  inFile: FileSheet | undefined
  area: CellArea
  spills: object | undefined
  /** With the results that have spilled. */
  whole: CellArea
}

export class UsedAreas {
  readonly #known = new Map<string, Known>()

  /** Begins with the first cell of the sheet. */
  of(sheet: Sheet, inFile: FileSheet | undefined, results: Results): CellArea {
    const known = this.#known.get(sheet.id)
    const spills = results.spillsOf(sheet)
    const isKnown = known?.sheet === sheet && known.inFile === inFile
    if (isKnown && known.spills === spills) return known.whole
    const area = isKnown ? known.area : ((known && known.inFile === inFile ? grown(known, sheet) : undefined) ?? wholeArea(sheet, inFile))
    const whole = spills ? { ...area } : area
    for (const { row, column } of results.spilledIn(sheet)) include(whole, sheet, row, column)
    this.#known.set(sheet.id, { sheet, inFile, area, spills, whole })
    return whole
  }
}

/** Only the latest changes count, unless rows have moved or cells are as before. */
function grown({ sheet: old, area }: Known, sheet: Sheet): CellArea | undefined {
  if (old.rows !== sheet.rows || old.columns !== sheet.columns) return undefined
  const next = { ...area }
  for (const { row, column, value } of sheet.cells.changesSince(old.cells)) {
    if (!value) return undefined
    if (value.content || value.style) include(next, sheet, row, column)
  }
  return next
}

function wholeArea(sheet: Sheet, inFile: FileSheet | undefined): CellArea {
  const { rowCount = 1, columnCount = 1 } = inFile?.record ?? {}
  const area = { startRow: 0, startColumn: 0, endRow: lastPlace(sheet.rows, rowCount), endColumn: lastPlace(sheet.columns, columnCount) }
  for (const { row, column, value } of sheet.cells) if (value.content || value.style) include(area, sheet, row, column)
  return area
}

function include(area: CellArea, { rows, columns }: Sheet, rowId: number, columnId: number): void {
  const [row, column] = [rows.placeOf(rowId), columns.placeOf(columnId)]
  if (row === undefined || column === undefined) return
  area.endRow = Math.max(area.endRow, row)
  area.endColumn = Math.max(area.endColumn, column)
}

/** Where the last of the first `count` rows or columns of the file is now. */
function lastPlace(axis: Axis, count: number): number {
  return axis
    .spans(0, axis.length - 1)
    .reduce((last, span) => (span.id < count ? Math.max(last, span.start + Math.min(span.count, count - span.id) - 1) : last), 0)
}
