// What people type beside a condition, as the formula of a rule: "1,5" is 1.5, a text stands in quotes, and "=" begins a formula.

import { numberSource } from '../entry/source-text'
import { readTyped, type TypingRules } from '../entry/typed-value'
import { englishWriting, localFunction, localTruth, localWriting } from '../formula/local-writing'
import { constantOf } from '../model/features/rules/conditions'

export function operandFormula(text: string, rules: TypingRules): string {
  const { value, formula } = readTyped(text, rules)
  if (formula !== undefined) return formula
  if (typeof value === 'boolean') return value ? 'TRUE' : 'FALSE'
  return typeof value === 'number' ? String(value) : `"${text.replaceAll('"', '""')}"`
}

/** `numberFormat`: that of the cells, whose dates are compared with dates. */
export function operandText(formula: string, rules: TypingRules, numberFormat?: string): string {
  const value = constantOf(formula)
  if (value === undefined) return formula === '' ? '' : shownFormula(formula, rules)
  if (typeof value === 'boolean') return localFunction(value ? 'TRUE' : 'FALSE')
  return typeof value === 'number' ? numberSource(value, numberFormat, rules) : String(value)
}

/** What filters compare with, as files have it: numbers and dates in plain digits, truth values in English. */
export function comparedValue(text: string, rules: TypingRules): string {
  const { value } = readTyped(text, rules)
  // "007" may be a text in the cells, too.
  return value === null || typeof value === 'string' || Number(text) === value ? text : String(value).toUpperCase()
}

export function comparedText(value: string, rules: TypingRules, numberFormat?: string): string {
  return value !== '' && String(Number(value)) === value ? numberSource(Number(value), numberFormat, rules) : localTruth(value)
}

/** Where only a formula can stand, it may be typed without "=". */
export function typedFormula(text: string, { separators }: Pick<TypingRules, 'separators'>): string {
  return englishWriting(`=${text.trim().replace(/^=/, '')}`, separators.decimal).slice(1)
}

export function shownFormula(formula: string, { separators }: Pick<TypingRules, 'separators'>): string {
  return localWriting(`=${formula}`, separators.decimal)
}
