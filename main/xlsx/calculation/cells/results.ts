// Where the results of formulas lie. Some take as many cells as there are results, and find others in their way.

import { LAST_COLUMN, LAST_ROW, LONGEST_TEXT, type CellArea } from '../../contract'
import { valueIn } from '../functions'
import { CIRCLE, SPILL, VALUE, type Rows, type Scalar } from '../values'
import type { Column } from './column'
import { cellArea, type CellPlace, type Formula } from './formula'
import type { Sheet } from './sheet'

export class Results {
  readonly #sheets: readonly Sheet[]
  /** Those that have no room. */
  readonly blocked = new Set<Formula>()
  /** Cells that came to show results, or to show none. */
  #moved: CellPlace[] = []

  constructor(sheets: readonly Sheet[]) {
    this.#sheets = sheets
  }

  takeMoved(): CellPlace[] {
    return this.#moved.splice(0)
  }

  /** A formula comes into its cell, and into the empty ones that it fills. */
  enter(formula: Formula): void {
    const { sheet, row, column, area } = formula
    formula.state = 'stale'
    formula.marks = 0
    this.#sheets[sheet]!.reach(area.endRow, area.endColumn)
    if (isSingle(area)) {
      const cells = this.#sheets[sheet]!.columnAt(column)
      cells.sources.set(row, formula)
      cells.stale++
      return
    }
    for (const [cells, at] of this.#cells(sheet, area)) {
      const isOwn = at === row && cells === this.#sheets[sheet]!.columns[column]
      if (!isOwn && (cells.sources.has(at) || cells.values[at] !== undefined)) continue
      cells.sources.set(at, formula)
      cells.stale++
    }
  }

  /** A formula of a single cell comes there with its result. */
  enterDone(formula: Formula, value: Scalar): void {
    const { sheet, row, column } = formula
    const page = this.#sheets[sheet]!
    page.reach(row, column)
    const cells = page.columnAt(column)
    cells.sources.set(row, formula)
    cells.set(row, value)
  }

  /** The formula leaves all its cells. Answers these. */
  remove(formula: Formula): CellPlace[] {
    const left = this.#leave(formula, formula.area)
    formula.state = 'gone'
    this.blocked.delete(formula)
    return left
  }

  /** Something else comes into one of the cells that it fills. */
  yield(formula: Formula, row: number, column: number): void {
    this.#leave(formula, cellArea(row, column))
  }

  /** The formula has to be calculated again. */
  forget(formula: Formula): void {
    if (formula.state !== 'done') return
    formula.state = 'stale'
    if (isSingle(formula.area)) this.#sheets[formula.sheet]!.columns[formula.column]!.stale++
    else for (const [cells] of this.#cellsOf(formula)) cells.stale++
  }

  /** What others see of it while it is calculated: it needs itself. */
  showCircle(formula: Formula): void {
    formula.isCircular = true
    for (const [cells, row] of this.#cellsOf(formula)) cells.set(row, CIRCLE)
  }

  /** The formula has been calculated. `marks`: those that it had before. */
  write(formula: Formula, result: Scalar | Rows, marks: number): void {
    const rows = Array.isArray(result) ? (result as Rows) : undefined
    const value = formula.isCircular ? CIRCLE : rows ? (rows[0]?.[0] ?? null) : (result as Scalar)
    const isMarked = Number(formula.marks !== 0)
    if (formula.kind === 'cell' || (formula.kind === 'spill' && !rows && isSingle(formula.area))) {
      const cells = this.#sheets[formula.sheet]!.columns[formula.column]!
      cells.set(formula.row, shown(value))
      cells.stale--
      cells.marked += isMarked - Number(marks !== 0)
    } else {
      // Where it needs itself it stays as large as it was: else it would come and go without end.
      const all = formula.isCircular ? circlesIn(formula.area) : (rows ?? [[value]])
      for (const [cells] of this.#cellsOf(formula)) {
        cells.stale--
        cells.marked -= Number(marks !== 0)
      }
      const fitting = formula.kind === 'spill' ? this.#makeRoom(formula, all) : all
      const { startRow, startColumn } = formula.area
      for (const [cells, row, column] of this.#cellsOf(formula)) {
        cells.set(row, shown(valueIn(fitting, row - startRow, column - startColumn)))
        cells.marked += isMarked
      }
    }
    formula.state = 'done'
  }

  #makeRoom(formula: Formula, rows: Rows): Rows {
    const { sheet, row, column, area: before } = formula
    const page = this.#sheets[sheet]!
    const wanted = { ...cellArea(row, column), endRow: row + rows.length - 1, endColumn: column + (rows[0]?.length ?? 1) - 1 }
    const isOnSheet = wanted.endRow <= LAST_ROW && wanted.endColumn <= LAST_COLUMN
    const isFree = isOnSheet && this.#isFree(formula, wanted)
    const area = isFree ? wanted : cellArea(row, column)
    if (isFree) this.blocked.delete(formula)
    else this.blocked.add(formula)
    formula.area = area
    for (const [cells, at, across] of this.#cells(sheet, before)) {
      if (cells.sources.get(at) !== formula || (at <= area.endRow && across <= area.endColumn)) continue
      cells.sources.delete(at)
      cells.set(at, null)
      this.#moved.push({ sheet, row: at, column: across })
    }
    for (const [cells, at, across] of this.#cells(sheet, area)) {
      if (cells.sources.get(at) === formula) continue
      cells.sources.set(at, formula)
      this.#moved.push({ sheet, row: at, column: across })
    }
    page.reach(area.endRow, area.endColumn)
    return isFree ? rows : [[SPILL]]
  }

  #isFree(formula: Formula, area: CellArea): boolean {
    for (const [cells, row] of this.#cells(formula.sheet, area)) {
      const source = cells.sources.get(row)
      if (source ? source !== formula : cells.values[row] !== undefined) return false
    }
    return true
  }

  #leave(formula: Formula, area: CellArea): CellPlace[] {
    const { sheet, state, marks } = formula
    const left: CellPlace[] = []
    for (const [cells, row, column] of this.#cells(sheet, area)) {
      if (cells.sources.get(row) !== formula) continue
      cells.sources.delete(row)
      cells.set(row, null)
      if (state !== 'done') cells.stale--
      else cells.marked -= Number(marks !== 0)
      left.push({ sheet, row, column })
    }
    return left
  }

  *#cellsOf(formula: Formula): Generator<readonly [Column, row: number, column: number]> {
    for (const cell of this.#cells(formula.sheet, formula.area)) if (cell[0].sources.get(cell[1]) === formula) yield cell
  }

  *#cells(
    sheet: number,
    { startRow, startColumn, endRow, endColumn }: CellArea,
  ): Generator<readonly [Column, row: number, column: number]> {
    for (let column = startColumn; column <= endColumn; column++) {
      const cells = this.#sheets[sheet]!.columnAt(column)
      for (let row = startRow; row <= endRow; row++) yield [cells, row, column]
    }
  }
}

function circlesIn({ startRow, startColumn, endRow, endColumn }: CellArea): Rows {
  const cells = Array<Scalar>(endColumn - startColumn + 1).fill(CIRCLE)
  return Array.from({ length: endRow - startRow + 1 }, () => cells)
}

function isSingle({ startRow, startColumn, endRow, endColumn }: CellArea): boolean {
  return startRow === endRow && startColumn === endColumn
}

/** Nothing shows as 0. */
function shown(value: Scalar): Scalar {
  if (value === null) return 0
  return typeof value === 'string' && value.length > LONGEST_TEXT ? VALUE : value
}
