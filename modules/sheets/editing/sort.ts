// Rows of an area in the order of one or more of their columns.

import { LAST_ROW, type CellArea, type CellScalar } from '../../../main/xlsx/contract'
import { getUiLang } from '../../../common'
import type { Cell } from '../book/book'
import { readRows } from '../book/read-cells'
import { styleEditOf } from '../book/styles'
import type { SheetsEditor } from '../editor/sheets-editor'
import { filteredOut } from '../features/filters/filters-now'
import { editCells, type CellEdit } from '../model/edits/cells'
import { copiedContent } from './fill'
import { selectedList } from './selected-cells'

export interface SortKey {
  column: number
  isDescending: boolean
}

/** By the active cell's column. One cell stands for all that belong to it. */
export async function sortSelection(editor: SheetsEditor, isDescending: boolean): Promise<void> {
  const { active } = editor.snapshot.selection
  const area = await selectedList(editor)
  const hasHeader = await looksLikeHeader(editor, area)
  await sortArea(editor, hasHeader ? { ...area, startRow: area.startRow + 1 } : area, [{ column: active.column, isDescending }])
}

export async function sortArea(editor: SheetsEditor, area: CellArea, keys: readonly SortKey[]): Promise<void> {
  const { book, sheet, snapshot, calculation } = editor
  if (area.startRow >= area.endRow) return
  await calculation.settle(keys.map(({ column }) => ({ sheetId: sheet.id, area: { ...area, startColumn: column, endColumn: column } })))
  // What a filter hides stays where it is: else other rows would be hidden.
  const isHidden = filteredOut(book, sheet)
  const rows: { row: number; cells: Map<number, Cell> }[] = []
  for (let row = area.startRow; row <= Math.min(area.endRow, LAST_ROW); row++) if (!isHidden?.(row)) rows.push({ row, cells: new Map() })
  const byPlace = new Map(rows.map(({ row, cells }) => [row, cells]))
  for await (const { row, cells } of readRows(book, sheet, area)) {
    for (const { column, cell } of cells) byPlace.get(row)?.set(column, cell)
  }
  const order = sortOrder(getUiLang())
  const sorted = rows.toSorted((a, b) => {
    for (const { column, isDescending } of keys) {
      const compared = order(a.cells.get(column)?.value ?? null, b.cells.get(column)?.value ?? null, isDescending)
      if (compared !== 0) return compared
    }
    return 0
  })
  const edits: CellEdit[] = []
  for (const [at, { row: from, cells }] of sorted.entries()) {
    const to = rows[at]!.row
    if (from === to) continue
    for (let column = area.startColumn; column <= area.endColumn; column++) {
      const cell = cells.get(column)
      if (!cell && !rows[at]!.cells.has(column)) continue
      const style = cell && styleEditOf(cell.style)
      // A formula mostly counts from its own row, and keeps its result.
      const content = cell
        ? { ...copiedContent(editor, cell, { row: from, column }, { row: to, column }), value: cell.value }
        : { value: null }
      edits.push({ row: to, column, content, isStyleReset: true, ...(style && Object.keys(style).length > 0 && { style }) })
    }
  }
  if (edits.length === 0) return
  editor.edit(workbook => editCells(workbook, snapshot.sheetId, edits), {
    selection: { active: snapshot.selection.active, ranges: [area] },
  })
}

/** Numbers, texts, truth values; empty cells come last in both directions. */
export function sortOrder(locale: string): (a: CellScalar, b: CellScalar, isDescending: boolean) => number {
  const { compare } = new Intl.Collator(locale, { numeric: true, sensitivity: 'base' })
  const rank = (value: CellScalar): number => (typeof value === 'number' ? 0 : typeof value === 'string' ? 1 : 2)
  return (a, b, isDescending) => {
    const [isEmptyA, isEmptyB] = [a === null || a === '', b === null || b === '']
    if (isEmptyA || isEmptyB) return Number(isEmptyA) - Number(isEmptyB)
    const order = rank(a) - rank(b) || (typeof a === 'string' ? compare(a, b as string) : Number(a) - Number(b))
    return isDescending ? -order : order
  }
}

/** Texts over a column of something else, or all of them bold over plain ones. The cells may be far from those that are shown. */
export async function looksLikeHeader({ book, sheet }: SheetsEditor, area: CellArea): Promise<boolean> {
  if (area.endRow <= area.startRow) return false
  const width = area.endColumn - area.startColumn + 1
  const found: Cell[][] = [[], []]
  for await (const { row, cells } of readRows(book, sheet, { ...area, endRow: area.startRow + 1 })) {
    found[row - area.startRow] = cells.map(({ cell }) => cell)
  }
  const [first, second] = found as [Cell[], Cell[]]
  if (first.length < width || !first.every(({ value }) => typeof value === 'string')) return false
  const areTexts = second.every(({ value }) => typeof value === 'string' || value === null)
  return !areTexts || (first.every(({ style }) => style.bold) && !second.every(({ style }) => style.bold))
}
