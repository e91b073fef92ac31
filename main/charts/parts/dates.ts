// Dates below a chart: numbers in its part, shown in the format that stands beside them.

import { chartTimeOfSerial, serialOfDay } from '../../../common'
import { numberOf } from './cached-points'

const MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec']

/** Texts, and numbers in other formats, stay as they are. */
export function dateText(text: string, format: string | undefined): string {
  const serial = isDateFormat(format) ? numberOf(text) : null
  return serial === null ? text : formatDateSerial(serial, format!)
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

export function formatDateSerial(serial: number, format: string): string {
  const date = new Date(chartTimeOfSerial(serial))
  if (Number.isNaN(date.getTime())) return String(serial)
  const [year, month, day] = [date.getUTCFullYear(), date.getUTCMonth(), date.getUTCDate()]
  const two = (value: number): string => String(value).padStart(2, '0')
  return format
    .replaceAll('\\', '')
    .replace(/yyyy/gi, String(year))
    .replace(/yy/gi, two(year % 100))
    .replace(/mmm/gi, MONTHS[month]!)
    .replace(/mm/gi, two(month + 1))
    .replace(/(?<![a-z])m(?![a-z])/gi, String(month + 1))
    .replace(/dd/gi, two(day))
    .replace(/(?<![a-z])d(?![a-z])/gi, String(day))
}

function isDateFormat(format = ''): boolean {
  return /[ymd]/i.test(format) && !/[#0?]/.test(format)
}
