// Which results count: those of the engine, as long as it calculates what the workbook has stored.

import type { CellScalar } from '../../../main/xlsx/contract'
import { SEVERAL_RESULTS } from '../../../main/xlsx/package'
import { enterFormula, type FormulaCell } from './cells'
import type { Engine, EngineValue } from './engine'
import { cellAt, keyOf } from './places'
import { VOLATILE } from './formulas/given'
import { withIntersections } from './prepare-formula'
import { withQualifiers } from './qualifiers'
import { isSame } from './same-value'

interface JudgedWorkbook {
  sheets: readonly string[]
  date1904: boolean
  /** It wants to be calculated before anybody believes its results. */
  asksForCalculation: boolean
  /** A formula with what else it depends on. */
  sourceOf(formula: string): string
}

/** Results that tell of the engine, not of the workbook. */
const ENGINE_FAILURES = ['#NAME?', '#ERROR!', '#N/IMPL!', '#SPILL!', '#CIRC!']
const ERROR = /^#[A-Z/0]+[!?A]$/
/** They tell of the program and its window. What the engine does not know of these, the one that stored the result did. */
const ABOUT_PROGRAM = /\b(?:CELL|INFO)\(/i
const OTHER_WORKBOOK = /\[[^\]]*\][^!"]*!/
/** The engine counts days from 1900 only. */
const DATE_FUNCTIONS =
  /\b(?:DATE|DATEVALUE|DAY|DAYS360|EDATE|EOMONTH|ISOWEEKNUM|MONTH|NETWORKDAYS|NOW|TODAY|WEEKDAY|WEEKNUM|WORKDAY|YEAR|YEARFRAC)(?:\.INTL)?\(?/i
/** Some programs store a zero for each formula. When so many are wrong, it is the workbook and not the engine. */
const MOST_WRONG = 1 / 3

export class StoredResults {
  /** Formula cells that show their stored result, because the engine cannot calculate them. */
  readonly #kept = new Set<string>()
  readonly #engine: Engine
  readonly #workbook: JudgedWorkbook
  /** False also when the stored results are plainly old. */
  #areTrue: boolean

  constructor(engine: Engine, workbook: JudgedWorkbook) {
    this.#engine = engine
    this.#workbook = workbook
    this.#areTrue = !workbook.asksForCalculation
  }

  get kept(): Iterable<string> {
    return this.#kept
  }

  isKept(sheet: number, row: number, column: number): boolean {
    return this.#kept.has(keyOf(sheet, row, column))
  }

  /**
   * What the engine does not calculate as the workbook has it stored keeps its stored result, and whatever uses it is calculated
   * from that. Each formula is tried alone, with the stored results of all others, so that one that fails spoils no other.
   */
  settle(formulas: readonly FormulaCell[]): void {
    this.#takeSingleCells(formulas)
    const suspects = formulas.filter(cell => this.#isWrong(cell, cell.sheet))
    if (suspects.length === 0) return
    for (const cell of suspects) this.keep(cell)
    let right = this.#tryOut(suspects)
    const found = new Set(right)
    const wrong = suspects.filter(cell => !found.has(cell))
    if (wrong.length > formulas.length * MOST_WRONG && wrong.every(({ stored }) => stored === 0)) {
      this.#areTrue = false
      right = this.#tryOut(suspects)
    }
    for (const cell of right) this.#release(cell)
    this.#engine.evaluate()
    const circular = right.filter(({ sheet, row, column }) => ENGINE_FAILURES.includes(this.#engine.shownText(sheet, row, column)))
    for (const cell of circular) this.keep(cell)
    if (circular.length > 0) this.#engine.evaluate()
  }

  /** While the engine is filled. */
  keepUntried(sheet: number, row: number, column: number, stored: NonNullable<CellScalar>): void {
    this.#kept.add(keyOf(sheet, row, column))
    this.#engine.setConstant(sheet, row, column, stored)
  }

  /** Shows the stored results instead of the formula. */
  keep({ sheet, row, column, stored, array }: FormulaCell): void {
    this.#kept.add(keyOf(sheet, row, column))
    this.#engine.clear(sheet, array?.area ?? cellAt(row, column))
    for (const cell of array?.results ?? [{ row, column, value: stored }]) {
      if (cell.value !== null) this.#engine.setConstant(sheet, cell.row, cell.column, cell.value)
    }
  }

  /** Older formulas want one cell of a range, that of their own row or column, where the engine takes the whole range. */
  #takeSingleCells(formulas: readonly FormulaCell[]): void {
    let spilled = formulas.filter(cell => !cell.array)
    for (const alsoInFunctions of [false, true]) {
      spilled = spilled.filter(({ sheet, row, column }) => this.#engine.wantsOneValue(sheet, row, column))
      if (spilled.length === 0) return
      for (const cell of spilled) {
        cell.formula =
          alsoInFunctions && SEVERAL_RESULTS.test(cell.formula)
            ? `=INDEX(${cell.formula.slice(1)},1,1)`
            : withIntersections(cell.formula, cell.row, cell.column, alsoInFunctions)
        enterFormula(this.#engine, cell)
      }
      this.#engine.evaluate()
    }
  }

  /** Those that are right when everything else is as stored. They are tried at their own places, so one sheet after the other. */
  #tryOut(suspects: readonly FormulaCell[]): FormulaCell[] {
    const trial = this.#workbook.sheets.length
    return this.#workbook.sheets.flatMap((name, sheet) => {
      const tried = suspects.filter(cell => cell.sheet === sheet)
      if (tried.length === 0) return []
      for (const { row, column, formula, array } of tried) {
        const elsewhere = `=${withQualifiers(formula.slice(1), name)}`
        if (array) this.#engine.setArray(trial, row, column, 1, 1, elsewhere)
        else this.#engine.setInput(trial, row, column, elsewhere)
      }
      this.#engine.evaluate()
      const right = tried.filter(cell => {
        const isVolatile = VOLATILE.test(this.#workbook.sourceOf(cell.formula))
        return isVolatile ? !this.#hasFailed(cell, trial) : !this.#isWrong(cell, trial, isSameText)
      })
      for (const { row, column } of tried) this.#engine.clear(trial, cellAt(row, column))
      return right
    })
  }

  /** `sheet` is where the formula was calculated. */
  #isWrong(cell: FormulaCell, sheet: number, isSameResult = isSame): boolean {
    const { row, column, stored } = cell
    if (stored === null) return false
    if (this.#hasFailed(cell, sheet)) return true
    // Most results can be told by the text that is there, which spares asking for all their digits.
    const shown = this.#engine.shownText(sheet, row, column)
    return this.#areTrue && !isSame(Number(shown || NaN), stored) && !isSameResult(this.#engine.valueOf(sheet, row, column), stored)
  }

  /** Whether the engine cannot calculate it at all. */
  #hasFailed(cell: FormulaCell, sheet: number): boolean {
    const { row, column, stored, formula } = cell
    if (this.#isBeyondEngine(cell)) return true
    const shown = this.#engine.shownText(sheet, row, column)
    if (ENGINE_FAILURES.includes(shown)) return shown !== stored
    return ERROR.test(shown) && !ERROR.test(String(stored)) && ABOUT_PROGRAM.test(this.#workbook.sourceOf(formula))
  }

  #isBeyondEngine(cell: FormulaCell): boolean {
    const formula = this.#workbook.sourceOf(cell.formula)
    return OTHER_WORKBOOK.test(formula) || (this.#workbook.date1904 && DATE_FUNCTIONS.test(formula))
  }

  #release(cell: FormulaCell): void {
    this.#kept.delete(keyOf(cell.sheet, cell.row, cell.column))
    if (cell.array) this.#engine.clear(cell.sheet, cell.array.area)
    enterFormula(this.#engine, cell)
  }
}

/**
 * Earlier versions stored texts with the blanks that accounting formats show around them. Formulas that use such a text are tried with
 * it, so only here the blanks do not count.
 */
function isSameText(value: EngineValue, stored: CellScalar): boolean {
  return isSame(value, stored) || (typeof value === 'string' && typeof stored === 'string' && value.trim() === stored.trim())
}
