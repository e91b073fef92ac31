// What a user types as what a cell holds: numbers, dates, times and the like in the writing of his language.

import { LONGEST_FORMULA, type CellScalar } from '../../../main/xlsx/contract'
import { readValue, type ValueWriting } from '../../../main/xlsx/number-format'
import { isFinerFormat } from '../book/styles'
import { englishWriting, errorNames } from '../formula/local-writing'

export type TypingRules = ValueWriting

export interface TypedValue {
  value: CellScalar
  /** Without "=". */
  formula?: string
  /** What the writing tells of the number's format. `formatAfterEntry` knows whether the cell takes it. */
  numberFormat?: string
}

const ERRORS = ['#N/A', '#DIV/0!', '#VALUE!', '#REF!', '#NAME?', '#NUM!', '#NULL!']

/** The digits of a cell's number. */
const MAX_DIGITS = 15

/** As "300 €" and "$300" make it. */
const WHOLE_MONEY = /^(?:"[^"]*\p{Sc}"#,##0|#,##0 "\p{Sc}")$/u

/** The number format of cells that are for texts. */
export const TEXT_FORMAT = '@'

/** `code`: the number format of the cell that it is typed into. One for texts leaves all but formulas as it is written. */
export function readTyped(text: string, rules: TypingRules, code?: string): TypedValue {
  const trimmed = text.trim()
  if (trimmed === '') return { value: text === '' ? null : text }
  if (text.startsWith("'")) return { value: text.slice(1) }
  if (/^=./s.test(trimmed)) {
    const formula = englishWriting(trimmed, rules.separators.decimal).slice(1)
    // No file could hold it.
    return formula.length > LONGEST_FORMULA ? { value: text } : { value: null, formula }
  }
  if (code === TEXT_FORMAT) return { value: text }
  const word = /^\p{L}+$/u.test(trimmed) ? englishWriting(`=${trimmed}`, rules.separators.decimal).toUpperCase() : ''
  if (word === '=TRUE' || word === '=FALSE') return { value: word === '=TRUE' }
  const error = ERRORS.find(one => [one, errorNames()[one]].includes(trimmed.toUpperCase()))
  if (error) return { value: error }
  const read = readValue(trimmed, rules)
  // "7.25" in a cell for percentages means that many of them. Less than one is a share: ".0725".
  const isPercentage = read?.kind === 'number' && read.numberFormat === undefined && Math.abs(read.value) >= 1 && showsPercentage(code)
  if (isPercentage) {
    const numberFormat = Number.isInteger(read.value) ? '0%' : '0.00%'
    return { value: Number((read.value / 100).toPrecision(MAX_DIGITS)), numberFormat }
  }
  return read ?? { value: text }
}

/**
 * The number format that an entry gives to a cell that has `code`. That stays, unless it came from an earlier entry without decimals: it
 * would show 7.5% as "8%", and "312.50" over "300 €" as "313 €".
 */
export function formatAfterEntry({ value, formula, numberFormat }: TypedValue, code: string | undefined): string | undefined {
  const isPlain = formula === undefined && numberFormat === undefined
  if (isPlain && typeof value === 'number' && !Number.isInteger(value) && WHOLE_MONEY.test(code ?? ''))
    return code!.replace('#,##0', '#,##0.00')
  return code === undefined || isFinerFormat(numberFormat, code) ? numberFormat : undefined
}

/** Nobody has typed it as a number: "007" is a case, "1/2" a file, "12E5" a register and "+351912345678" a telephone. */
export function isCode(text: string, rules: TypingRules): boolean {
  const trimmed = text.trim()
  if (/^(?:0\d+|\d+E\d+|\+\d{7,})$/i.test(trimmed)) return true
  return /^[\d\s./-]+$/.test(trimmed) && readValue(trimmed, rules)?.kind === 'day'
}

function showsPercentage(code = ''): boolean {
  return code.replaceAll(/"[^"]*"|\\./g, '').includes('%')
}
