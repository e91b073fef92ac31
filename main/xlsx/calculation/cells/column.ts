// One column of a sheet: what its cells show, and which formulas that comes from.

import { Sum } from '../sum'
import { Fail, type Scalar } from '../values'
import { ColumnIndexes } from './column-indexes'
import type { Formula } from './formula'

/** Shorter ones are added up as quickly as they are found. */
const FEWEST_ROWS = 32
const MOST_SUMS = 8

export class Column {
  /** By row. */
  readonly values: (Scalar | undefined)[] = []
  /** Whose results a cell shows: those of its own formula, or of one whose results lie here too. */
  readonly sources = new Map<number, Formula>()
  /** How many cells wait for their formula to be calculated. */
  stale = 0
  /** How many cells show results that have a mark. */
  marked = 0
  /** Counts the changes. */
  version = 0
  readonly indexes = new ColumnIndexes(this.values)
  /** By the row from which they are added up. */
  readonly #sums = new Map<number, { sum: Sum; endRow: number }>()

  set(row: number, value: Scalar): void {
    const known = this.values[row]
    if (known === value || (known === undefined && value === null)) return
    if (value !== null) this.values[row] = value
    // A column ends with its last filled cell.
    else if (row < this.values.length - 1) this.values[row] = undefined
    else this.values.length = row
    this.version++
    this.indexes.change(row, known, value)
    for (const [startRow, { endRow }] of this.#sums) if (row >= startRow && row <= endRow) this.#sums.delete(startRow)
  }

  /** Goes on from where it has ended for another formula: beside each row of a ledger stands what all rows up to there come to. */
  sumOf(startRow: number, endRow: number): Sum {
    const last = Math.min(endRow, this.values.length - 1)
    let known = this.#sums.get(startRow)
    if (!known || known.endRow > last) known = { sum: new Sum(), endRow: startRow - 1 }
    for (let row = known.endRow + 1; row <= last; row++) {
      const value = this.values[row]
      if (value instanceof Fail) throw value
      if (typeof value === 'number') known.sum.add(value)
      known.endRow = row
    }
    if (last - startRow >= FEWEST_ROWS) this.#keep(startRow, known)
    return known.sum.with(new Sum())
  }

  #keep(startRow: number, known: { sum: Sum; endRow: number }): void {
    this.#sums.delete(startRow)
    this.#sums.set(startRow, known)
    if (this.#sums.size > MOST_SUMS) this.#sums.delete(this.#sums.keys().next().value!)
  }
}
