// Sum, average and count of the selected cells.

import type { CellArea } from '../../../main/xlsx/contract'
import type { Cell } from '../book/book'
import { isDateFormat } from '../book/styles'
import { readRows } from '../book/read-cells'
import type { SheetsEditor } from '../editor/sheets-editor'
import { filteredOut } from '../book/filters-now'
import { isOnlyCell } from '../model/selection'

export interface Figures {
  count: number
  /** Missing without numbers. */
  sum?: number
  average?: number
  numberFormat?: string
}

/** Undefined for a single cell, for cells that hold nothing, and once nobody wants to know any more. */
export async function figuresOf(editor: SheetsEditor, isWanted: () => boolean): Promise<Figures | undefined> {
  const { snapshot, book, sheet } = editor
  const { ranges } = snapshot.selection
  if (isOnlyCell(snapshot.selection, book.feature(sheet, 'merges'))) return undefined
  const areas = usedParts(ranges, book.usedArea(sheet))
  if (areas.length === 0) return undefined
  const figures = await counted(editor, areas, isWanted)
  if (figures.count === 0) return undefined
  const { count, numbers, sum, numberFormat } = figures
  return { count, ...(numbers > 0 && { sum, average: sum / numbers }), ...(numberFormat && { numberFormat }) }
}

interface Counted {
  count: number
  numbers: number
  sum: number
  /** Of the first number that is no date, if there is one. Missing where that has none. */
  numberFormat?: string
}

async function counted(editor: SheetsEditor, areas: readonly CellArea[], isWanted: () => boolean): Promise<Counted> {
  const { book, sheet } = editor
  const counter = new Counter()
  const isHidden = filteredOut(book, sheet)
  for (const area of areas) {
    for await (const { row, cells } of readRows(editor, sheet, area)) {
      if (!isWanted()) return counter.counted
      if (isHidden?.(row)) continue
      for (const { cell } of cells) counter.add(cell)
    }
  }
  return counter.counted
}

class Counter {
  readonly #counted: Counted = { count: 0, numbers: 0, sum: 0 }

  add({ value, style }: Cell): void {
    if (value !== null && value !== '') this.#counted.count++
    if (typeof value !== 'number') return
    const { numberFormat } = style
    const counted = this.#counted
    const [isDate, areDates] = [isDateFormat(numberFormat), counted.numbers > 0 && isDateFormat(counted.numberFormat)]
    // Beside amounts, dates are their headings and the like.
    if (isDate && !areDates && counted.numbers > 0) return
    if (areDates && !isDate) Object.assign(counted, { numbers: 0, sum: 0 })
    if (counted.numbers === 0) counted.numberFormat = numberFormat
    counted.numbers++
    counted.sum += value
  }

  /** Binary fractions add up to digits that nobody has typed. */
  get counted(): Counted {
    return { ...this.#counted, sum: Number(this.#counted.sum.toPrecision(15)) }
  }
}

function usedParts(ranges: readonly CellArea[], used: CellArea): CellArea[] {
  return ranges
    .map(area => ({ ...area, endRow: Math.min(area.endRow, used.endRow), endColumn: Math.min(area.endColumn, used.endColumn) }))
    .filter(area => area.startRow <= area.endRow && area.startColumn <= area.endColumn)
}
