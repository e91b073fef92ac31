// What the selected cells hold: cleared, merged, and filled from their neighbours.

import type { CellArea } from '../../../main/xlsx/contract'
import { overlaps, parseA1Area } from '../../../main/xlsx/package'
import type { Book } from '../book/book'
import { readEntered } from '../book/read-cells'
import type { SheetsEditor } from '../editor/sheets-editor'
import { filteredOut } from '../book/filters-now'
import { editCells, type CellEdit } from '../model/edits/cells'
import { withFeature } from '../model/edits/features'
import type { SheetPivot } from '../model/features/pivot-tables'
import type { Place } from '../model/steps'
import type { Sheet, Workbook } from '../model/workbook'
import { contains, containsArea, isOneCell, lastRange } from '../model/selection'
import type { Refusal } from './guard'
import { cellsIn, selectedAreas } from './selected-cells'

/** With the pivot tables that are selected as a whole, and what these look like. Sparklines go where there is nothing else to clear. */
export async function clearContents(editor: SheetsEditor): Promise<Refusal | undefined> {
  const pivots = selectedPivots(editor).flatMap(({ record }) => parseA1Area(record.outputRef) ?? [])
  const isHidden = filteredOut(editor.book, editor.sheet)
  const edits: CellEdit[] = []
  for (const area of selectedAreas(editor)) {
    for await (const { row, cells } of readEntered(editor.book, editor.sheet, area)) {
      if (isHidden?.(row)) continue
      for (const { column, cell } of cells) {
        const isOfPivot = pivots.some(pivot => contains(pivot, { row, column }))
        if (isOfPivot || cell.value !== null || cell.formula)
          edits.push({ row, column, content: { value: null }, ...(isOfPivot && { isStyleReset: true }) })
      }
    }
  }
  if (edits.length > 0) return clear(editor, edits)
  editor.edit(workbook => withoutSparklines(editor, workbook))
  return undefined
}

/** Contents, formats, links and sparklines. */
export async function clearAll(editor: SheetsEditor): Promise<Refusal | undefined> {
  const places = await cellsIn(editor, selectedAreas(editor))
  const edits = places.map((place): CellEdit => ({ ...place, content: { value: null }, isStyleReset: true, link: null }))
  return clear(editor, edits, workbook => withoutSparklines(editor, workbook))
}

async function clear(
  editor: SheetsEditor,
  edits: readonly CellEdit[],
  also = (workbook: Workbook): Workbook => workbook,
): Promise<Refusal | undefined> {
  const { book, sheet } = editor
  const gone = selectedPivots(editor)
  const left = book.feature(sheet, 'pivotTables').filter(pivot => !gone.includes(pivot))
  const change = (workbook: Workbook): Workbook => {
    const cleared = also(editCells(workbook, sheet.id, edits))
    return gone.length > 0 ? withFeature(cleared, sheet.id, 'pivotTables', left) : cleared
  }
  // Other parts of the file may need the pivot table.
  if (gone.length > 0 && (await editor.calculation.refusalOf(change(book.workbook)))) return 'pivot'
  editor.edit(change)
  return undefined
}

function withoutSparklines(editor: SheetsEditor, workbook: Workbook): Workbook {
  const { book, sheet } = editor
  const areas = selectedAreas(editor)
  const isHidden = filteredOut(book, sheet)
  const isCleared = (cell: string): boolean => {
    const place = parseA1Area(cell)
    return place !== undefined && !isHidden?.(place.startRow) && areas.some(area => overlaps(area, place))
  }
  const groups = book.feature(sheet, 'sparklines')
  if (!groups.some(({ cells }) => cells.some(({ cell }) => isCleared(cell)))) return workbook
  const left = groups.map(group => ({ ...group, cells: group.cells.filter(({ cell }) => !isCleared(cell)) }))
  return withFeature(
    workbook,
    sheet.id,
    'sparklines',
    left.filter(({ cells }) => cells.length > 0),
  )
}

function selectedPivots(editor: SheetsEditor): SheetPivot[] {
  const areas = selectedAreas(editor)
  return editor.book.feature(editor.sheet, 'pivotTables').filter(({ record }) => {
    const pivot = parseA1Area(record.outputRef)
    return pivot !== undefined && areas.some(area => containsArea(area, pivot))
  })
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
