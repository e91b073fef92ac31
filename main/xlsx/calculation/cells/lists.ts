// Areas of a sheet as lists of rows. Long ones are kept until one of their cells changes: thousands of formulas may look into the same.

import type { Area, Rows, Scalar } from '../values'
import type { Sheet } from './sheet'

/** Shorter ones are read as quickly as they are found. */
const FEWEST_CELLS = 64
/** Cells of all lists together. */
const MOST_CELLS = 4_000_000
const MOST_REMEMBERED = 100_000

export class KeptLists {
  readonly #lists = new Map<string, { version: number; list: readonly unknown[]; size: number }>()
  /** Asked for once: beside each row of a ledger stands another one, from the top to that row. */
  readonly #askedOnce = new Set<string>()
  #cells = 0

  /** The same record as before, if nothing has changed there. */
  rows(sheet: Sheet, area: Area): Rows {
    return this.#kept('rows', sheet, area, readRows)
  }

  /** The cells of a single row or column. */
  line(sheet: Sheet, area: Area): readonly Scalar[] {
    return this.#kept('line', sheet, area, readLine)
  }

  #kept<One>(kind: string, sheet: Sheet, area: Area, read: (sheet: Sheet, area: Area) => readonly One[]): readonly One[] {
    const { startRow, startColumn, endRow, endColumn } = area
    const size = (endRow - startRow + 1) * (endColumn - startColumn + 1)
    if (size < FEWEST_CELLS) return read(sheet, area)
    const key = `${kind},${area.sheet},${startRow},${startColumn},${endRow},${endColumn}`
    let version = 0
    for (let column = startColumn; column <= endColumn; column++) version += sheet.columns[column]?.version ?? 0
    const known = this.#lists.get(key)
    if (known?.version === version) return known.list as readonly One[]
    const list = read(sheet, area)
    if (!known && !this.#askedOnce.delete(key)) {
      if (this.#askedOnce.size > MOST_REMEMBERED) this.#askedOnce.clear()
      this.#askedOnce.add(key)
      return list
    }
    this.#cells += size - (known?.size ?? 0)
    this.#lists.delete(key)
    this.#lists.set(key, { version, list, size })
    this.#forgetOldest()
    return list
  }

  #forgetOldest(): void {
    for (const [key, { size }] of this.#lists) {
      if (this.#cells <= MOST_CELLS || this.#lists.size === 1) return
      this.#lists.delete(key)
      this.#cells -= size
    }
  }
}

/** Without those that are empty. */
export function filledCells({ columns }: Sheet, { startRow, startColumn, endRow, endColumn }: Area): readonly Scalar[] {
  const found: Scalar[] = []
  for (let column = startColumn; column <= endColumn; column++) {
    const { values = [] } = columns[column] ?? {}
    for (let row = startRow, end = Math.min(endRow, values.length - 1); row <= end; row++) {
      const value = values[row]
      if (value !== undefined) found.push(value)
    }
  }
  return found
}

function readRows({ columns }: Sheet, { startRow, startColumn, endRow, endColumn }: Area): Rows {
  const all = Array.from({ length: endColumn - startColumn + 1 }, (_, at) => columns[startColumn + at]?.values)
  const rows: Scalar[][] = []
  for (let row = startRow; row <= endRow; row++) rows.push(all.map(values => values?.[row] ?? null))
  return rows
}

function readLine({ columns }: Sheet, { startRow, startColumn, endRow, endColumn }: Area): readonly Scalar[] {
  if (startColumn === endColumn) {
    // Copied at once: thousands of running totals would each make a list bit by bit.
    const line = columns[startColumn]?.values.slice(startRow, endRow + 1) ?? []
    for (let at = 0; at < line.length; at++) line[at] ??= null
    return line as Scalar[]
  }
  const line: Scalar[] = []
  for (let column = startColumn; column <= endColumn; column++) line.push(columns[column]?.values[startRow] ?? null)
  return line
}
