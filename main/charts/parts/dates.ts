// Dates below a chart: numbers in its part, shown in the format that stands beside them.

import { getUiLang, htmlLang, numberSeparators, serialOfDay } from '../../../common'
import { formatValue } from '../../xlsx/number-format'
import { numberOf } from './cached-points'

/** Texts, and numbers in other formats, stay as they are. */
export function dateText(text: string, format: string | undefined): string {
  const serial = isDateFormat(format) ? numberOf(text) : null
  return serial === null ? text : formatValue(serial, format!, { locale: htmlLang(getUiLang()), separators: numberSeparators() }).trim()
}

/** What somebody types in the order of the format becomes the number of that day again. */
export function dateSerial(text: string, format: string | undefined): number | undefined {
  if (!isDateFormat(format)) return undefined
  const order = Array.from(format!.toLowerCase().matchAll(/y+|m+|d+/g), ([letters]) => letters[0]!)
  const numbers = text.split(/\D+/).filter(Boolean).map(Number)
  if (order.length !== 3 || numbers.length !== 3) return undefined
  const [year, month, day] = ['y', 'm', 'd'].map(letter => numbers[order.indexOf(letter)] ?? 0) as [number, number, number]
  return serialOfDay(year < 100 ? 2000 + year : year, month, day)
}

/** Letters in brackets ("[Red]"), in quotes and after the marks for literal, padding and filling say nothing of dates. */
export function isDateFormat(format = ''): boolean {
  const plain = format.replace(/"[^"]*"?|\[[^\]]*\]|[\\_*]./gs, '')
  return /[ymdh]/i.test(plain) && !/[#0?]/.test(plain)
}
