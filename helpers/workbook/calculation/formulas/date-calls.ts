// Dates and times, where the engine counts them differently.

import { isMany } from './each-value'
import type { Call } from './function-calls'
import { TEXT_LITERAL, readReference } from './given'

/** Times are binary fractions, and half of them lie a little below their minute. */
export const LITTLE_TIME = '1E-9'

export function laterTime({ name, given: [time = ''] }: Call): string | undefined {
  return TEXT_LITERAL.test(time) ? `${name}(TIMEVALUE(${time})+${LITTLE_TIME})` : `${name}((${time})+${LITTLE_TIME})`
}

/** An empty cell is a day in 1900 that never was, before a January that is one day late for the engine. */
export function earlyDay({ name, given: [day = ''] }: Call): string | undefined {
  const isEarly = /^\s*[1-5]?\d\s*$/.test(day) || readReference(day)?.corners.length === 1
  const found = `${name}(${day}+(${day}<61)+(${day}=0))`
  return isEarly ? (name === 'DAY' ? `(${found}-(${day}=0))` : found) : undefined
}

/** Years of two digits are those of the last century. */
export function dateOf({ given: [year = '', month = '', day = ''] }: Call): string | undefined {
  if (/^\s*1900\s*$/.test(year)) return `(DATE(1900,${month},1)-(DATE(1900,${month},1)<61)+INT(${day})-1)`
  const isShort = /^\s*\d{1,3}\s*$/.test(year) || readReference(year)?.corners.length === 1
  return isShort ? `DATE(${year}+1900*(${year}<1900),${month},${day})` : undefined
}

/** Days beside whole months or years count from the last such day before the end. Where a month lacks it, it lies in the next one. */
export function daysBeside({ given: [start = '', end = '', unit = ''] }: Call): string | undefined {
  const kind = TEXT_LITERAL.exec(unit)?.[1]?.toLowerCase()
  if (isMany(start) || isMany(end)) return undefined
  const [first, last] = [readDate(start), readDate(end)]
  if (kind !== 'md' && kind !== 'yd') {
    if (first === start && last === end) return undefined
    const counted = `DATEDIF(${first},${last},${unit})`
    // Two empty cells are the same day, which the engine does not know.
    return first === start || last === end ? counted : `IF(${start}=${end},0,${counted})`
  }
  const before =
    kind === 'md'
      ? `DATE(YEAR(${end}),MONTH(${end})-(DAY(${start})>DAY(${end})),DAY(${start}))`
      : `DATE(YEAR(${end})-(DATE(YEAR(${end}),MONTH(${start}),DAY(${start}))>(${end})),MONTH(${start}),DAY(${start}))`
  // Dates in the wrong order are an error.
  return `(INT(${end})-${before}+0*DATEDIF(${first},${last},"d"))`
}

/** In a cell it may be a text, which the engine would read in the American way, or pass over. */
function readDate(date: string): string {
  return readReference(date) ? `${date}+0` : date
}

/** The engine wants the earlier date first. */
export function partOfYear({ given: [first = '', second = '', ...basis] }: Call): string | undefined {
  if ([first, second].some(date => TEXT_LITERAL.test(date) || isMany(date))) return undefined
  const dates = `${readDate(first)},${readDate(second)}`
  return `YEARFRAC(${[`MIN(${dates})`, `MAX(${dates})`, ...basis].join(',')})`
}
