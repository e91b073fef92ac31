// Days as workbooks count them: from 1 January 1900, with a 29 February 1900 that never was, or from 1904.

import { DAYS_TO_1904, serialOfTime, timeOfSerial } from '../../../../common'
import { NUM } from '../values'
import { number } from './kinds'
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

function beginning({ writing }: Pick<Context, 'writing'>): number {
  return writing.date1904 ? DAYS_TO_1904 : 0
}
