// How far a sheet reaches on paper, where its user has chosen no print area.

import type { CellArea } from '../../../../main/xlsx/contract'
import type { Cell } from '../../book/book'
import { readRows } from '../../book/read-cells'
import type { SheetsEditor } from '../../editor/sheets-editor'
import { cellText } from '../../grid/cell-text'
import { PADDING, textAlignment } from '../../grid/paint-text'
import type { SheetLines } from '../../grid/sheet-lines'
import type { TextMeasure } from '../../grid/text-measure'
import type { Sheet } from '../../model/workbook'
import { contains } from '../../model/selection'

/** Beyond these no text is looked at: nobody waits that long for a preview. */
const MOST_CELLS = 100_000

/** All that holds something, with the charts and pictures beside it, and the columns over which the last texts of rows run on. */
export async function printedArea(editor: SheetsEditor, sheet: Sheet, lines: SheetLines, measure: TextMeasure): Promise<CellArea> {
  const { book, format } = editor
  const { rows, columns } = lines
  const used = book.usedArea(sheet)
  const area = { ...used }
  for (const { anchor } of book.feature(sheet, 'drawings')) {
    // What ends at the edge of a cell does not reach into it.
    area.endRow = Math.max(area.endRow, anchor.toRowOffset > 0 ? anchor.toRow : anchor.toRow - 1)
    area.endColumn = Math.max(area.endColumn, anchor.toColumnOffset > 0 ? anchor.toColumn : anchor.toColumn - 1)
  }
  const merged = book.feature(sheet, 'merges')
  const endRow = Math.min(used.endRow, Math.floor(MOST_CELLS / (used.endColumn + 1)))
  let endPx = 0
  for await (const { row, cells } of readRows(editor, sheet, { ...used, endRow })) {
    const last = cells.findLast(({ cell }) => cell.value !== null)
    if (!last || !runsOn(last.cell) || rows.isHidden(row) || columns.isHidden(last.column)) continue
    if (merged.some(one => contains(one, { row, column: last.column }))) continue
    const { width = 0 } = cellText(last.cell, { measure, zoom: 1, format, room: Infinity, isWrapped: false }) ?? {}
    endPx = Math.max(endPx, columns.startOf(last.column) + width + 2 * PADDING)
  }
  return endPx > columns.startOf(area.endColumn + 1) ? { ...area, endColumn: columns.at(endPx - 1) } : area
}

function runsOn(cell: Cell): boolean {
  const { wrapText, shrinkToFit, textRotation, horizontalAlignment = 'left' } = cell.style
  return (
    typeof cell.value === 'string' &&
    !wrapText &&
    !shrinkToFit &&
    !textRotation &&
    horizontalAlignment === 'left' &&
    textAlignment(cell) === 'left'
  )
}
