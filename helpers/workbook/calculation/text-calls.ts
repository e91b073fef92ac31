// TEXT is calculated here, as cells show their values: the engine rounds 2.5 to 2, names months in English alone, and refuses most codes.
//
// What each call is given stands on a sheet of its own, and so does its result, to which the formula refers instead. After the engine has
// calculated, results that have changed are entered, and it calculates again until none has.

import { readValue, type ValueWriting } from '../../../main/xlsx/number-format'
import type { FormulaCell } from './cells'
import { isMany } from './each-value'
import type { Engine, EngineValue } from './engine'
import { ERRORS } from './engine-cells'
import { TEXT_LITERAL } from './given'
import { textInFormat } from './local-format'
import { withQualifiers } from './prepare-formula'

export const CALLS_SHEET = 'Calls of TEXT'

interface TextCall {
  /** As it would be written in the formula. */
  source: string
  /** Undefined for one that stands in a cell, too. */
  code: string | undefined
  /** What it was given last, and in which language. */
  known?: string
  result?: string
}

/** The columns of what is given and of the result. */
const [VALUE, CODE, RESULT] = [0, 1, 2]
const REFERENCE = new RegExp(`'${CALLS_SHEET}'!\\$C\\$(\\d+)`, 'g')
/** What depends on the formula's place, and functions with many results. */
const BOUND =
  /\b(?:ROW|COLUMN|CELL|SHEET|INDIRECT|FILTER|UNIQUE|SORT|SORTBY|SEQUENCE|RANDARRAY|TRANSPOSE|TOCOL|TOROW|TAKE|DROP|[HV]STACK|TEXTSPLIT)\(|[@#[]/i
/** Of formulas that were typed and are long gone. */
const MOST_FORGOTTEN = 5000
/** For texts that are made of texts. */
const MOST_ROUNDS = 20

export class TextCalls {
  readonly #engine: Engine
  readonly #sheet: number
  readonly #writing: ValueWriting
  readonly #date1904: boolean
  /** In the order of their rows. */
  readonly #calls: TextCall[] = []
  readonly #rows = new Map<string, number>()
  #new: FormulaCell[] = []
  #inFile = 0
  /** For the names of months and days. */
  language: string

  constructor(engine: Engine, sheet: number, writing: ValueWriting) {
    this.#engine = engine
    this.#sheet = sheet
    this.#writing = writing
    this.#date1904 = writing.date1904
    this.language = writing.locale
  }

  /** The reference that takes the call's place. Undefined for one that must stay where it is. `sheet`: that of the formula. */
  refer(value: string, code: string, sheet: string): string | undefined {
    const literal = TEXT_LITERAL.exec(code)?.[1]?.replaceAll('""', '"')
    const given = literal === undefined ? [value, code] : [value]
    if (given.some(text => BOUND.test(text) || isMany(text))) return undefined
    const formulas = given.map(text => withQualifiers(text, sheet))
    const source = `TEXT(${[...formulas, ...(literal === undefined ? [] : [code.trim()])].join(',')})`
    let row = this.#rows.get(source)
    if (row === undefined) {
      row = this.#calls.push({ source, code: literal }) - 1
      this.#rows.set(source, row)
      for (const [column, formula] of formulas.entries()) {
        // An empty cell is no code.
        this.#new.push({
          sheet: this.#sheet,
          row,
          column,
          formula: column === CODE ? `=(${formula})&""` : `=${formula}`,
          stored: null,
          spills: false,
        })
      }
    }
    return `'${CALLS_SHEET}'!$C$${row + 1}`
  }

  /** Those of the workbook itself are known by now. */
  endFilling(): void {
    this.#inFile = this.#calls.length
  }

  /** Whether there are so many that nobody needs any more. */
  get isWornOut(): boolean {
    return this.#calls.length > this.#inFile + MOST_FORGOTTEN
  }

  /** Cells that are still to be entered. */
  takeNew(): FormulaCell[] {
    return this.#new.splice(0)
  }

  /** The formula with its calls as they were written. */
  sourceOf(formula: string): string {
    return formula.includes(CALLS_SHEET)
      ? formula.replace(REFERENCE, (_, row: string) => this.sourceOf(this.#calls[Number(row) - 1]!.source))
      : formula
  }

  /** After the engine has calculated. */
  settle(calculate: () => void): void {
    for (let round = 0; round < MOST_ROUNDS && this.#enterResults(); round++) calculate()
  }

  /** A text that says a number or a date is shown as that, unless the code is for texts. */
  #numberIn(value: EngineValue, code: string): EngineValue {
    return typeof value === 'string' && !code.includes('@') ? (readValue(value, this.#writing)?.value ?? value) : value
  }

  /** Answers whether some have changed. */
  #enterResults(): boolean {
    let isChanged = false
    for (const [row, call] of this.#calls.entries()) {
      const value = this.#engine.valueOf(this.#sheet, row, VALUE)
      const code = call.code ?? String(this.#engine.valueOf(this.#sheet, row, CODE))
      const known = `${typeof value} ${value} ${code} ${this.language}`
      if (known === call.known) continue
      call.known = known
      const result =
        [value, code].map(String).find(text => ERRORS.has(text)) ??
        textInFormat(this.#numberIn(value, code), code, this.#date1904, this.language)
      if (result === call.result) continue
      call.result = result
      this.#engine.setConstant(this.#sheet, row, RESULT, result)
      isChanged = true
    }
    return isChanged
  }
}
