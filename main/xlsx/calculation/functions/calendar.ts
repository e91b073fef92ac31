// Days as workbooks count them: from 1 January 1900, with a 29 February 1900 that never was, or from 1904.

import { DAYS_TO_1904, serialOfTime, timeOfSerial } from '../../../../common'
import { NUM } from '../values'
import { number, whole, within } from './kinds'
import type { Context, Kind } from './row'

export interface Day {
  year: number
  /** From 1. */
  month: number
  day: number
}

/** A day and its time, from the first one to the end of 9999. */
export const moment: Kind<number> = {
  isSingle: true,
  read(value, context) {
    const found = number.read(value, context)
    if (found < 0 || found >= LAST_DAY + 1 - beginning(context)) throw NUM
    return found
  },
}

/** Without its time. */
export const date: Kind<number> = { isSingle: true, read: (value, context) => Math.floor(moment.read(value, context)) }

/** How years are counted: 30/360, actual, actual/360, actual/365, European 30/360. */
export const basis = within(whole, 0, 4)

const LAST_DAY = 2_958_465
const LEAP_DAY_1900 = 60

export function dayOf(serial: number, context: Pick<Context, 'writing'>): Day {
  const counted = Math.floor(serial) + beginning(context)
  if (counted === 0) return { year: 1900, month: 1, day: 0 }
  if (counted === LEAP_DAY_1900) return { year: 1900, month: 2, day: 29 }
  const time = new Date(timeOfSerial(counted))
  return { year: time.getUTCFullYear(), month: time.getUTCMonth() + 1, day: time.getUTCDate() }
}

/** Months and days may be any numbers: the 0th of March is the last day of February. */
export function serialOf({ year, month, day }: Day, context: Pick<Context, 'writing'>): number {
  const first = new Date(Date.UTC(2000, month - 1, 1))
  first.setUTCFullYear(year + first.getUTCFullYear() - 2000)
  return serialOfTime(first.getTime()) + day - 1 - beginning(context)
}

export function lengthOfMonth(year: number, month: number): number {
  return new Date(Date.UTC(2000 + (((year % 400) + 400) % 400), month, 0)).getUTCDate()
}

/** The same day of another month, or that month's last one. */
export function afterMonths(serial: number, months: number, context: Pick<Context, 'writing'>): number {
  const { year, month, day } = dayOf(serial, context)
  const target = new Date(Date.UTC(2000, month - 1 + months, 1))
  const length = lengthOfMonth(year + target.getUTCFullYear() - 2000, target.getUTCMonth() + 1)
  return serialOf({ year, month: month + months, day: Math.min(day, length) }, context)
}

/** From 0, a Sunday. */
export function weekdayOf(serial: number, context: Pick<Context, 'writing'>): number {
  return (((Math.floor(serial) + beginning(context) + 6) % 7) + 7) % 7
}

/** The days between two, in years of 360 with every month having 30. */
export function days360(from: Day, to: Day, isEuropean: boolean): number {
  let [start, end] = [from.day, to.day]
  const isEndOfFebruary = from.month === 2 && start === lengthOfMonth(from.year, 2)
  if (isEuropean) end = Math.min(end, 30)
  else if (isEndOfFebruary) start = 30
  start = Math.min(start, 30)
  if (!isEuropean && end === 31 && start === 30) end = 30
  return (to.year - from.year) * 360 + (to.month - from.month) * 30 + end - start
}

/** The part of a year between two days, as `basis` counts. */
export function yearsBetween(first: number, second: number, basis: number, context: Pick<Context, 'writing'>): number {
  const [from, to] = first <= second ? [first, second] : [second, first]
  const [start, end] = [dayOf(from, context), dayOf(to, context)]
  if (basis === 4) return days360(start, end, true) / 360
  if (basis === 0) {
    // The end of February counts as the 30th, but after it a 31st stays one.
    const [isFromFebruary, isToFebruary] = [start, end].map(({ year, month, day }) => month === 2 && day === lengthOfMonth(year, 2))
    if (!isFromFebruary) return days360(start, end, false) / 360
    return ((end.year - start.year) * 360 + (end.month - 2) * 30 + (isToFebruary ? 30 : end.day) - 30) / 360
  }
  return (to - from) / (basis === 1 ? usualYear(start, end) : basis === 2 ? 360 : 365)
}

/** The days of a year between the two, on an average. */
function usualYear(start: Day, end: Day): number {
  const isWithinYear = end.year === start.year || (end.year === start.year + 1 && isBefore(end, start, true))
  if (!isWithinYear) {
    const years = Array.from({ length: end.year - start.year + 1 }, (_, at) => lengthOfYear(start.year + at))
    return years.reduce((total, days) => total + days, 0) / years.length
  }
  if (start.year === end.year) return lengthOfYear(start.year)
  const isLeapDayBetween =
    (lengthOfYear(start.year) === 366 && isBefore(start, { month: 2, day: 29 }, true)) ||
    (lengthOfYear(end.year) === 366 && !isBefore(end, { month: 2, day: 29 }))
  return isLeapDayBetween ? 366 : 365
}

function lengthOfYear(year: number): number {
  return lengthOfMonth(year, 2) + 337
}

/** Within any year. */
export function isBefore(a: Pick<Day, 'month' | 'day'>, b: Pick<Day, 'month' | 'day'>, isOrSame = false): boolean {
  const difference = a.month - b.month || a.day - b.day
  return isOrSame ? difference <= 0 : difference < 0
}

function beginning({ writing }: Pick<Context, 'writing'>): number {
  return writing.date1904 ? DAYS_TO_1904 : 0
}
