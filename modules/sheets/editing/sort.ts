// Rows of an area in the order of one or more of their columns, or without those that are there twice.

import { LAST_ROW, type CellArea, type CellScalar } from '../../../main/xlsx/contract'
import { getUiLang } from '../../../common'
import type { Cell } from '../book/book'
import { readRows } from '../book/read-cells'
import { styleEditOf } from '../book/styles'
import type { SheetsEditor } from '../editor/sheets-editor'
import { filteredOut } from '../features/filters/filters-now'
import { editCells, type CellEdit } from '../model/edits/cells'
import { contains } from '../selection/selection'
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
  if (area.startRow >= area.endRow) return
  const list = await readList(
    editor,
    area,
    keys.map(({ column }) => ({ ...area, startColumn: column, endColumn: column })),
  )
  const order = sortOrder(getUiLang())
  const sorted = list.rows.toSorted((a, b) => {
    for (const { column, isDescending } of keys) {
      const compared = order(a.cells[column]?.value ?? null, b.cells[column]?.value ?? null, isDescending)
      if (compared !== 0) return compared
    }
    return 0
  })
  placeRows(editor, list, sorted)
}

/** Of rows with the same values the first stays, and the others close up. Answers how many rows are left, and how many went. */
export async function removeDuplicates(editor: SheetsEditor): Promise<{ left: number; removed: number }> {
  const selected = await selectedList(editor)
  const area = (await looksLikeHeader(editor, selected)) ? { ...selected, startRow: selected.startRow + 1 } : selected
  const list = await readList(editor, area, [area])
  const seen = new Set<string>()
  const kept = list.rows.filter(({ cells }) => {
    const filled = cells.flatMap((cell, column) => {
      const value = cell?.value ?? ''
      return value === '' ? [] : [column, typeof value === 'string' ? value.toLowerCase() : value]
    })
    const key = JSON.stringify(filled)
    return !seen.has(key) && seen.add(key)
  })
  placeRows(editor, list, kept)
  return { left: kept.length, removed: list.rows.length - kept.length }
}

interface ListRow {
  row: number
  /** By column. */
  cells: readonly (Cell | undefined)[]
}

/** With where the user was when he asked: he may have gone elsewhere since. */
interface List {
  area: CellArea
  rows: readonly ListRow[]
  snapshot: SheetsEditor['snapshot']
}

/** The results in `compared` must be right. */
async function readList(editor: SheetsEditor, area: CellArea, compared: readonly CellArea[]): Promise<List> {
  const { book, snapshot, calculation } = editor
  const { sheetId } = snapshot
  for (;;) {
    const { workbook } = book
    const sheet = book.sheet(sheetId)
    await calculation.settle(compared.map(one => ({ sheetId, area: one })))
    // What a filter hides stays where it is: else other rows would be hidden.
    const isHidden = filteredOut(book, sheet)
    const rows: { row: number; cells: (Cell | undefined)[] }[] = []
    for (let row = area.startRow; row <= Math.min(area.endRow, LAST_ROW); row++) if (!isHidden?.(row)) rows.push({ row, cells: [] })
    const byPlace = new Map(rows.map(({ row, cells }) => [row, cells]))
    for await (const { row, cells } of readRows(book, sheet, area)) {
      const known = byPlace.get(row)
      if (known) for (const { column, cell } of cells) known[column] = cell
    }
    // What somebody has entered meanwhile would be lost.
    if (book.workbook === workbook) return { area, rows, snapshot }
  }
}

/** What comes after the last of the new rows becomes empty. */
function placeRows(editor: SheetsEditor, { area, rows, snapshot }: List, next: readonly ListRow[]): void {
  if (rows.every(({ row }, at) => next[at]?.row === row)) return
  const edits = function* (): Generator<CellEdit> {
    for (const [at, { row: to, cells: before }] of rows.entries()) {
      const { row: from, cells } = next[at] ?? { row: to, cells: [] }
      if (next[at]?.row === to) continue
      for (let column = area.startColumn; column <= area.endColumn; column++) {
        const [cell, old] = [cells[column], before[column]]
        if (!cell && !old) continue
        const content = cell ? copiedContent(editor, cell, { row: from, column }, { row: to, column }) : { value: null }
        // A formula mostly counts from its own row, and keeps its result.
        if (cell?.formula) content.value = cell.value
        // The columns of a list mostly have one format, which then stays as the file has it.
        if (cell?.style === old?.style) yield { row: to, column, content }
        else yield { row: to, column, content, isStyleReset: true, style: cell && styleEditOf(cell.style) }
      }
    }
  }
  const { active } = snapshot.selection
  const filled = next.length < rows.length ? { ...area, endRow: rows[next.length - 1]!.row } : area
  // Who sorts by the button of a header stays there.
  const selection = contains(filled, active) ? { active, ranges: [filled] } : snapshot.selection
  editor.edit(workbook => editCells(workbook, snapshot.sheetId, edits()), { selection })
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
