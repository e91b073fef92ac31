// Dates and times in text files, as the numbers that cells hold. Their format shows them as the file writes them.

import { serialOfDay } from '../../../common'
import { dayAndMonthIn, fullYear } from '../number-format'

/** As a column writes its dates. */
export interface DateWriting {
  order: 'dmy' | 'mdy' | 'ymd'
  sign: string
  /** "05/02/2026", not "5/2/2026". */
  isPadded: boolean
  /** "05/02/26". */
  hasShortYears: boolean
  /** The order of those that do not begin with a year: some columns have both kinds. */
  days: 'dmy' | 'mdy' | undefined
}

/** "1.2.10" is the number of a clause, and "01.02.10" a day. Hearings and entries of a log have a time, too. */
const DATE = /^(\d{1,2}([-/.])\d{1,2}\2\d{4}|\d{4}([-/.])\d{1,2}\3\d{1,2}|\d{1,2}\/\d{1,2}\/\d\d|\d\d([-.])\d\d\4\d\d)(?:([ T])(\d.*))?$/
const YEAR_FIRST = /^\d{4}/
const FULL_YEAR = /\d{4}/
/** The time of a hearing, and the hours of a time sheet with their sum. */
const TIME = /^(\d{1,2}|[1-9]\d{2,3}):([0-5]\d)(?::([0-5]\d))?(?: ([AP])M)?$/
/** 1 March 1900. Programs count the days before it differently. */
const FIRST_SURE_SERIAL = 61

/**
 * For each column; undefined where there are no dates, or nothing tells days from months. The other columns count where its own dates do
 * not tell, and `usualOrder` where none does.
 */
export function dateWritingsOf(rows: readonly (readonly string[])[], usualOrder: 'dmy' | 'mdy' | undefined): (DateWriting | undefined)[] {
  const columns: string[][] = []
  for (const fields of rows) {
    for (const [column, field] of fields.entries()) {
      const day = partsOf(field)?.day
      if (day !== undefined) (columns[column] ??= []).push(day)
    }
  }
  const all = columns.flat()
  const sure = all.filter(date => FULL_YEAR.test(date))
  const order = dayAndMonthIn(sure.length > 0 ? sure : all, usualOrder)
  return Array.from(columns, dates => dates && writingOf(dates, order))
}

function writingOf(dates: readonly string[], usualOrder: 'dmy' | 'mdy' | undefined): DateWriting | undefined {
  const days = dayAndMonthIn(dates, usualOrder)
  const first = dates.find(date => days || YEAR_FIRST.test(date))
  if (first === undefined) return undefined
  const isPadded = dates.every(date => date.split(/\D/).every(part => part.length > 1))
  const hasShortYears = !FULL_YEAR.test(first)
  const writing: DateWriting = { order: YEAR_FIRST.test(first) ? 'ymd' : days!, sign: /\D/.exec(first)![0], isPadded, hasShortYears, days }
  // The codes of banks look like dates with short years, but not all of them are some day.
  return hasShortYears && dates.some(date => !dateIn(date, writing)) ? undefined : writing
}

export function dateFormatOf({ order, sign, isPadded, hasShortYears }: DateWriting): string {
  return Array.from(order, part => codeOf(part, part === 'y' ? !hasShortYears : isPadded)).join(sign)
}

function codeOf(part: string, isLong: boolean): string {
  const short = part === 'y' ? 'yy' : part
  return isLong ? short + short : short
}

/** What follows the format of the day in that of this date. */
export function timeFormatOf(field: string): string {
  return partsOf(field)?.timeFormat ?? ''
}

/** In numbers, with all its year. */
export function isDate(field: string): boolean {
  return partsOf(field) !== undefined
}

function partsOf(field: string): { day: string; time: number; timeFormat: string } | undefined {
  const [, day, , , , between, written] = DATE.exec(field) ?? []
  if (day === undefined || written === undefined) return day === undefined ? undefined : { day, time: 0, timeFormat: '' }
  const time = timeIn(written)
  return time && time.serial < 1 ? { day, time: time.serial, timeFormat: (between === 'T' ? '"T"' : ' ') + time.format } : undefined
}

/** With the format that shows it as the file writes it. Undefined for what is no date. */
export function dateIn(field: string, { isPadded, days }: DateWriting): { serial: number; format: string } | undefined {
  const { day: date = '', time = 0, timeFormat = '' } = partsOf(field) ?? {}
  const order = YEAR_FIRST.test(date) ? 'ymd' : days
  if (date === '' || !order) return undefined
  const sign = /\D/.exec(date)![0]
  const parts = date.split(sign)
  const [year, month, day] = ['y', 'm', 'd'].map(part => parts[order.indexOf(part)]!)
  const serial = serialOfDay(fullYear(year!), Number(month), Number(day))
  if (serial === undefined || serial < FIRST_SURE_SERIAL) return undefined
  const codes = parts.map((part, at) =>
    codeOf(order[at]!, order[at] === 'y' ? part.length > 2 : part.startsWith('0') || (part.length > 1 && isPadded)),
  )
  return { serial: serial + time, format: codes.join(sign) + timeFormat }
}

/** A time alone, in the same way. */
export function timeIn(field: string): { serial: number; format: string } | undefined {
  const [, hours, minutes, seconds = '', half] = TIME.exec(field) ?? []
  if (hours === undefined || (half && (Number(hours) < 1 || Number(hours) > 12))) return undefined
  const hour = half ? (Number(hours) % 12) + (half === 'P' ? 12 : 0) : Number(hours)
  const code = hour >= 24 ? '[h]' : hours.length > 1 ? 'hh' : 'h'
  return {
    serial: (hour * 3600 + Number(minutes) * 60 + Number(seconds)) / 86_400,
    format: `${code}:mm${seconds && ':ss'}${half ? ' AM/PM' : ''}`,
  }
}

/** Undefined for a year that comes first: what ends with one is no date of that writing. */
export function dayAndMonthOf(shortDate: string): 'dmy' | 'mdy' | undefined {
  return shortDate.startsWith('d') ? 'dmy' : shortDate.startsWith('m') ? 'mdy' : undefined
}
