// Dates below a chart: numbers in its part, shown in the format that stands beside them.

import { getUiLang, htmlLang, normalizeLang, numberSeparators, serialOfDay } from '../../../common'
import { DEFAULT_SHORT_DATE, formatValue, readValue, showValue, userShortDate, valueWriting } from '../../xlsx/number-format'
import { numberOf } from './cached-points'

/** Texts, and numbers in other formats, stay as they are. */
export function dateText(text: string, format: string | undefined): string {
  const serial = isDateFormat(format) ? numberOf(text) : null
  return serial === null ? text : shownInFormat(serial, format!)
}

/** As the user reads it. */
export function shownInFormat(value: number, format: string): string {
  return formatValue(value, readersFormat(format), { locale: htmlLang(getUiLang()), separators: numberSeparators() }).trim()
}

/** What a format such as "0;[Red]-0" gives a number. */
export function colorInFormat(value: number, format: string): string | undefined {
  return showValue(value, format).color
}

/**
 * What somebody types becomes the number of that day again. It is read in the order of the format, as the other days stand there, else as
 * the user writes dates, and at last in any order in which it is a day.
 */
export function dateSerial(text: string, format: string | undefined): number | undefined {
  if (!isDateFormat(format)) return undefined
  const typed = text.trim()
  if (/^[12]\d{3}$/.test(typed)) return serialOfDay(Number(typed), 1, 1)
  const order = readersFormat(format!).toLowerCase()
  const forms = [...(/^(?=.*d)(?=.*m)(?=.*y)/.test(order) ? [order] : []), userShortDate(), 'd/m/yyyy', 'm/d/yyyy']
  // Any sign may stand between the numbers.
  const plain = typed.replaceAll(/(?<=\d)\s?[-.]\s?(?=\d)/g, '/')
  for (const form of forms) {
    const read = readValue(plain, valueWriting(normalizeLang(getUiLang()), form))
    if (read && read.kind !== 'number') return read.value
  }
  return undefined
}

/** Workbooks call the short date of whoever reads them so, and charts repeat it. */
function readersFormat(format: string): string {
  const [date, ...time] = format.split(' ')
  return date === DEFAULT_SHORT_DATE && (time.length === 0 || time.join(' ') === 'h:mm') ? [userShortDate(), ...time].join(' ') : format
}

/** Letters in brackets ("[Red]"), in quotes and after the marks for literal, padding and filling say nothing of dates. */
export function isDateFormat(format = ''): boolean {
  const plain = format.replace(/"[^"]*"?|\[[^\]]*\]|[\\_*]./gs, '')
  return /[ymdh]/i.test(plain) && !/[#0?]/.test(plain)
}
