// One column of a sheet: what its cells show, and which formulas that comes from.

import type { Scalar } from '../values'
import type { Formula } from './formula'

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

  set(row: number, value: Scalar): void {
    const known = this.values[row]
    if (known === value || (known === undefined && value === null)) return
    if (value !== null) this.values[row] = value
    // A column ends with its last filled cell.
    else if (row < this.values.length - 1) this.values[row] = undefined
    else this.values.length = row
    this.version++
  }
}
