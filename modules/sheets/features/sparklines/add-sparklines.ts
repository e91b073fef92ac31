// New sparklines: one cell for each row or column of the values, or one for all of them.

import type { CellArea } from '../../../../main/xlsx/contract'
import { toA1Address } from '../../../../main/xlsx/package'
import type { SheetsEditor } from '../../editor/sheets-editor'
import { fixedReference, type SheetCells } from '../../formula/cell-ranges'
import { withFeature } from '../../model/edits/features'
import type { SparklineGroup } from '../../model/features/sparklines'

/** Cells of one group; more cells make more groups. */
const MOST_CELLS = 500

type Cells = SparklineGroup['cells']

/** Undefined when the places do not fit the values. */
export function sparklineCells(editor: SheetsEditor, values: SheetCells, places: CellArea): Cells | undefined {
  const { area } = values
  const [rows, columns] = [area.endRow - area.startRow + 1, area.endColumn - area.startColumn + 1]
  const [placeRows, placeColumns] = [places.endRow - places.startRow + 1, places.endColumn - places.startColumn + 1]
  // Either number may be 1, and the larger one then gives the direction in which the places run.
  const count = placeRows * placeColumns
  if (placeRows > 1 && placeColumns > 1) return undefined
  // An empty `part` gives the whole area; one with rows or columns gives a strip of it.
  const reference = (part: Partial<CellArea>): string => fixedReference(editor.book, { ...values, area: { ...area, ...part } })
  const cell = (at: number): string =>
    toA1Address(places.startRow + (placeRows > 1 ? at : 0), places.startColumn + (placeColumns > 1 ? at : 0))
  // A single place takes all the values, so these have to be one row or one column themselves.
  if (count === 1) return rows === 1 || columns === 1 ? [{ cell: cell(0), sourceRef: reference({}) }] : undefined
  // Where the count fits rows and columns alike, the direction of the places decides. For values
  // of 3 by 3, three places down a column take a row each, and three along a row take a column
  // each. For 3 rows by 5 columns, three places take rows whichever way they run.
  const runAcross = count === rows && (count !== columns || placeRows > 1)
  if (!runAcross && count !== columns) return undefined
  return Array.from({ length: count }, (_, at) => ({
    cell: cell(at),
    sourceRef: reference(
      runAcross
        ? { startRow: area.startRow + at, endRow: area.startRow + at }
        : { startColumn: area.startColumn + at, endColumn: area.startColumn + at },
    ),
  }))
}

export function hasSparkline({ book, sheet }: SheetsEditor, cells: Cells): boolean {
  // One set for the cells of all groups, so that each new cell costs one lookup.
  const taken = new Set(book.feature(sheet, 'sparklines').flatMap(group => group.cells.map(({ cell }) => cell)))
  return cells.some(({ cell }) => taken.has(cell))
}

export function addSparklines(editor: SheetsEditor, group: Pick<SparklineGroup, 'type' | 'color' | 'cells'>): void {
  const { sheetId } = editor.snapshot
  const added: SparklineGroup[] = []
  // 1,200 cells make groups of 500, 500 and 200 with the same type and colour.
  for (let from = 0; from < group.cells.length; from += MOST_CELLS) {
    added.push({ ...group, cells: group.cells.slice(from, from + MOST_CELLS), isNew: true })
  }
  // The groups that are there go in too, because `withFeature` gets the whole list of the sheet.
  const groups = [...editor.book.feature(editor.sheet, 'sparklines'), ...added]
  editor.edit(workbook => withFeature(workbook, sheetId, 'sparklines', groups))
}
