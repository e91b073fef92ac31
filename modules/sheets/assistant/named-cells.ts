// A sheet as a model reads it: under the letters of its columns, and behind the numbers of its rows, which it would miscount.

import { columnToLetters } from '../../../main/xlsx/package'
import type { CellsOfRow } from '../book/read-cells'
import type { Formatted } from '../saving/csv-text'

const MOST_LETTERS = 100

/** Rows without content are left out: the next one has its number. */
export async function* withNames(rows: AsyncIterable<CellsOfRow>, columns: number): AsyncGenerator<CellsOfRow<Formatted>> {
  let line = 0
  for await (const { row, cells } of rows) {
    const filled = cells.filter(({ cell }) => cell.value !== null && cell.value !== '')
    if (filled.length === 0) continue
    if (line === 0) yield { row: line++, cells: lettersOf(Math.min(columns, MOST_LETTERS)) }
    const own = filled.map(({ column, cell }) => ({ column: column + 1, cell }))
    yield { row: line++, cells: [{ column: 0, cell: named(row + 1) }, ...own] }
  }
}

function lettersOf(columns: number): CellsOfRow<Formatted>['cells'] {
  return Array.from({ length: columns }, (_, column) => ({ column: column + 1, cell: named(columnToLetters(column)) }))
}

function named(value: string | number): Formatted {
  return { value, style: {} }
}
