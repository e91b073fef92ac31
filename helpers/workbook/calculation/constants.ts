// The constants of a workbook on their way into the engine. With each input it looks at all its cells, and no formula reads most of a
// large list: so there, a column is entered when a formula first names it.

import type { CellScalar } from '../../../main/xlsx/contract'
import { addColumnsRead } from './columns-read'
import type { Engine } from './engine'

/** So many are entered sooner than all formulas are looked through. */
const FEW = 50_000

export class Constants {
  readonly #engine: Engine
  #sheets: number[] = []
  #rows: number[] = []
  #columns: number[] = []
  #values: NonNullable<CellScalar>[] = []
  readonly #entered = new Set<number>()

  constructor(engine: Engine) {
    this.#engine = engine
  }

  /** In the order in which they are entered. */
  add(sheet: number, row: number, column: number, value: NonNullable<CellScalar>): void {
    this.#sheets.push(sheet)
    this.#rows.push(row)
    this.#columns.push(column)
    this.#values.push(value)
  }

  /** Whatever these formulas read is in the engine afterwards. Answers whether it was not before. */
  enterFor(formulas: Iterable<string>): boolean {
    if (this.#values.length === 0) return false
    if (this.#values.length <= FEW) return this.#enter()
    const columns = new Set<number>()
    for (const formula of formulas) if (!addColumnsRead(formula, columns)) return this.#enter()
    return this.enterColumns(columns)
  }

  enterColumns(columns: Iterable<number>): boolean {
    const missing = new Set([...columns].filter(column => !this.#entered.has(column)))
    for (const column of missing) this.#entered.add(column)
    return missing.size > 0 && this.#enter(missing)
  }

  #enter(columns?: ReadonlySet<number>): boolean {
    const [sheets, rows, places, values] = [this.#sheets, this.#rows, this.#columns, this.#values]
    this.#sheets = []
    this.#rows = []
    this.#columns = []
    this.#values = []
    for (let at = 0; at < values.length; at++) {
      const [sheet, row, column, value] = [sheets[at]!, rows[at]!, places[at]!, values[at]!]
      if (columns && !columns.has(column)) this.add(sheet, row, column, value)
      else this.#engine.setConstant(sheet, row, column, value)
    }
    return this.#values.length < values.length
  }
}
