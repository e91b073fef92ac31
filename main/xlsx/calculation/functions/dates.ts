// Functions of dates and times.

import { readValue } from '../../number-format'
import { NUM, VALUE, type Scalar } from '../values'
import { afterMonths, basis, date, dayOf, days360, isBefore, moment, serialOf, weekdayOf, yearsBetween, type Day } from './calendar'
import { holdsCells, scalar, text, toNumber, truth, whole } from './kinds'
import { omittable, optional, row, type Context, type FunctionRow, type Kind } from './row'

const DAY_SECONDS = 86_400

/** The second of the day, to the nearest: times are binary fractions, and half of them lie a little below their second. */
function secondsOf(value: number): number {
  return Math.round((value - Math.floor(value)) * DAY_SECONDS) % DAY_SECONDS
}

const ofDay = (part: (day: Day) => number): FunctionRow => row([date], ([value], context) => part(dayOf(value, context)))
const ofTime = (part: (seconds: number) => number): FunctionRow => row([moment], ([value]) => Math.floor(part(secondsOf(value))))

/** Where weeks begin, by the second argument of WEEKDAY and WEEKNUM. From 0, a Sunday. */
const WEEK_STARTS = new Map(
  [1, 2, 11, 12, 13, 14, 15, 16, 17].map(kind => [kind, kind === 1 || kind === 17 ? 0 : kind === 2 ? 1 : kind - 10]),
)

function weekday(value: number, kind: number, context: Context): Scalar {
  const from = kind === 3 ? 1 : WEEK_STARTS.get(kind)
  if (from === undefined) return NUM
  return ((weekdayOf(value, context) - from + 7) % 7) + (kind === 3 ? 0 : 1)
}

function week(value: number, kind: number, context: Context): Scalar {
  if (kind === 21) return isoWeek(value, context)
  const from = WEEK_STARTS.get(kind)
  if (from === undefined) return NUM
  const first = serialOf({ year: dayOf(value, context).year, month: 1, day: 1 }, context)
  return Math.floor((value - first + ((weekdayOf(first, context) - from + 7) % 7)) / 7) + 1
}

/** A week belongs to the year of its Thursday. */
function isoWeek(value: number, context: Context): number {
  const thursday = value + 3 - ((weekdayOf(value, context) + 6) % 7)
  const first = serialOf({ year: dayOf(thursday, context).year, month: 1, day: 1 }, context)
  return Math.floor((thursday - first) / 7) + 1
}

function difference(from: number, to: number, unit: string, context: Context): Scalar {
  if (from > to) return NUM
  const [start, end] = [dayOf(from, context), dayOf(to, context)]
  const months = (end.year - start.year) * 12 + end.month - start.month - Number(end.day < start.day)
  // Days beside whole months or years count from the last such day. Where a month lacks it, it lies in the next one.
  switch (unit.toLowerCase()) {
    case 'd':
      return to - from
    case 'm':
      return months
    case 'y':
      return Math.trunc(months / 12)
    case 'ym':
      return months % 12
    case 'md':
      return to - serialOf({ ...end, month: end.month - Number(end.day < start.day), day: start.day }, context)
    case 'yd':
      return to - serialOf({ ...start, year: end.year - Number(isBefore(end, start)) }, context)
    default:
      return NUM
  }
}

/** Days of the week on which nobody works, from 0, a Sunday: "0000011", or a number. */
const weekend: Kind<ReadonlySet<number>> = {
  isSingle: true,
  read(value, context) {
    const given = scalar.read(value, context) ?? 1
    if (typeof given === 'string') {
      if (!/^[01]{7}$/.test(given)) throw VALUE
      return new Set(Array.from(given).flatMap((sign, at) => (sign === '1' ? [(at + 1) % 7] : [])))
    }
    const kind = Number(given)
    if (kind >= 1 && kind <= 7) return new Set([(kind + 5) % 7, (kind + 6) % 7])
    if (kind >= 11 && kind <= 17) return new Set([kind - 11])
    throw NUM
  },
}
const USUAL_WEEKEND: ReadonlySet<number> = new Set([0, 6])

const holidays: Kind<ReadonlySet<number>> = {
  isSingle: false,
  read(value, context) {
    const all = holdsCells(value) ? context.filled(value) : [scalar.read(value, context)]
    return new Set(all.flatMap(cell => (cell === null || cell === '' ? [] : [Math.floor(toNumber(cell, context.writing))])))
  },
}
const NO_HOLIDAYS: ReadonlySet<number> = new Set()

function workdays(first: number, second: number, free: ReadonlySet<number>, off: ReadonlySet<number>, context: Context): Scalar {
  const [from, to] = first <= second ? [first, second] : [second, first]
  const isWorkday = (day: number): boolean => !free.has(weekdayOf(day, context))
  const weeks = Math.floor((to - from + 1) / 7)
  let count = weeks * (7 - free.size)
  for (let day = from + weeks * 7; day <= to; day++) count += Number(isWorkday(day))
  for (const day of off) if (day >= from && day <= to && isWorkday(day)) count--
  return first <= second ? count : -count
}

function afterWorkdays(from: number, days: number, free: ReadonlySet<number>, off: ReadonlySet<number>, context: Context): Scalar {
  if (free.size === 7) return VALUE
  const step = Math.sign(days)
  let [day, left] = [from, Math.abs(days)]
  while (left > 0) {
    day += step
    if (day < 0 || day > 3_000_000) return NUM
    if (!free.has(weekdayOf(day, context)) && !off.has(day)) left--
  }
  return day
}

function written(kinds: readonly string[], part: (value: number) => number): FunctionRow {
  return row([text], ([value], { writing }) => {
    const found = readValue(value, writing)
    return found && kinds.includes(found.kind) ? part(found.value) : VALUE
  })
}

export const DATES = {
  TODAY: row([], (_, context) => Math.floor(context.now()), { isVolatile: true }),
  NOW: row([], (_, context) => context.now(), { isVolatile: true }),
  /** Years of two digits are those of the last century. */
  DATE: row([whole, whole, whole], ([year, month, day], context) => {
    const found = serialOf({ year: year < 1900 ? year + 1900 : year, month, day }, context)
    return year < 0 || found < 0 || found > 2_958_465 ? NUM : found
  }),
  TIME: row([whole, whole, whole], ([hours, minutes, seconds]) => {
    const total = hours * 3600 + minutes * 60 + seconds
    return total < 0 ? NUM : (total % DAY_SECONDS) / DAY_SECONDS
  }),
  YEAR: ofDay(({ year }) => year),
  MONTH: ofDay(({ month }) => month),
  DAY: ofDay(({ day }) => day),
  HOUR: ofTime(seconds => seconds / 3600),
  MINUTE: ofTime(seconds => (seconds / 60) % 60),
  SECOND: ofTime(seconds => seconds % 60),
  DATEVALUE: written(['date', 'day', 'month'], Math.floor),
  TIMEVALUE: written(['time', 'date', 'day'], value => value % 1),
  WEEKDAY: row([date, optional(whole, 1)], ([value, kind], context) => weekday(value, kind, context)),
  WEEKNUM: row([date, optional(whole, 1)], ([value, kind], context) => week(value, kind, context)),
  ISOWEEKNUM: row([date], ([value], context) => isoWeek(value, context)),
  EDATE: row([date, whole], ([value, months], context) => {
    const found = afterMonths(value, months, context)
    return found < 0 ? NUM : found
  }),
  EOMONTH: row([date, whole], ([value, months], context) => {
    const { year, month } = dayOf(value, context)
    const found = serialOf({ year, month: month + months + 1, day: 0 }, context)
    return found < 0 ? NUM : found
  }),
  DAYS: row([date, date], ([end, start]) => end - start),
  DAYS360: row([date, date, optional(truth, false)], ([start, end, isEuropean], context) =>
    days360(dayOf(start, context), dayOf(end, context), isEuropean),
  ),
  DATEDIF: row([date, date, text], ([start, end, unit], context) => difference(start, end, unit, context)),
  YEARFRAC: row([date, date, optional(basis, 0)], ([start, end, kind], context) => yearsBetween(start, end, kind, context)),
  NETWORKDAYS: row([date, date, omittable(holidays, NO_HOLIDAYS)], ([start, end, off], context) =>
    workdays(start, end, USUAL_WEEKEND, off, context),
  ),
  'NETWORKDAYS.INTL': row(
    [date, date, omittable(weekend, USUAL_WEEKEND), omittable(holidays, NO_HOLIDAYS)],
    ([start, end, free, off], context) => workdays(start, end, free, off, context),
  ),
  WORKDAY: row([date, whole, omittable(holidays, NO_HOLIDAYS)], ([start, days, off], context) =>
    afterWorkdays(start, days, USUAL_WEEKEND, off, context),
  ),
  'WORKDAY.INTL': row(
    [date, whole, omittable(weekend, USUAL_WEEKEND), omittable(holidays, NO_HOLIDAYS)],
    ([start, days, free, off], context) => afterWorkdays(start, days, free, off, context),
  ),
}
