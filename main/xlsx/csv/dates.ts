// Dates in text files, as the numbers that cells hold. Their format shows them as the file writes them.

import { serialOfDay } from '../../../common'

/** As a column writes all its dates. */
export interface DateWriting {
  order: 'dmy' | 'mdy' | 'ymd'
  sign: string
  /** "05/02/2026", not "5/2/2026". */
  isPadded: boolean
}

const DATE = /^(?:\d{1,2}([-/.])\d{1,2}\1\d{4}|\d{4}([-/.])\d{1,2}\2\d{1,2})$/
/** 1 March 1900. Programs count the days before it differently. */
const FIRST_SURE_SERIAL = 61

/**
 * For each column; undefined where there are no dates, or nothing tells days from months. The other columns count where its own dates do
 * not tell, and `usualOrder` where none does.
 */
export function dateWritingsOf(rows: readonly (readonly string[])[], usualOrder: 'dmy' | 'mdy' | undefined): (DateWriting | undefined)[] {
  const columns: string[][] = []
  for (const fields of rows) for (const [column, field] of fields.entries()) if (DATE.test(field)) (columns[column] ??= []).push(field)
  const order = orderOf(columns.flat(), usualOrder)
  return Array.from(columns, dates => dates && writingOf(dates, order))
}

function writingOf(dates: readonly string[], usualOrder: 'dmy' | 'mdy' | undefined): DateWriting | undefined {
  const sign = /\D/.exec(dates[0]!)![0]
  const isPadded = dates.every(date => date.split(/\D/).every(part => part.length > 1))
  const order = /^\d{4}/.test(dates[0]!) ? 'ymd' : orderOf(dates, usualOrder)
  return order && { order, sign, isPadded }
}

/** The order of day and month. */
function orderOf(dates: readonly string[], usualOrder: 'dmy' | 'mdy' | undefined): 'dmy' | 'mdy' | undefined {
  const [isDayFirst, isDaySecond] = [/^(?:1[3-9]|[23]\d)\D/, /^\d{1,2}\D(?:1[3-9]|[23]\d)\D/].map(pattern =>
    dates.some(date => pattern.test(date)),
  )
  if (isDayFirst && isDaySecond) return undefined
  return isDayFirst ? 'dmy' : isDaySecond ? 'mdy' : usualOrder
}

export function dateFormatOf({ order, sign, isPadded }: DateWriting): string {
  const codes = { d: isPadded ? 'dd' : 'd', m: isPadded ? 'mm' : 'm', y: 'yyyy' }
  return Array.from(order, part => codes[part as 'd']).join(sign)
}

/** In numbers, with all its year. */
export function isDate(field: string): boolean {
  return DATE.test(field)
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
