// Results of formulas as they were last calculated, by the ids of rows and columns, so that they stay with their cells.

import type { CellScalar } from '../../../main/xlsx/contract'

const COLUMNS = 2 ** 20
/** Those of cells that are shown are calculated again when they are missing. */
const MAX_RESULTS = 300_000

export class Results {
  readonly #sheets = new Map<string, Map<number, CellScalar>>()

  /** Undefined where nothing was calculated: what is stored holds. */
  at(sheetId: string, rowId: number, columnId: number): CellScalar | undefined {
    return this.#sheets.get(sheetId)?.get(rowId * COLUMNS + columnId)
  }

  /** Undefined takes a result away. */
  set(sheetId: string, rowId: number, columnId: number, value: CellScalar | undefined): void {
    const sheet = this.#sheets.get(sheetId) ?? new Map<number, CellScalar>()
    this.#sheets.set(sheetId, sheet)
    if (sheet.size > MAX_RESULTS) sheet.clear()
    if (value === undefined) sheet.delete(rowId * COLUMNS + columnId)
    else sheet.set(rowId * COLUMNS + columnId, value)
  }
}
