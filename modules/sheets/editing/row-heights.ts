// Rows grow with what is written into them.

import type { SheetsEditor } from '../editor/sheets-editor'
import { cellText } from '../grid/cell-text'
import type { Grid } from '../grid/grid'
import { PADDING } from '../grid/paint-text'
import { pxToPoints } from '../grid/sheet-lines'
import { lineLook, setLineLook } from '../model/edits/lines'
import type { Sheet, Workbook } from '../model/workbook'
import { overlaps } from './guard'

/** More changed cells at once take too long to measure. */
const MOST_CELLS = 5_000

/**
 * Measures only sheets that are in both workbooks and whose `cells` object is another one. Where
 * `rows` is another one too, the sheet is left out: heights are looked up by the places of the old
 * sheet, which must be those of the new one.
 */
export function withGrownRows(editor: SheetsEditor, grid: Grid, before: Workbook, after: Workbook): Workbook {
  return after.sheets.reduce((now, sheet) => {
    const old = before.sheets.find(({ id }) => id === sheet.id)
    if (!old || old.cells === sheet.cells || old.rows !== sheet.rows) return now
    const heights = neededHeights(editor, grid, old, sheet)
    return [...heights].reduce(
      (grown, [row, px]) => setLineLook(grown, sheet.id, 'rows', row, row, { size: pxToPoints(px), isFitted: true }),
      now,
    )
  }, after)
}

/** Of the rows that are too low, by their places. */
function neededHeights(editor: SheetsEditor, grid: Grid, old: Sheet, sheet: Sheet): Map<number, number> {
  const { book, format } = editor
  const { rows, columns } = grid.linesOf(old)
  const merged = book.feature(old, 'merges')
  const heights = new Map<number, number>()
  // Counts skipped changes too. After the 5,000th the loop ends, and the heights found until then
  // still apply.
  let seen = 0
  for (const { row: rowId, column: columnId, value: change } of sheet.cells.changesSince(old.cells)) {
    if (++seen > MOST_CELLS) break
    const [row, column] = [sheet.rows.placeOf(rowId), sheet.columns.placeOf(columnId)]
    const cell = book.cellOf(sheet, rowId, columnId)
    const { wrapText: isWrapped, fontSize } = cell.style
    // Without wrapping or a font size of its own, a cell asks for no other height. Ids whose line
    // is gone have no place.
    if (!change || row === undefined || column === undefined || !(isWrapped || fontSize) || isSized(editor, sheet, rowId)) continue
    if (merged.some(area => overlaps(area, { startRow: row, endRow: row, startColumn: column, endColumn: column }))) continue
    // Zoom 1 keeps the height that is stored independent of how large the sheet is shown.
    const text = cellText(cell, { measure: grid.measure, zoom: 1, format, room: columns.sizeOf(column) - 2 * PADDING, isWrapped })
    const height = Math.ceil((text?.height ?? 0) + 2)
    // The tallest cell of a row wins: in a row of 20 px, cells that need 34 and 27 leave 34.
    const known = heights.get(row) ?? rows.sizeOf(row)
    // Hidden rows stay so.
    if (known > 0 && height > known) heights.set(row, height)
  }
  return heights
}

/** By hand, here or before. */
function isSized({ book }: SheetsEditor, sheet: Sheet, rowId: number): boolean {
  // What was set here goes before the file. A size that was only fitted lets the row grow again.
  // The file's spans are compared with the id, since the place changes when rows are inserted
  // above.
  const look = lineLook(sheet, 'rows', rowId)
  if (look?.size !== undefined) return !look.isFitted
  return (
    book.fileSheet(sheet)?.rows.some(({ startRow, endRow, customHeight }) => customHeight && rowId >= startRow && rowId <= endRow) ?? false
  )
}
