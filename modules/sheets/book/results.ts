// Results of formulas as they were last calculated, by the ids of rows and columns, so that they stay with their cells.

import type { CellScalar } from '../../../main/xlsx/contract'
import type { CellContent, Sheet } from '../model/workbook'

interface Result {
  value: CellScalar
  /** What the user had entered there; missing for the file's own content. */
  of: CellContent | undefined
  /** How many rows and columns the results of the formula take, where they spill. */
  size: ResultSize | undefined
  /** What it uses cannot be calculated. */
  isUnsure: boolean
}

export type ResultSize = readonly [rows: number, columns: number]

interface ResultKind {
  size?: ResultSize
  hasSpilled?: boolean
  isUnsure?: boolean
}

const COLUMNS = 2 ** 20
/** Results of cells that are shown are calculated again when they are missing. */
const MAX_RESULTS = 300_000

export class Results {
  readonly #sheets = new Map<string, Map<number, Result>>()
  readonly #spilled = new Map<string, { keys: Set<number> }>()
  /** How often there were so many that they were all forgotten. */
  clearings = 0

  /** Undefined where nothing was calculated for what the cell holds now: what is stored with it counts. */
  at({ id, cells }: Sheet, rowId: number, columnId: number): CellScalar | undefined {
    const result = this.#sheets.get(id)?.get(rowId * COLUMNS + columnId)
    return result && result.of === cells.get(rowId, columnId)?.content ? result.value : undefined
  }

  sizeAt({ id }: Sheet, rowId: number, columnId: number): ResultSize | undefined {
    return this.#sheets.get(id)?.get(rowId * COLUMNS + columnId)?.size
  }

  isUnsureAt({ id }: Sheet, rowId: number, columnId: number): boolean {
    return this.#sheets.get(id)?.get(rowId * COLUMNS + columnId)?.isUnsure ?? false
  }

  /** Undefined takes a result away. `size` is that of a formula with several, and `hasSpilled` tells the others of these. */
  set(
    sheet: Sheet,
    rowId: number,
    columnId: number,
    value: CellScalar | undefined,
    { size, hasSpilled = false, isUnsure = false }: ResultKind = {},
  ): void {
    const { id, cells } = sheet
    const results = this.#sheets.get(id) ?? new Map<number, Result>()
    this.#sheets.set(id, results)
    if (results.size > MAX_RESULTS) {
      results.clear()
      this.clearings++
    }
    const key = rowId * COLUMNS + columnId
    if (value === undefined) results.delete(key)
    else results.set(key, { value, of: cells.get(rowId, columnId)?.content, size, isUnsure })
    this.#noteSpill(id, key, hasSpilled && value !== undefined)
  }

  /** The cells that hold nothing themselves and show a result. */
  *spilledIn({ id }: Sheet): Generator<{ row: number; column: number }> {
    for (const key of this.#spilled.get(id)?.keys ?? []) yield { row: Math.floor(key / COLUMNS), column: key % COLUMNS }
  }

  /** Another list whenever the cells that `spilledIn` answers are others. */
  spillsOf({ id }: Sheet): object | undefined {
    return this.#spilled.get(id)
  }

  #noteSpill(id: string, key: number, hasSpilled: boolean): void {
    const keys = this.#spilled.get(id)?.keys ?? new Set<number>()
    if (keys.has(key) === hasSpilled) return
    if (hasSpilled) keys.add(key)
    else keys.delete(key)
    this.#spilled.set(id, { keys })
  }
}
