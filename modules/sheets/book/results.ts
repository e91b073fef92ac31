// Results of formulas as they were last calculated, by the ids of rows and columns, so that they stay with their cells.

import type { CellScalar } from '../../../main/xlsx/contract'
import type { CellContent, Sheet } from '../model/workbook'

interface Result {
  value: CellScalar
  /** What the user had entered there; missing for the file's own content. */
  of: CellContent | undefined
}

const COLUMNS = 2 ** 20
/** Those of cells that are shown are calculated again when they are missing. */
const MAX_RESULTS = 300_000

export class Results {
  readonly #sheets = new Map<string, Map<number, Result>>()

  /** Undefined where nothing was calculated for what the cell holds now: what is stored with it counts. */
  at({ id, cells }: Sheet, rowId: number, columnId: number): CellScalar | undefined {
    const result = this.#sheets.get(id)?.get(rowId * COLUMNS + columnId)
    return result && result.of === cells.get(rowId, columnId)?.content ? result.value : undefined
  }

  /** Undefined takes a result away. */
  set({ id, cells }: Sheet, rowId: number, columnId: number, value: CellScalar | undefined): void {
    const sheet = this.#sheets.get(id) ?? new Map<number, Result>()
    this.#sheets.set(id, sheet)
    if (sheet.size > MAX_RESULTS) sheet.clear()
    if (value === undefined) sheet.delete(rowId * COLUMNS + columnId)
    else sheet.set(rowId * COLUMNS + columnId, { value, of: cells.get(rowId, columnId)?.content })
  }
}
