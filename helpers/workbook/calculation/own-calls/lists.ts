// Columns in which formulas look for something. Going through a long one takes the engine about 0.3 microseconds a cell, for each formula
// and with each input. Here a column is read once, and then only what may have changed.

import type { CellArea } from '../../../../main/xlsx/contract'
import type { Engine, EngineValue } from '../engine'
import { ERRORS } from '../engine-cells'

/** Undefined for an empty cell. */
export type ListValue = EngineValue | undefined

/** Some rows of a column. */
export interface List {
  sheet: number
  column: number
  startRow: number
  endRow: number
}

export class Lists {
  readonly #engine: Engine
  /** By sheet and column. */
  readonly #columns = new Map<string, ListColumn>()
  #spilled: ReturnType<Engine['spilledAreas']> = []

  constructor(engine: Engine) {
    this.#engine = engine
    engine.onChanged = (sheet, area) => this.#forget(sheet, area)
  }

  column({ sheet, column }: Pick<List, 'sheet' | 'column'>): ListColumn {
    const key = keyOfColumn(sheet, column)
    let found = this.#columns.get(key)
    if (!found) this.#columns.set(key, (found = new ListColumn(this.#engine, sheet, column)))
    return found
  }

  /** After the engine has calculated. */
  refresh(): void {
    if (this.#columns.size === 0) return
    const spilled = this.#engine.spilledAreas()
    for (const { sheet, area } of [...this.#spilled, ...spilled]) this.#forget(sheet, area)
    this.#spilled = spilled
    for (const column of this.#columns.values()) column.refresh()
  }

  #forget(sheet: number, { startRow, startColumn, endRow, endColumn }: CellArea): void {
    for (let column = startColumn; column <= endColumn && this.#columns.size > 0; column++) {
      const found = this.#columns.get(keyOfColumn(sheet, column))
      for (let row = startRow; found && row <= endRow; row++) found.stale.add(row)
    }
  }
}

export class ListColumn {
  readonly #engine: Engine
  readonly #sheet: number
  readonly #column: number
  /** By row. */
  readonly values: ListValue[] = []
  readonly #formulas = new Set<number>()
  /** Rows that are to be read again. */
  readonly stale: Set<number>
  /** Another one after each change. */
  version = 0
  /** Built when they are first asked for, one for each way to tell values apart. */
  readonly #indexes = new Map<KeyOf, ListIndex>()

  constructor(engine: Engine, sheet: number, column: number) {
    this.#engine = engine
    this.#sheet = sheet
    this.#column = column
    this.stale = new Set(engine.filledRows(sheet, column))
    this.refresh()
  }

  refresh(): void {
    let isChanged = false
    for (const row of new Set([...this.#formulas, ...this.stale])) {
      const { value, isFormula } = this.#engine.readCell(this.#sheet, row, this.#column)
      if (isFormula) this.#formulas.add(row)
      else this.#formulas.delete(row)
      if (value === this.values[row]) continue
      while (this.values.length < row) this.values.push(undefined)
      this.values[row] = value
      isChanged = true
    }
    this.stale.clear()
    if (!isChanged) return
    this.version++
    this.#indexes.clear()
  }

  indexBy(keyOf: KeyOf): ListIndex {
    let index = this.#indexes.get(keyOf)
    if (!index) this.#indexes.set(keyOf, (index = new ListIndex(this.values, keyOf)))
    return index
  }
}

type KeyOf = (value: EngineValue) => EngineValue

/** Where the values of a column stand. */
class ListIndex {
  /** By row. */
  readonly keys: readonly ListValue[]
  readonly #first = new Map<ListValue, number>()
  /** Where each row's key stands again, or -1; and how often from there on. */
  readonly #next: Int32Array
  readonly #counts: Int32Array

  constructor(values: readonly ListValue[], keyOf: KeyOf) {
    this.keys = values.map(value => (value === undefined ? undefined : keyOf(value)))
    this.#next = new Int32Array(values.length)
    this.#counts = new Int32Array(values.length)
    for (let row = values.length - 1; row >= 0; row--) {
      const key = this.keys[row]
      if (key === undefined) continue
      const next = this.#first.get(key) ?? -1
      this.#next[row] = next
      this.#counts[row] = 1 + (this.#counts[next] ?? 0)
      this.#first.set(key, row)
    }
  }

  count(key: EngineValue): number {
    return this.#counts[this.#first.get(key) ?? -1] ?? 0
  }

  /** From the first to the last. */
  *rows(key: EngineValue): Generator<number> {
    for (let row = this.#first.get(key) ?? -1; row >= 0; row = this.#next[row]!) yield row
  }
}

export function isError(value: ListValue): value is string {
  return typeof value === 'string' && value.startsWith('#') && ERRORS.has(value)
}

function keyOfColumn(sheet: number, column: number): string {
  return `${sheet},${column}`
}
