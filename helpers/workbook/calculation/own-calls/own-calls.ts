// Calls of functions that are calculated here, because the engine gets them wrong or takes too long.
//
// What each call is given stands on a sheet of its own, and so does its result, to which the formula refers instead. After the engine has
// calculated, results that have changed are entered, and it calculates again until none has.

import type { CellScalar } from '../../../../main/xlsx/contract'
import type { FormulaCell } from '../cells'
import type { Engine, EngineValue } from '../engine'
import { VOLATILE } from '../formulas/given'
import { cellAt } from '../places'
import { withQualifiers } from '../qualifiers'
import { isSame } from '../same-value'
import { Lists } from './lists'

export const CALLS_SHEET = 'Own calls'

export interface OwnCall {
  /** As it would be written in a formula. Calls that are written alike have one result. */
  source: string
  /** Formulas, without "=". */
  given: readonly string[]
  calculate: (values: readonly EngineValue[]) => CellScalar
  /** What the result depends on beside what is given: another text whenever that is another. */
  state?: () => string
  /** The source as the engine knows it, where that differs. */
  forEngine?: () => string
}

interface EnteredCall extends OwnCall {
  forEngine: () => string
  /** From what its result was calculated. */
  known?: string
  result?: CellScalar
  /** What stands in the result's cell: the result itself, or the call, which the engine calculates. */
  entered?: CellScalar
  isByEngine: boolean
  /** It came to another result once. */
  isEngineWrong: boolean
  /** What it is given is another each time, like the time itself. */
  isRestless: boolean
}

/** The columns of the result, and of what is given. */
const [RESULT, GIVEN] = [0, 1]
const REFERENCE = new RegExp(`'${CALLS_SHEET}'!\\$A\\$(\\d+)`, 'g')
/** Of formulas that were typed and are long gone. */
const MOST_FORGOTTEN = 5000
/** In a formula, at most. */
const USUAL_CALLS = 4
/** Calls that are given results of others take a calculation each. The engine goes through longer chains at once. */
const USUAL_ROUNDS = 8
/** For those that never come to rest. */
const FEW_ROUNDS = 2
const MOST_MS = 10_000
/** The engine has these for no value of a cell. */
const FAILURES: readonly CellScalar[] = ['#ERROR!', '#N/IMPL!', '#CIRC!']
/** What it does not do, and says so: better than a wrong result. */
const REFUSED = '=INDIRECT("A1",TRUE)'

export class OwnCalls {
  readonly #engine: Engine
  readonly #sheet: number
  readonly lists: Lists
  /** In the order of their rows. */
  readonly #calls: EnteredCall[] = []
  readonly #rows = new Map<string, number>()
  readonly #new = { cells: [] as FormulaCell[], sources: [] as string[] }
  #inFile = 0

  constructor(engine: Engine, sheet: number) {
    this.#engine = engine
    this.#sheet = sheet
    this.lists = new Lists(engine)
  }

  /** The reference that takes the call's place. `sheet`: that of the formula. */
  refer(call: OwnCall, sheet: string): string {
    const source = withQualifiers(call.source, sheet)
    let row = this.#rows.get(source)
    if (row === undefined) {
      row =
        this.#calls.push({
          ...call,
          source,
          forEngine: () => withQualifiers(call.forEngine?.() ?? call.source, sheet),
          isByEngine: false,
          isEngineWrong: false,
          isRestless: false,
        }) - 1
      this.#rows.set(source, row)
      this.#new.sources.push(source)
      for (const [at, text] of call.given.entries()) {
        const formula = `=${withQualifiers(text, sheet)}`
        this.#new.cells.push({ sheet: this.#sheet, row, column: GIVEN + at, formula, stored: null, spills: false })
      }
    }
    return `'${CALLS_SHEET}'!$A$${row + 1}`
  }

  /** Those of the workbook itself are known by now. */
  endFilling(): void {
    this.#inFile = this.#calls.length
  }

  /** Whether there are so many that nobody needs any more. `inputs`: how many may have some beside those of the workbook. */
  isWornOut(inputs: number): boolean {
    return this.#calls.length > this.#inFile + MOST_FORGOTTEN + inputs * USUAL_CALLS
  }

  /** Cells that are still to be entered, and the calls that they belong to: these name all cells that must be there. */
  takeNew(): { cells: FormulaCell[]; sources: string[] } {
    return { cells: this.#new.cells.splice(0), sources: this.#new.sources.splice(0) }
  }

  /** The formula with its calls as they were written. */
  sourceOf(formula: string): string {
    return formula.includes(CALLS_SHEET)
      ? formula.replace(REFERENCE, (_, row: string) => this.sourceOf(this.#calls[Number(row) - 1]!.source))
      : formula
  }

  /** After the engine has calculated. */
  settle(calculate: () => void): void {
    const end = performance.now() + MOST_MS
    for (let round = 1; ; round++) {
      this.lists.refresh()
      const all = [...this.#calls.entries()].filter(([row, call]) => this.#hasChanged(call, row))
      if (round === USUAL_ROUNDS && all.length > 0) {
        this.#findRestless(all, calculate)
        continue
      }
      // What the engine got wrong is put right in any case.
      const changed = all.filter(([, { isRestless, isByEngine }]) => !isRestless || isByEngine || round <= FEW_ROUNDS)
      if (changed.length === 0) return
      const isLate = performance.now() > end
      for (const [row, call] of changed) {
        if (isLate) this.#refuse(call, row)
        else this.#enter(call, row, round > USUAL_ROUNDS && !call.isEngineWrong && !call.isRestless)
      }
      calculate()
      if (isLate) return
    }
  }

  /** Those that differ although nothing was entered. The engine keeps step with what other cells show, where it can. */
  #findRestless(calls: readonly (readonly [row: number, call: EnteredCall])[], calculate: () => void): void {
    calculate()
    this.lists.refresh()
    for (const [row, call] of calls) {
      call.isRestless = this.#givenTo(call, row).known !== call.known
      if (call.isRestless && !call.isEngineWrong && !VOLATILE.test(call.source)) this.#enter(call, row, true)
    }
    calculate()
  }

  #givenTo(call: EnteredCall, row: number): { values: EngineValue[]; known: string } {
    const values = call.given.map((_, at) => this.#engine.valueOf(this.#sheet, row, GIVEN + at))
    return { values, known: [call.state?.(), ...values.map(value => `${typeof value} ${value}`)].join('\n') }
  }

  #hasChanged(call: EnteredCall, row: number): boolean {
    const { values, known } = this.#givenTo(call, row)
    if (known === call.known) call.isRestless = false
    else call.result = values.find(value => FAILURES.includes(value)) ?? call.calculate(values)
    call.known = known
    if (!call.isByEngine) return call.result !== call.entered
    const result = this.#engine.valueOf(this.#sheet, row, RESULT)
    // What needs its own result has none.
    call.isEngineWrong = result !== '#CIRC!' && !isSame(result, call.result ?? 0)
    return call.isEngineWrong
  }

  #enter(call: EnteredCall, row: number, isByEngine: boolean): void {
    const { result = null } = call
    call.isByEngine = isByEngine
    call.entered = result
    if (isByEngine) this.#engine.setInput(this.#sheet, row, RESULT, `=${call.forEngine()}`)
    else if (FAILURES.includes(result)) this.#engine.setInput(this.#sheet, row, RESULT, REFUSED)
    else if (result === null) this.#engine.clear(this.#sheet, cellAt(row, RESULT))
    else this.#engine.setConstant(this.#sheet, row, RESULT, result)
  }

  /** It is tried again after the next change. */
  #refuse(call: EnteredCall, row: number): void {
    this.#engine.setInput(this.#sheet, row, RESULT, REFUSED)
    call.isByEngine = false
    call.entered = undefined
  }
}
