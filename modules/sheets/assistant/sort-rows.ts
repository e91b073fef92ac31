// Lists that a model sorts, with what it would not notice: subtotals in between, formulas that count on the order, dates that are texts.

import type { CellArea } from '../../../main/xlsx/contract'
import { columnToLetters, lettersToColumn } from '../../../main/xlsx/package'
import type { AssistantTool } from '../../assistant'
import type { Book } from '../book/book'
import { filteredOut, shownRowsFrom } from '../book/filters-now'
import { readEntered, readRows } from '../book/read-cells'
import { totalledBy } from '../editing/longer-sums'
import { hasMergedCells, looksLikeHeader } from '../editing/list-rows'
import { withNeighbours, withoutTotal } from '../editing/selected-cells'
import { sortArea } from '../editing/sort'
import type { SheetCells } from '../formula/cell-ranges'
import { referenceText } from '../formula/references'
import type { Sheet } from '../model/workbook'
import { isWholeColumns } from '../model/selection'
import type { Desk } from '../desk/desk'
import { changeCells } from './change-cells'
import { CELLS, findCells, reference } from './find-cells'
import { readCells } from './told-sheet'
import type { ToolContext } from './tool-context'

/** Rows of a sorted list. */
const MOST_SORTED_TOLD = 3

/**
 * The list is first narrowed to its entries, without header or total. Subtotals and merged cells
 * are refused next, then comes the sort, and then what the model would not see: changed formula
 * results, rows that a filter keeps in place, and keys that are texts.
 */
export function sortRowsTool(context: ToolContext): AssistantTool {
  const { desk, places, asPart } = context
  const { editor, t } = desk
  return {
    name: 'sort_rows',
    label: t('changingCells'),
    description:
      'Sorts the rows of a list with all that they hold; formulas follow. Use it instead of writing them anew. A header and a total stay.',
    inputSchema: {
      type: 'object',
      properties: {
        cells: CELLS,
        by: {
          type: 'string',
          description: 'The column that counts, such as "B". With "B,A" rows that are the same in B are sorted by A',
        },
        descending: { type: 'boolean' },
        has_header: { type: 'boolean', description: 'Whether the first row of "cells" is a header, and no entry' },
      },
      required: ['cells', 'by', 'has_header'],
    },
    async run({ cells, by, descending = false, has_header: hasHeader }, running) {
      const { sheetId, area } = findCells(context, cells)
      // Without the second argument, lines moved by earlier calls of this turn are let through.
      // What the user has moved is refused, and so is a part of rows that have just been sorted.
      places.refuseMoved({ sheetId, area })
      const sheet = editor.book.sheet(sheetId)
      if (sheet.source !== undefined) await editor.file.load(sheet.source)
      const list = await listIn(editor.book, sheet, area)
      // "B,A" gives columns 1 and 0 in that order, with one direction for both. The text "true"
      // for descending does not count as true.
      const keys = String(by)
        .split(',')
        .map(name => ({ column: columnOf(name, list), isDescending: descending === true }))
      // A first row that looks like a header stays even if the model says there is none. Its word
      // for a header counts when the row above is not full, so that an entry is not left out of
      // the sort.
      const isHeader =
        (await looksLikeHeader(editor, list, sheet)) || (hasHeader === true && !(await isBelowEntries(editor.book, sheet, list)))
      const rows = isHeader ? { ...list, startRow: list.startRow + 1 } : list
      const place = { sheetId, area: rows }
      const before = await resultsIn(desk, place)
      await refuseSubtotals(editor.book, place)
      if (hasMergedCells(editor, sheetId, rows)) throw new Error('These rows have merged cells, and cannot be sorted')
      await changeCells(desk, place, running, () => asPart(() => sortArea(editor, rows, keys), place))
      // From now on a call of this turn for a part of these rows is refused: after sorting rows 2
      // to 10, C5 is, but C2:C10 passes.
      places.noteSorted(place)
      const after = await resultsIn(desk, place)
      // Whoever sorts an account by hand sees his balances.
      const others = [...before].flatMap(([column, results]) => (after.get(column) === results ? [] : columnToLetters(column)))
      const order =
        others.length > 0
          ? `\nThe formulas in ${others.join(', ')} count on the order of the rows, and give other results now. Read them, and mend what is wrong`
          : ''
      const texts = (await Promise.all(keys.map(({ column }) => datesAsText(desk, place, column)))).join('')
      const isHidden = filteredOut(editor.book, editor.book.sheet(sheetId))
      // Reads up to the third shown row, but not past the list: from row 2 with row 3 hidden, that
      // is row 5.
      const start = { ...rows, endRow: Math.min(rows.endRow, shownRowsFrom(rows.startRow, isHidden)(MOST_SORTED_TOLD - 1)) }
      const left = isHidden ? '\nThe rows that a filter hides stay where they are' : ''
      return `${reference(editor.book, place)} is sorted, and begins with ${await readCells(desk, { sheetId, area: start })}${left}${order}${texts}`
    },
  }
}

/**
 * Throws for a column outside the list, which ends the call before anything is sorted. Spaces and
 * small letters are taken, so " b" is column 1.
 */
export function columnOf(name: string, { startColumn, endColumn }: CellArea): number {
  const column = lettersToColumn(name.trim().toUpperCase())
  if (column >= startColumn && column <= endColumn) return column
  throw new Error(
    `"${name.trim()}" is no column of these cells. Name it by its letters, as "${columnToLetters(startColumn)}". Nothing was changed`,
  )
}

/** Without a total and what is empty at its end. Of whole columns the first list is meant: other ones may follow it. */
async function listIn(book: Book, sheet: Sheet, area: CellArea): Promise<CellArea> {
  let endRow = area.startRow
  for await (const { row, cells } of readEntered(book, sheet, area)) {
    if (!cells.some(({ cell }) => cell.value !== null || cell.formula)) continue
    // Entries in rows 1 to 9 and the next in row 11 end the list at row 9 when whole columns are
    // given. In a smaller area the gap is passed over, and row 11 belongs to the list.
    if (isWholeColumns(area) && row > endRow + 1) break
    endRow = row
  }
  return withoutTotal(book, sheet, await withNeighbours(book, sheet, { ...area, endRow }))
}

/** Whether all columns go on from the row above. A model that leaves the header out may still say that the list has one. */
async function isBelowEntries(book: Book, sheet: Sheet, area: CellArea): Promise<boolean> {
  const row = area.startRow - 1
  if (row < 0) return false
  let count = 0
  for await (const { cells } of readEntered(book, sheet, { ...area, startRow: row, endRow: row })) {
    count += cells.filter(({ cell }) => cell.value !== null || cell.formula).length
  }
  // In A:D the row above needs four filled cells. A title in one of them does not make the first
  // row an entry.
  return count === area.endColumn - area.startColumn + 1
}

/** They would be torn from what they add up, and so would the headings of the parts. */
async function refuseSubtotals(book: Book, { sheetId, area }: SheetCells): Promise<void> {
  const sheet = book.sheet(sheetId)
  const parts = new Set<string>()
  for await (const { row, cells } of readEntered(book, sheet, area)) {
    for (const { column, cell } of cells) {
      const added = cell.formula && totalledBy(`=${book.formula(sheet, cell.formula)}`, { row, column })
      // Names the part by the rows added up and the columns of the list: in A2:D20 a sum of C2:C5
      // gives A2:D5. The set holds it once, even if column D adds up the same rows.
      if (added) parts.add(referenceText({ ...area, startRow: added.startRow, endRow: added.endRow }, sheet.name))
    }
  }
  if (parts.size === 0) return
  throw new Error(`There are subtotals between these rows. Nothing was changed. Sort each part by itself: ${[...parts].join(', ')}`)
}

/** Lists of other programs often have such ones: "05/02/2026" comes before "28/01/2026". */
async function datesAsText({ editor }: Desk, { sheetId, area }: SheetCells, column: number): Promise<string> {
  for await (const { cells } of readRows(editor, editor.book.sheet(sheetId), { ...area, startColumn: column, endColumn: column })) {
    // Digits with single signs between them count, such as "28/01/2026", "1705,10" or "12"; "A-12"
    // and "-5" do not. The first one found is enough for the answer.
    const text = cells.map(({ cell }) => cell.value).find(value => typeof value === 'string' && /^\d+(?:[./,-]\d+)*$/.test(value))
    if (text === undefined) continue
    return (
      `\n${columnToLetters(column)} has dates or numbers that are texts, such as "'${String(text)}", and texts are sorted by their letters, behind ` +
      'all others. If that is not the order that the user wants, write them anew without the apostrophe, dates as 2026-03-31, and sort again'
    )
  }
  return ''
}

/** Of the formulas in each column, whatever their order. */
async function resultsIn({ editor }: Desk, { sheetId, area }: SheetCells): Promise<Map<number, string>> {
  const results = new Map<number, unknown[]>()
  for await (const { cells } of readRows(editor, editor.book.sheet(sheetId), area)) {
    for (const { column, cell } of cells) {
      if (!cell.formula) continue
      const values = results.get(column) ?? []
      values.push(cell.value)
      results.set(column, values)
    }
  }
  // Sorted, so results that just moved with their rows give the same string. Amounts 100, 50, -30
  // have the balances 100, 150, 120; sorted upwards they have -30, 20, 120, and the column is told
  // as changed.
  return new Map(Array.from(results, ([column, values]) => [column, JSON.stringify(values.map(String).toSorted())]))
}
