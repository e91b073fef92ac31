// What people type beside a condition, as the formula of a rule: "1,5" is 1.5, a text stands in quotes, and "=" begins a formula.

import { readTyped, type TypingRules } from '../entry/typed-value'
import { englishWriting, localFunction, localWriting } from '../formula/local-writing'
import { constantOf } from './conditional-formats/conditions'

export function operandFormula(text: string, rules: TypingRules): string {
  const { value, formula } = readTyped(text, rules)
  if (formula !== undefined) return formula
  if (typeof value === 'boolean') return value ? 'TRUE' : 'FALSE'
  return typeof value === 'number' ? String(value) : `"${text.replaceAll('"', '""')}"`
}

export function operandText(formula: string, { separators }: Pick<TypingRules, 'separators'>): string {
  const value = constantOf(formula)
  if (value === undefined) return formula === '' ? '' : shownFormula(formula, { separators })
  if (typeof value === 'boolean') return localFunction(value ? 'TRUE' : 'FALSE')
  return typeof value === 'number' ? String(value).replace('.', separators.decimal) : String(value)
}

/** Where only a formula can stand, it may be typed without "=". */
export function typedFormula(text: string, { separators }: Pick<TypingRules, 'separators'>): string {
  return englishWriting(`=${text.trim().replace(/^=/, '')}`, separators.decimal).slice(1)
}

export function shownFormula(formula: string, { separators }: Pick<TypingRules, 'separators'>): string {
  return localWriting(`=${formula}`, separators.decimal)
}
