// What the selected cells hold: cleared, merged, and filled from their neighbours.

import type { CellArea } from '../../../main/xlsx/contract'
import { overlaps } from '../../../main/xlsx/package'
import type { Book } from '../book/book'
import { readEntered } from '../book/read-cells'
import type { SheetsEditor } from '../editor/sheets-editor'
import { filteredOut } from '../book/filters-now'
import { editCells, type CellEdit } from '../model/edits/cells'
import { withFeature } from '../model/edits/features'
import type { Place } from '../model/steps'
import type { Sheet } from '../model/workbook'
import { isOneCell, lastRange } from '../model/selection'
import { cellsIn, selectedAreas } from './selected-cells'

export async function clearContents(editor: SheetsEditor): Promise<void> {
  const { sheetId } = editor.snapshot
  const isHidden = filteredOut(editor.book, editor.sheet)
  const edits: CellEdit[] = []
  for (const area of selectedAreas(editor)) {
    for await (const { row, cells } of readEntered(editor.book, editor.sheet, area)) {
      if (isHidden?.(row)) continue
      for (const { column, cell } of cells) if (cell.value !== null || cell.formula) edits.push({ row, column, content: { value: null } })
    }
  }
  if (edits.length > 0) editor.edit(workbook => editCells(workbook, sheetId, edits))
}

/** Contents, formats and links. */
export async function clearAll(editor: SheetsEditor): Promise<void> {
  const { sheetId } = editor.snapshot
  const places = await cellsIn(editor, selectedAreas(editor))
  const edits = places.map((place): CellEdit => ({ ...place, content: { value: null }, isStyleReset: true, link: null }))
  editor.edit(workbook => editCells(workbook, sheetId, edits))
}

export function canMerge({ book, sheet, snapshot }: SheetsEditor): boolean {
  return mergeable(book, sheet, [lastRange(snapshot.selection)]).length > 0
}

/** Tables have no merged cells: nothing could save them. */
export function mergeable(book: Book, sheet: Sheet, areas: readonly CellArea[]): CellArea[] {
  const tables = book.feature(sheet, 'tables')
  return areas.filter(area => !tables.some(({ range }) => overlaps(range, area)))
}

/** Merged cells come apart; others are merged, and only the first one keeps what it holds. */
export async function toggleMerge(editor: SheetsEditor): Promise<void> {
  const { book, sheet, snapshot } = editor
  const { sheetId, selection } = snapshot
  const range = lastRange(selection)
  const merged = book.feature(sheet, 'merges')
  const inside = merged.filter(area => overlaps(area, range))
  if (inside.length > 0) {
    return editor.edit(workbook =>
      withFeature(
        workbook,
        sheetId,
        'merges',
        merged.filter(area => !inside.includes(area)),
      ),
    )
  }
  if (isOneCell(range) || !canMerge(editor)) return
  const cleared = (await filledBesidesFirst(editor, range)).map((place): CellEdit => ({ ...place, content: { value: null } }))
  editor.edit(workbook => withFeature(editCells(workbook, sheetId, cleared), sheetId, 'merges', [...merged, range]), {
    selection: { active: { row: range.startRow, column: range.startColumn }, ranges: [range] },
  })
}

/** Whether texts or numbers would be lost by merging. */
export async function losesByMerging(editor: SheetsEditor): Promise<boolean> {
  const range = lastRange(editor.snapshot.selection)
  if (editor.book.feature(editor.sheet, 'merges').some(area => overlaps(area, range))) return false
  return (await filledBesidesFirst(editor, range)).length > 0
}

async function filledBesidesFirst({ book, sheet }: SheetsEditor, range: CellArea): Promise<Place[]> {
  const places: Place[] = []
  for await (const { row, cells } of readEntered(book, sheet, range)) {
    for (const { column, cell } of cells) {
      const isFirst = row === range.startRow && column === range.startColumn
      if (!isFirst && (cell.value !== null || cell.formula)) places.push({ row, column })
    }
  }
  return places
}
