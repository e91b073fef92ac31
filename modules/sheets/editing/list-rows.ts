// The rows of a list, which commands put into another order.

import { createI18n, getUiLang } from '../../../common'
import { LAST_ROW, type CellArea } from '../../../main/xlsx/contract'
import { overlaps } from '../../../main/xlsx/package'
import type { Cell } from '../book/book'
import { readRows } from '../book/read-cells'
import { styleEditOf } from '../book/styles'
import type { SheetsEditor } from '../editor/sheets-editor'
import { filteredOut } from '../book/filters-now'
import { reorderedFormula } from '../formula/references'
import { editCells, type CellEdit } from '../model/edits/cells'
import { setLineLook } from '../model/edits/lines'
import { contains } from '../model/selection'
import type { Place } from '../model/steps'
import type { Sheet, Workbook } from '../model/workbook'
import { SHEETS_STRINGS } from '../strings'
import { linkEdit, linksIn, placeKey, withMovedNotes } from './at-cells'
import { copiedContent } from './fill'
import { fittedHeight } from './grown-lines'
import { selectedRecords } from './selected-cells'

const translate = createI18n(SHEETS_STRINGS)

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

/** The selected list, and its rows without the header. */
export async function selectedRows(editor: SheetsEditor): Promise<{ list: CellArea; rows: CellArea }> {
  const list = await selectedRecords(editor)
  return { list, rows: (await looksLikeHeader(editor, list)) ? { ...list, startRow: list.startRow + 1 } : list }
}

/** Texts over a column of something else, or all of them bold over plain ones. The cells may be far from those that are shown. */
export async function looksLikeHeader(editor: SheetsEditor, area: CellArea, sheet = editor.sheet): Promise<boolean> {
  if (area.endRow <= area.startRow) return false
  const width = area.endColumn - area.startColumn + 1
  const found: Cell[][] = [[], []]
  for await (const { row, cells } of readRows(editor, sheet, { ...area, endRow: area.startRow + 1 })) {
    found[row - area.startRow] = cells.map(({ cell }) => cell)
  }
  const [first, second] = found as [Cell[], Cell[]]
  if (first.length < width || !first.every(({ value }) => typeof value === 'string')) return false
  const areTexts = second.every(({ value }) => typeof value === 'string' || value === null)
  return !areTexts || (first.every(({ style }) => style.bold) && !second.every(({ style }) => style.bold))
}

export async function readList(editor: SheetsEditor, area: CellArea): Promise<List> {
  const { book, snapshot } = editor
  const { sheetId } = snapshot
  for (;;) {
    const { workbook } = book
    const sheet = book.sheet(sheetId)
    // What a filter hides stays where it is: else other rows would be hidden.
    const isHidden = filteredOut(book, sheet)
    const rows: { row: number; cells: (Cell | undefined)[] }[] = []
    for (let row = area.startRow; row <= Math.min(area.endRow, LAST_ROW); row++) if (!isHidden?.(row)) rows.push({ row, cells: [] })
    const byPlace = new Map(rows.map(({ row, cells }) => [row, cells]))
    for await (const { row, cells } of readRows(editor, sheet, area)) {
      const known = byPlace.get(row)
      if (known) for (const { column, cell } of cells) known[column] = cell
    }
    // What somebody has entered meanwhile would be lost.
    if (book.workbook === workbook) return { area, rows, snapshot }
  }
}

/** They stay where they are, and would hide what comes below them. */
export function hasMergedCells({ book }: SheetsEditor, sheetId: string, area: CellArea): boolean {
  return book.feature(book.sheet(sheetId), 'merges').some(merge => overlaps(merge, area))
}

/**
 * What comes after the last of the new rows becomes empty. `selected` is the list itself, unless another area is given. False when the rows
 * have merged cells, which the user is told.
 */
export function placeRows(editor: SheetsEditor, { area, rows, snapshot }: List, next: readonly ListRow[], selected?: CellArea): boolean {
  if (rows.every(({ row }, at) => next[at]?.row === row)) return true
  if (hasMergedCells(editor, snapshot.sheetId, area)) {
    editor.showError(translate(getUiLang(), 'sortMerged'))
    return false
  }
  const { book } = editor
  const sheet = book.sheet(snapshot.sheetId)
  const links = linksIn(book, sheet, area)
  const linkOf = (row: number, column: number): string | undefined => links.get(placeKey({ row, column }))
  const reordered = (formula: string, from: Place, to: Place): string => reorderedFormula(formula, from, to, sheet.name)
  const edits = function* (): Generator<CellEdit> {
    for (const [at, { row: to, cells: before }] of rows.entries()) {
      const { row: from, cells } = next[at] ?? { row: to, cells: [] }
      if (next[at]?.row === to) continue
      for (let column = area.startColumn; column <= area.endColumn; column++) {
        const [cell, old] = [cells[column], before[column]]
        const link = links.size === 0 ? {} : linkEdit(next[at] && linkOf(from, column), linkOf(to, column))
        if (!cell && !old && !('link' in link)) continue
        const content = cell
          ? copiedContent(book.workbook, sheet.id, cell, { row: from, column }, { row: to, column }, reordered)
          : { value: null }
        // A formula mostly counts from its own row, and keeps its result.
        if (cell?.formula) content.value = cell.value
        // The columns of a list mostly have one format, which then stays as the file has it.
        const isStyled = cell?.style !== old?.style
        yield {
          row: to,
          column,
          content,
          ...(isStyled && { isStyleReset: true, style: cell && styleEditOf(cell.style) }),
          ...link,
        }
      }
    }
  }
  const used = book.usedArea(sheet)
  // What stands beside the list stays, and may need the height that its row has.
  const isAlone = area.startColumn <= used.startColumn && area.endColumn >= used.endColumn
  const { active } = snapshot.selection
  const filled = selected ?? (next.length < rows.length ? { ...area, endRow: rows[next.length - 1]!.row } : area)
  // Who sorts by the button of a header stays there.
  const selection = contains(filled, active) ? { active, ranges: [filled] } : snapshot.selection
  const rowAfter = new Map(rows.map(({ row }) => [row, undefined as number | undefined]))
  for (const [at, { row }] of next.entries()) rowAfter.set(row, rows[at]!.row)
  const placeAfter = ({ row, column }: Place): Place | undefined => {
    if (!rowAfter.has(row) || !contains(area, { row, column })) return { row, column }
    const after = rowAfter.get(row)
    return after === undefined ? undefined : { row: after, column }
  }
  const isStillThere = editor.snapshot.sheetId === snapshot.sheetId && editor.snapshot.selection === snapshot.selection
  editor.edit(
    workbook => {
      const placed = editCells(workbook, sheet.id, edits())
      return withMovedNotes(book, isAlone ? withMovedHeights(editor, placed, sheet, rows, next) : placed, sheet, placeAfter)
    },
    isStillThere ? { selection } : {},
  )
  return true
}

/** Each takes longer than the one before. */
const MOST_HEIGHTS = 5_000

/** Rows that are as high as their texts take their height along: else a short entry would stand in the room of a long one. */
function withMovedHeights(
  editor: SheetsEditor,
  workbook: Workbook,
  sheet: Sheet,
  rows: readonly ListRow[],
  next: readonly ListRow[],
): Workbook {
  if (rows.length > MOST_HEIGHTS) return workbook
  const heights = new Map(rows.map(({ row }) => [row, fittedHeight(editor, sheet, sheet.rows.idAt(row))]))
  return rows.reduce((now, { row }, at) => {
    const [old, size] = [heights.get(row), next[at] ? heights.get(next[at].row) : null]
    if (old === undefined || size === undefined || size === old) return now
    return setLineLook(now, sheet.id, 'rows', row, row, { size, isFitted: true })
  }, workbook)
}
