// The cells that a rule holds for. Its formulas count from the first of them, so they follow when that is another one.

import type { CellArea } from '../../../main/xlsx/contract'
import { movedFormula } from '../formula/references'
import type { Book } from '../book/book'
import type { Place } from '../model/steps'
import type { Sheet } from '../model/workbook'

export interface Rule {
  ranges: CellArea[]
  formulas: string[]
}

export function withRanges<Kind extends Rule>(rule: Kind, ranges: CellArea[]): Kind {
  const [from, to] = [firstCell(rule.ranges), firstCell(ranges)]
  return { ...rule, ranges, formulas: rule.formulas.map(formula => movedFormula(formula, from, to)) }
}

export function firstCell(ranges: readonly CellArea[]): Place {
  return { row: Math.min(...ranges.map(({ startRow }) => startRow)), column: Math.min(...ranges.map(({ startColumn }) => startColumn)) }
}

/** The number format of the cells that a rule compares. A heading above them has none. */
export function comparedFormat(book: Pick<Book, 'cell'>, sheet: Sheet, ranges: readonly CellArea[]): string | undefined {
  const place = firstCell(ranges)
  const first = book.cell(sheet, place)
  const isHeading = typeof first.value === 'string' && ranges.some(({ endRow }) => endRow > place.row)
  return (isHeading ? book.cell(sheet, { ...place, row: place.row + 1 }) : first).style.numberFormat
}
