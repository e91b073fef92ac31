// Dates in text files, as the numbers that cells hold. Their format shows them as the file writes them.

import { serialOfDay } from '../../../common'

/** As a file writes all its dates. */
export interface DateWriting {
  order: 'dmy' | 'mdy' | 'ymd'
  sign: string
  /** "05/02/2026", not "5/2/2026". */
  isPadded: boolean
}

const DATE = /^(?:\d{1,2}([-/.])\d{1,2}\1\d{4}|\d{4}([-/.])\d{1,2}\2\d{1,2})$/
const LAST_MONTH = 12
/** 1 March 1900. Programs count the days before it differently. */
const FIRST_SURE_SERIAL = 61

/** Undefined where there are no dates, or nothing tells days from months. `usualOrder` counts where no date tells. */
export function dateWritingOf(rows: readonly (readonly string[])[], usualOrder: 'dmy' | 'mdy' | undefined): DateWriting | undefined {
  const dates = rows.flat().filter(field => DATE.test(field))
  if (dates.length === 0) return undefined
  const sign = /\D/.exec(dates[0]!)![0]
  const parts = dates.map(date => date.split(sign))
  const isPadded = parts.flat().every(part => part.length > 1)
  if (parts[0]![0]!.length === 4) return { order: 'ymd', sign, isPadded }
  const [isDayFirst, isDaySecond] = [0, 1].map(place => parts.some(date => date.length === 3 && isDay(date[place]!)))
  if (isDayFirst && isDaySecond) return undefined
  const order = isDayFirst ? 'dmy' : isDaySecond ? 'mdy' : usualOrder
  return order && { order, sign, isPadded }
}

export function dateFormatOf({ order, sign, isPadded }: DateWriting): string {
  const codes = { d: isPadded ? 'dd' : 'd', m: isPadded ? 'mm' : 'm', y: 'yyyy' }
  return Array.from(order, part => codes[part as 'd']).join(sign)
}

/** Undefined for what is no date, or would be shown in another way than the file writes it. */
export function serialOf(field: string, { order, sign, isPadded }: DateWriting): number | undefined {
  if (!DATE.test(field)) return undefined
  const parts = field.split(sign)
  const [year, month, day] = ['y', 'm', 'd'].map(part => Number(parts[order.indexOf(part)]))
  const serial = serialOfDay(year!, month!, day!)
  const isWrittenSo = parts.every(part => part === String(Number(part)).padStart(isPadded ? 2 : 1, '0'))
  return isWrittenSo && serial !== undefined && serial >= FIRST_SURE_SERIAL ? serial : undefined
}

/** Undefined for a year that comes first: what ends with one is no date of that writing. */
export function dayAndMonthOf(shortDate: string): 'dmy' | 'mdy' | undefined {
  return shortDate.startsWith('d') ? 'dmy' : shortDate.startsWith('m') ? 'mdy' : undefined
}

function isDay(part: string): boolean {
  return part.length <= 2 && Number(part) > LAST_MONTH
}
