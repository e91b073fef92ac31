// Cells dragged to another place. Formulas go on naming what they named.

import type { CellArea } from '../../../main/xlsx/contract'
import { readRows } from '../book/read-cells'
import { styleEditOf } from '../book/styles'
import type { SheetsEditor } from '../editor/sheets-editor'
import { marksOf, namedCells, referenceText } from '../formula/references'
import { editCells, type CellEdit } from '../model/edits/cells'
import { withFeature } from '../model/edits/features'
import { moveRows } from '../model/edits/lines'
import type { Place } from '../model/steps'
import type { Sheet } from '../model/workbook'
import { contains, isWholeRows } from '../selection/selection'
import { copiedContent } from './fill'
import { overlaps } from './guard'

export interface MoveHow {
  isCopying: boolean
  /** Whole rows push the others apart instead of taking their place. */
  isInserting: boolean
}

export async function moveCells(editor: SheetsEditor, from: CellArea, to: Place, { isCopying, isInserting }: MoveHow): Promise<void> {
  const { book, sheet, snapshot } = editor
  const { sheetId } = snapshot
  const [rows, columns] = [to.row - from.startRow, to.column - from.startColumn]
  const target = { startRow: to.row, endRow: from.endRow + rows, startColumn: to.column, endColumn: from.endColumn + columns }
  const selection = { active: to, ranges: [target] }
  if (isInserting && !isCopying && isWholeRows(from)) {
    const count = from.endRow - from.startRow + 1
    const before = rows > 0 ? to.row + count : to.row
    if (before >= from.startRow && before <= from.endRow + 1) return
    return editor.edit(workbook => moveRows(workbook, sheetId, from.startRow, count, before), { selection })
  }
  const [written, cleared]: [CellEdit[], CellEdit[]] = [[], []]
  for await (const { row, cells } of readRows(book, sheet, from)) {
    for (const { column, cell } of cells) {
      const [old, next] = [
        { row, column },
        { row: row + rows, column: column + columns },
      ]
      const style = styleEditOf(cell.style)
      // A formula that is moved goes on naming the same cells; a copy counts from its new place.
      written.push({ ...next, content: copiedContent(editor, cell, isCopying ? old : next, next), isStyleReset: true, style })
      if (!isCopying) cleared.push({ ...old, content: { value: null }, isStyleReset: true })
    }
  }
  const overwritten: CellEdit[] = []
  for await (const { row, cells } of readRows(book, sheet, target)) {
    for (const { column } of cells) overwritten.push({ row, column, content: { value: null }, isStyleReset: true })
  }
  const followed = isCopying ? [] : await followingFormulas(editor, sheet, from, rows, columns)
  const merges = book.feature(sheet, 'merges')
  const inside = merges.filter(area => overlaps(area, from))
  const moved = inside.map(area => ({
    startRow: area.startRow + rows,
    endRow: area.endRow + rows,
    startColumn: area.startColumn + columns,
    endColumn: area.endColumn + columns,
  }))
  editor.edit(
    workbook => {
      let next = editCells(workbook, sheetId, [...overwritten, ...cleared, ...written])
      for (const { sheetId: other, edits } of followed) next = editCells(next, other, edits)
      if (inside.length === 0) return next
      const kept = merges.filter(area => (isCopying || !inside.includes(area)) && !overlaps(area, target))
      return withFeature(next, sheetId, 'merges', [...kept, ...moved])
    },
    { selection },
  )
}

/** Formulas elsewhere that name only cells that are moved. */
async function followingFormulas(
  editor: SheetsEditor,
  moved: Sheet,
  from: CellArea,
  rows: number,
  columns: number,
): Promise<{ sheetId: string; edits: CellEdit[] }[]> {
  const { book, api, file } = editor
  const steps = book.workbook.steps.length
  const follow = (text: string, home: Sheet): string => {
    let next = `=${text}`
    for (const { from: start, to, sheetName, area } of namedCells(next).toReversed()) {
      const isThere = sheetName === undefined ? home === moved : sheetName.toLowerCase() === moved.name.toLowerCase()
      const isInside =
        contains(from, { row: area.startRow, column: area.startColumn }) && contains(from, { row: area.endRow, column: area.endColumn })
      if (!isThere || !isInside) continue
      const place = {
        startRow: area.startRow + rows,
        endRow: area.endRow + rows,
        startColumn: area.startColumn + columns,
        endColumn: area.endColumn + columns,
      }
      next = next.slice(0, start) + referenceText(place, sheetName, marksOf(next.slice(start, to))) + next.slice(to)
    }
    return next.slice(1)
  }
  return Promise.all(
    book.workbook.sheets.map(async sheet => {
      const edits: CellEdit[] = []
      const add = (rowId: number, columnId: number, text: string): void => {
        const [row, column] = [sheet.rows.placeOf(rowId), sheet.columns.placeOf(columnId)]
        // Those that are moved themselves have been written already.
        if (row === undefined || column === undefined || (sheet === moved && contains(from, { row, column }))) return
        const next = follow(text, sheet)
        if (next !== text) edits.push({ row, column, content: { value: null, formula: { text: next, steps } } })
      }
      for (const { row, column, value } of sheet.cells) {
        if (value.content?.formula) add(row, column, book.formula(sheet, value.content.formula))
      }
      if (sheet.source !== undefined) {
        const { cells } = await api.readFormulaCells({ sessionId: file.sessionId, sheetId: sheet.source })
        for (const { row, column, formula } of cells) {
          if (formula !== undefined && !sheet.cells.get(row, column)?.content)
            add(row, column, book.formula(sheet, { text: formula, steps: 0 }))
        }
      }
      return { sheetId: sheet.id, edits }
    }),
  )
}
