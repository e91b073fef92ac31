// The text by which a cell can be entered again: what the formula bar shows.

import { formatValue } from '../../../main/xlsx/number-format'
import type { Book, Cell } from '../book/book'
import { localFunction, localWriting } from '../formula/local-writing'
import { formulaAsWritten } from '../formula/written-formula'
import type { Place } from '../model/steps'
import type { Sheet } from '../model/workbook'
import { readTyped, type TypingRules } from './typed-value'

export function sourceText({ value, formula, style }: Cell, place: Place, book: Book, sheet: Sheet, rules: TypingRules): string {
  if (formula) {
    const isHidden = style.formulaHidden && book.feature(sheet, 'isProtected')
    return isHidden ? '' : localWriting(`=${formulaAsWritten(book.formula(sheet, formula), book, sheet, place)}`, rules.separators.decimal)
  }
  if (value === null) return ''
  if (typeof value === 'boolean') return localFunction(value ? 'TRUE' : 'FALSE')
  if (typeof value === 'number') return numberSource(value, style.numberFormat, rules)
  // A text that would be read as more keeps its apostrophe.
  return readTyped(value, rules, style.numberFormat).value === value ? value : `'${value}`
}

/** `code`: the format of its cell, which tells dates, times and shares from other numbers. */
export function numberSource(value: number, code: string | undefined, { separators, shortDate, date1904 }: TypingRules): string {
  const plain = code?.replaceAll(/"[^"]*"|\\.|\[[^\]hms]*\]/gi, '') ?? ''
  const [isDate, isTime] = [/[dy]|m{3}/i.test(plain), /[hs]/i.test(plain)]
  const settings = { separators, date1904 }
  if (isDate || (isTime && value >= 1)) return formatValue(value, value % 1 === 0 ? shortDate : `${shortDate} hh:mm:ss`, settings)
  if (isTime) return formatValue(value, 'hh:mm:ss', settings)
  if (plain.includes('%')) return `${decimalText(Number((value * 100).toPrecision(15)), separators.decimal)}%`
  return decimalText(value, separators.decimal)
}

function decimalText(value: number, decimal: string): string {
  const text = String(value)
  return text.includes('e') ? text.replace('e', 'E').replace('.', decimal) : text.replace('.', decimal)
}
