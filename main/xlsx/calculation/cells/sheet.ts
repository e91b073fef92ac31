// The cells of a sheet, column by column.

import { LAST_ROW } from '../../contract'
import type { Scalar } from '../values'
import { Column } from './column'
import type { Formula } from './formula'
import { Readers } from './readers'

export class Sheet {
  readonly readers = new Readers()
  readonly columns: (Column | undefined)[] = []
  /** The last row with a filled cell. Questions of nobody's cell stand in the last row of all, and make no list longer. */
  lastRow = 0
  lastColumn = 0
  /** Rows that are hidden, and whether a filter has hidden them. */
  hiddenRows: ReadonlySet<number> = new Set()
  isFiltered = false
  /** False until somebody needs its cells. */
  isLoaded = true

  constructor(readonly name: string) {}

  value(row: number, column: number): Scalar {
    return this.columns[column]?.values[row] ?? null
  }

  source(row: number, column: number): Formula | undefined {
    return this.columns[column]?.sources.get(row)
  }

  columnAt(column: number): Column {
    return (this.columns[column] ??= new Column())
  }

  /** Something is there, or will be. */
  reach(row: number, column: number): void {
    if (row > this.lastRow && row < LAST_ROW) this.lastRow = row
    if (column > this.lastColumn && row < LAST_ROW) this.lastColumn = column
  }
}
