// Cells changed in the text of a worksheet, in one pass. Rows and cells without a change are copied as they stand.

import { TextSplicer } from '../../../office-graphics/xml'
import { ElementFinder, appendContent, flagAttr, indexAttr, type MarkupElement } from '../../../office-graphics/markup'
import { valueAt, type ValueSpan } from '../spans'
import type { CellChanges, RowChanges } from './cell-changes'
import { serializeStyledCell } from './cell-text'
import { columnIndexOf, rowIndexOf, rowsFrom } from './positions'

/**
 * Merges two ascending sequences, the rows in the text and the rows that `changes` wants to exist,
 * so new rows land in their order. Throws where there is no `sheetData`, since a new row would
 * have no place to go.
 */
export function transformWorksheetCells(xml: string, changes: CellChanges): string {
  const finder = new ElementFinder(xml)
  const data = finder.next('sheetData')
  if (!data) throw new Error('Worksheet has no sheetData element.')
  const splicer = new TextSplicer(xml)
  const columnFormats = readColumnFormats(xml, data.from)
  const created = changes.createdRows()
  let next = created.next()
  let last = -1
  // Takes the pending rows below `end` off the iterator, so none is written twice. With rows 2 and
  // 5 pending, a call for 4 writes row 2 and leaves 5 for a later call.
  const newRowsBefore = (end: number): string => {
    let text = ''
    for (; !next.done && next.value < end; next = created.next()) text += newRow(next.value, changes.at(next.value)!, columnFormats)
    return text
  }
  for (const element of rowsFrom(xml, finder, data, changes.firstRow)) {
    const row = rowIndexOf(xml, element)
    // Rows ascend. One that does not is a double, which readers pass over as well.
    if (row === undefined || row <= last) continue
    last = row
    splicer.replace(element.from, element.from, newRowsBefore(row))
    // This row exists already, so it leaves the queue before `newRowsBefore` could write it a
    // second time. Its missing cells are added by `spliceRow`.
    if (!next.done && next.value === row) next = created.next()
    const rowChanges = changes.at(row)
    if (rowChanges) spliceRow(xml, finder, row, element, rowChanges, columnFormats, splicer)
    if (row >= changes.lastRow) break
  }
  const rows = newRowsBefore(Infinity)
  if (rows !== '') {
    const { from, to, insert } = appendContent(xml, data, rows)
    splicer.replace(from, to, insert)
  }
  return splicer.finish()
}

function spliceRow(
  xml: string,
  finder: ElementFinder,
  row: number,
  element: MarkupElement,
  changes: RowChanges,
  columnFormats: readonly ValueSpan<number>[],
  splicer: TextSplicer,
): void {
  const { created } = changes
  const tag = xml.slice(element.from, element.contentFrom)
  // The `s` of a row counts only together with `customFormat`. Where it counts it wins over the
  // format of the column, even when it is 0, because of the `??` below.
  const rowFormat = flagAttr(tag, 'customFormat') ? indexAttr(tag, 's') : undefined
  let next = 0
  const newCellsBefore = (end: number): string => {
    let text = ''
    for (; next < created.length && created[next]! < end; next++)
      text += newCell(row, created[next]!, changes, rowFormat ?? valueAt(columnFormats, created[next]!))
    return text
  }
  for (const cell of finder.all('c', element.contentFrom, element.contentTo)) {
    const column = columnIndexOf(xml, cell)
    if (column === undefined) continue
    splicer.replace(cell.from, cell.from, newCellsBefore(column))
    if (created[next] === column) next++
    const old = xml.slice(cell.from, cell.to)
    const text = changes.write(column, old)
    if (text !== old) splicer.replace(cell.from, cell.to, text)
  }
  const cells = newCellsBefore(Infinity)
  if (cells === '') return
  const { from, to, insert } = appendContent(xml, element, cells)
  splicer.replace(from, to, insert)
}

/**
 * Gives an empty text when no cell came of the changes, so that no bare row is left behind.
 */
function newRow(row: number, changes: RowChanges, columnFormats: readonly ValueSpan<number>[]): string {
  const cells = changes.created.map(column => newCell(row, column, changes, valueAt(columnFormats, column))).join('')
  return cells && `<row r="${row + 1}">${cells}</row>`
}

/** A new cell begins with the format of its row or column, which holds only where there are no cells. */
function newCell(row: number, column: number, changes: RowChanges, format: number | undefined): string {
  // Format 0 and no format both start from an empty text. If `write` leaves the blank as it was,
  // no cell is added, since the row or column already gives that format.
  const blank = format ? serializeStyledCell(row, column, { value: null }, format) : ''
  const cell = changes.write(column, blank)
  return cell === blank ? '' : cell
}

/**
 * Turns the one-based `min` and `max` into zero-based ends: `min="2" max="4" style="3"` becomes
 * start 1, end 3, value 3.
 */
function readColumnFormats(xml: string, end: number): ValueSpan<number>[] {
  return Array.from(new ElementFinder(xml).all('col', 0, end), ({ from, to }) => {
    const tag = xml.slice(from, to)
    return { start: (indexAttr(tag, 'min') ?? 1) - 1, end: (indexAttr(tag, 'max') ?? 1) - 1, value: indexAttr(tag, 'style') ?? 0 }
  })
}
