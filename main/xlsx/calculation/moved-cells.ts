// Where cells of the file are by now, and how formulas name them: by the same rules as when a save moves them.

import type { CellArea, SidecarRequests } from '../contract'
import { LAST_COLUMN, LAST_ROW } from '../contract'
import { SheetMap, movePosition, moveRange, shiftFormulaText, toSheetShifts, unlessRefused } from '../package'
import { RELATIVE, referencesIn, type Home, type Node, type Reference } from './formulas'

export type Shifts = NonNullable<SidecarRequests['recalc_cells']['shifts']>

export class MovedCells {
  readonly #sheets: SheetMap<ReturnType<typeof toSheetShifts>>

  constructor(shifts: Shifts) {
    const names = [...new Set(shifts.map(({ sheet }) => sheet))]
    this.#sheets = new SheetMap(
      names.map(name => [name, toSheetShifts(shifts.flatMap(({ sheet, op }) => (sheet === name ? op : [])))] as const),
    )
  }

  /** Whether anything has, on that sheet or on any. */
  hasMoved(sheet?: string): boolean {
    return sheet === undefined ? this.#sheets.names.length > 0 : this.#sheets.has(sheet)
  }

  /** Undefined for a removed row. */
  row(sheet: string, row: number): number | undefined {
    return onSheet(movePosition(row, this.#sheets.get(sheet)?.row ?? []), LAST_ROW)
  }

  column(sheet: string, column: number): number | undefined {
    return onSheet(movePosition(column, this.#sheets.get(sheet)?.column ?? []), LAST_COLUMN)
  }

  /** Undefined when nothing is left of it. */
  area(sheet: string, area: CellArea): CellArea | undefined {
    const shifts = this.#sheets.get(sheet)
    if (!shifts) return area
    return unlessRefused(area, () => {
      const rows = moveRange(area.startRow, area.endRow, shifts.row, LAST_ROW)
      const columns = moveRange(area.startColumn, area.endColumn, shifts.column, LAST_COLUMN)
      return rows && columns ? { startRow: rows.start, startColumn: columns.start, endRow: rows.end, endColumn: columns.end } : undefined
    })
  }

  /** Whether a formula of this sheet says in its new cell what it said in the old one: then it need not be read anew. */
  isAlike(tree: Node, sheet: string, old: Home, now: Home): boolean {
    return referencesIn(tree).every(reference => {
      const cells = cellsFrom(reference, old)
      // Ranges may be written backwards.
      if (cells.startRow > cells.endRow || cells.startColumn > cells.endColumn) return false
      const [moved, wanted] = [this.area(reference.sheet ?? sheet, cells), cellsFrom(reference, now)]
      return (
        moved?.startRow === wanted.startRow &&
        moved.endRow === wanted.endRow &&
        moved.startColumn === wanted.startColumn &&
        moved.endColumn === wanted.endColumn
      )
    })
  }

  formula(text: string, home: string): string {
    if (!this.#sheets.has(home) && !text.includes('!')) return text
    return this.#follow(text, { home })
  }

  /** What a name stands for. */
  named(text: string): string {
    return this.#follow(text, { onlyFixed: true })
  }

  #follow(text: string, how: { home: string } | { onlyFixed: true }): string {
    return this.#sheets.names.length === 0 ? text : unlessRefused(text, () => shiftFormulaText(text, { sheets: this.#sheets, ...how }))
  }
}

export function cellsFrom({ relative, startRow, startColumn, endRow, endColumn }: Reference, { row, column }: Home): CellArea {
  return {
    startRow: startRow + (relative & RELATIVE.startRow ? row : 0),
    startColumn: startColumn + (relative & RELATIVE.startColumn ? column : 0),
    endRow: endRow + (relative & RELATIVE.endRow ? row : 0),
    endColumn: endColumn + (relative & RELATIVE.endColumn ? column : 0),
  }
}

function onSheet(position: number | null, last: number): number | undefined {
  return position === null || position > last ? undefined : position
}
