// TEXT is calculated here, as cells show their values: the engine rounds 2.5 to 2, names months in English alone, and refuses most codes.

import { readValue, textInFormat, type ValueWriting } from '../../../../main/xlsx/number-format'
import type { EngineValue } from '../engine'
import { ERRORS } from '../engine-cells'
import { TEXT_LITERAL, isBound } from '../formulas/given'
import type { OwnCalls } from './own-calls'

export class TextCalls {
  readonly #calls: OwnCalls
  readonly #writing: ValueWriting
  /** For the names of months and days. */
  language: string

  constructor(calls: OwnCalls, writing: ValueWriting) {
    this.#calls = calls
    this.#writing = writing
    this.language = writing.locale
  }

  /** The reference that takes the call's place. Undefined for one that must stay where it is. `sheet`: that of the formula. */
  refer(value: string, code: string, sheet: string): string | undefined {
    const literal = TEXT_LITERAL.exec(code)?.[1]?.replaceAll('""', '"')
    if ([value, ...(literal === undefined ? [code] : [])].some(isBound)) return undefined
    return this.#calls.refer(
      {
        source: `TEXT(${value},${code.trim()})`,
        // An empty cell is no code.
        given: literal === undefined ? [value, `(${code})&""`] : [value],
        calculate: ([wanted = '', format = literal!]) => this.#textOf(wanted, String(format)),
        state: () => this.language,
      },
      sheet,
    )
  }

  #textOf(value: EngineValue, code: string): string {
    const error = [value, code].map(String).find(text => ERRORS.has(text))
    return error ?? textInFormat(this.#numberIn(value, code), code, this.#writing.date1904, this.language)
  }

  /** A text that says a number or a date is shown as that, unless the code is for texts. */
  #numberIn(value: EngineValue, code: string): EngineValue {
    return typeof value === 'string' && !code.includes('@') ? (readValue(value, this.#writing)?.value ?? value) : value
  }
}
