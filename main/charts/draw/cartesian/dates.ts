// Dates along an axis: each stands where it is in time, and as many are written as there is room for.

import { chartTimeOfSerial, serialOfTime } from '../../../../common'
import type { ChartDates, TimeUnit } from '../../model'
import { dateText } from '../../parts'

export interface Days {
  /** The place of each category, counted from the first day, month or year. */
  places: number[]
  /**
   * Both ends are counted: January to April in months makes 4.
   */
  count: number
  /**
   * These come from regular steps after the first date, so a mark need not fall on a category.
   */
  marks: { place: number; text: string }[]
  /**
   * Uses the same origin as the places; a date before the first gives a negative number.
   */
  placeOf: (serial: number) => number
}

type Step = NonNullable<ChartDates['step']>

/**
 * From fine to coarse, as the first step that fits is taken.
 */
const STEPS: readonly Step[] = [
  ...[1, 2, 7, 14].map((by): Step => ({ by, unit: 'days' })),
  ...[1, 2, 3, 6].map((by): Step => ({ by, unit: 'months' })),
  ...[1, 2, 5, 10, 20, 50, 100].map((by): Step => ({ by, unit: 'years' })),
]
/**
 * Where the steps of each unit begin in STEPS, so it must change with that list. Finer steps would
 * put several marks on one place.
 */
const SMALLEST: Record<TimeUnit, number> = { days: 0, months: 4, years: 8 }
/**
 * A list that reaches this may be cut short, so it does not count as fitting.
 */
const MOST_MARKS = 200

/** `length` is that of the axis, in what `widthOf` measures. */
export function daysOf({ serials, unit, format, step }: ChartDates, widthOf: (text: string) => number, length: number): Days {
  const absolute = (serial: number): number => placeIn(unit, serial)
  // The dates need not be sorted.
  const [first, last] = serials.reduce(([low, high], serial) => [Math.min(low, serial), Math.max(high, serial)], [Infinity, -Infinity])
  const start = absolute(first)
  const placeOf = (serial: number): number => absolute(serial) - start
  const textOf = (serial: number): string => dateText(String(serial), format)
  const marksBy = ({ by, unit: of }: Step): Days['marks'] => {
    const marks: Days['marks'] = []
    // A step of 0 is raised to 1, or the first date would repeat until the list is full.
    for (let at = 0; marks.length < MOST_MARKS; at += Math.max(by, 1)) {
      // Counted from the first date, not from the mark before: 31 January leads to 28 February and
      // then 31 March, where going on from February would stay at 28.
      const serial = later(first, at, of)
      if (serial > last) break
      marks.push({ place: placeOf(serial), text: textOf(serial) })
    }
    return marks
  }
  // The text of the last date stands for the width of all.
  const width = widthOf(textOf(last))
  const wanted = step && marksBy(step)
  const fits = (marks: Days['marks']): boolean => marks.length * width <= length && marks.length < MOST_MARKS
  const steps = STEPS.slice(SMALLEST[unit])
  // A stated step is given up when its texts do not fit. For 90 days, a length of 400 and texts 50
  // wide, 7 days give 13 marks and are too many; 14 days give 7 marks, which take 350. If nothing
  // fits, the coarsest step is used.
  const marks = wanted && fits(wanted) ? wanted : marksBy(steps.find(one => fits(marksBy(one))) ?? steps.at(-1)!)
  return { places: serials.map(placeOf), count: placeOf(last) + 1, marks, placeOf }
}

function placeIn(unit: TimeUnit, serial: number): number {
  if (unit === 'days') return Math.floor(serial)
  const date = new Date(chartTimeOfSerial(serial))
  // Months are numbered through the years, so December 2023 (24287) and January 2024 (24288) are
  // neighbours.
  return unit === 'years' ? date.getUTCFullYear() : date.getUTCFullYear() * 12 + date.getUTCMonth()
}

/** A month has the same day, or its last. */
function later(serial: number, count: number, unit: TimeUnit): number {
  if (unit === 'days') return serial + count
  const date = new Date(chartTimeOfSerial(serial))
  // The month may pass December here; Date.UTC carries it into the next year.
  const [year, month] = [date.getUTCFullYear() + (unit === 'years' ? count : 0), date.getUTCMonth() + (unit === 'months' ? count : 0)]
  // Day 0 of the following month is the last of this one: a month after 31 January 2024 is 29
  // February.
  const lastDay = new Date(Date.UTC(year, month + 1, 0)).getUTCDate()
  return serialOfTime(Date.UTC(year, month, Math.min(date.getUTCDate(), lastDay)))
}
