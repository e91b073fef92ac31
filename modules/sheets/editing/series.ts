// How a row of values goes on: numbers and dates by their step, texts by the number at their end or by their rank, names of months and weekdays.

import { serialOfDay, timeOfSerial } from '../../../common'
import type { CellScalar } from '../../../main/xlsx/contract'

/** The value that many places after the last; negative ones come before the first. */
export type Continuation = (distance: number) => CellScalar

/** "Part 1" and, as instalments and quarters are counted, "1st quarter" and "1.ª prestação". */
const COUNTED = [/^(.*?)(\d+)()$/s, /^()(\d+)((?:\.?[ºª°]|\.|st|nd|rd|th)\s.*)$/su]
const ENGLISH_RANKS: Partial<Record<Intl.LDMLPluralRule, string>> = { one: 'st', two: 'nd', few: 'rd', other: 'th' }
/** "Jan 2026", "janeiro de 2026". */
const MONTH_OF_YEAR = /^(\p{L}+)(\.?\s+de\s+|[\s./-]+)(\d{4})$/u

/**
 * `daysBefore`: for dates, how many days lie between 1900 and the first that the workbook counts. `monthsApart`: of those that only tell months,
 * or years.
 */
export function continuationOf(values: readonly CellScalar[], locale: string, daysBefore?: number, monthsApart = 0): Continuation {
  const { length } = values
  const repeat: Continuation = distance => values[(((distance - 1) % length) + length) % length] ?? null
  if (values.every(value => typeof value === 'number')) {
    const numbers = values as number[]
    const isDate = daysBefore !== undefined
    const areMonths = isDate && (length > 1 || monthsApart > 0)
    const monthly = areMonths
      ? monthlyFrom(
          numbers.map(day => day + daysBefore),
          monthsApart,
        )
      : undefined
    if (monthly) return distance => monthly(distance) - daysBefore!
    if (length === 1) return isDate ? distance => numbers[0]! + distance : repeat
    const step = isEven(numbers) ? numbers[1]! - numbers[0]! : slopeOf(numbers)
    const start = isEven(numbers) ? numbers.at(-1)! : interceptOf(numbers, step) + step * (length - 1)
    return distance => round(distance > 0 ? start + step * distance : numbers[0]! + step * distance)
  }
  if (!values.every(value => typeof value === 'string')) return repeat
  const texts = values as string[]
  const lists = listsOf(locale)
  const months = monthsFrom(texts, lists)
  if (months) return months
  const names = lists.find(list => texts.every(text => indexIn(list, text) >= 0))
  if (names) {
    const places = texts.map(text => indexIn(names, text))
    const step = length > 1 ? places[1]! - places[0]! : 1
    return distance => {
      const from = distance > 0 ? places.at(-1)! : places[0]!
      const next = (((from + step * distance) % names.length) + names.length) % names.length
      return inCaseOf(texts[0]!, names[next]!)
    }
  }
  const counted = COUNTED.map(pattern => texts.map(text => pattern.exec(text))).find(found => found.every(Boolean)) as
    | RegExpExecArray[]
    | undefined
  const [, before = '', digits = '', after = ''] = counted?.[0] ?? []
  if (!counted?.every(found => found[1] === before && withoutRank(found[3]!) === withoutRank(after))) return repeat
  const numbers = counted.map(found => Number(found[2]))
  const step = length > 1 ? numbers[1]! - numbers[0]! : 1
  const width = digits.startsWith('0') ? digits.length : 0
  return distance => {
    const number = Math.abs((distance > 0 ? numbers.at(-1)! : numbers[0]!) + step * distance)
    return before + String(number).padStart(width, '0') + rankOf(number, after) + withoutRank(after)
  }
}

/** Days of the same number, or the last ones, some months apart: as rents are due. Undefined for all others. */
function monthlyFrom(serials: readonly number[], monthsApart: number): ((distance: number) => number) | undefined {
  const dates = serials.map(serial => new Date(timeOfSerial(serial)))
  const months = dates.map(date => date.getUTCFullYear() * 12 + date.getUTCMonth())
  const days = dates.map(date => date.getUTCDate())
  const step = months.length > 1 ? months[1]! - months[0]! : monthsApart
  if (step === 0 || !isEven(months) || !serials.every(Number.isInteger)) return undefined
  const areLast = days.every((day, at) => day === lastDay(months[at]!))
  const wanted = days.every(day => day === days[0]) ? days[0]! : areLast ? 31 : Math.max(...days)
  if (!days.every((day, at) => day === Math.min(wanted, lastDay(months[at]!)))) return undefined
  return distance => {
    const month = (distance > 0 ? months.at(-1)! : months[0]!) + step * distance
    return serialOfDay(Math.floor(month / 12), (month % 12) + 1, Math.min(wanted, lastDay(month)))!
  }
}

/** Undefined for all but months with their year. */
function monthsFrom(texts: readonly string[], lists: readonly string[][]): Continuation | undefined {
  const found = texts.map(text => MONTH_OF_YEAR.exec(text.trim()))
  const names = lists.find(list => list.length === 12 && found.every(part => part && indexIn(list, part[1]!) >= 0))
  if (!names) return undefined
  const [, name, sign] = found[0]!
  const months = found.map(part => Number(part![3]) * 12 + indexIn(names, part![1]!))
  const step = months.length > 1 ? months[1]! - months[0]! : 1
  return distance => {
    const month = (distance > 0 ? months.at(-1)! : months[0]!) + step * distance
    return `${inCaseOf(name!, names[month % 12]!)}${sign}${Math.floor(month / 12)}`
  }
}

function withoutRank(text: string): string {
  return text.replace(/^[a-z]+(?=\s)/, '')
}

function rankOf(number: number, after: string): string {
  return /^[a-z]/.test(after) ? ENGLISH_RANKS[new Intl.PluralRules('en', { type: 'ordinal' }).select(number)]! : ''
}

function lastDay(month: number): number {
  return new Date(Date.UTC(Math.floor(month / 12), (month % 12) + 1, 0)).getUTCDate()
}

function isEven(numbers: readonly number[]): boolean {
  const step = numbers[1]! - numbers[0]!
  return numbers.every((number, at) => at === 0 || Math.abs(number - numbers[at - 1]! - step) < 1e-9)
}

/** The slope of the straight line that comes nearest to all numbers. */
function slopeOf(numbers: readonly number[]): number {
  const middle = (numbers.length - 1) / 2
  const mean = numbers.reduce((sum, number) => sum + number, 0) / numbers.length
  const across = numbers.reduce((sum, number, at) => sum + (at - middle) * (number - mean), 0)
  return across / numbers.reduce((sum, _, at) => sum + (at - middle) ** 2, 0)
}

function interceptOf(numbers: readonly number[], slope: number): number {
  return numbers.reduce((sum, number) => sum + number, 0) / numbers.length - (slope * (numbers.length - 1)) / 2
}

function round(number: number): number {
  return Number(number.toPrecision(15))
}

function listsOf(locale: string): string[][] {
  return [...new Set([locale, 'en'])].flatMap(language =>
    (['long', 'short'] as const).flatMap(style => [
      Array.from({ length: 12 }, (_, month) => nameOf(language, { month: style }, Date.UTC(2024, month, 15))),
      Array.from({ length: 7 }, (_, day) => nameOf(language, { weekday: style }, Date.UTC(2024, 0, 7 + day))),
    ]),
  )
}

function nameOf(language: string, part: Intl.DateTimeFormatOptions, time: number): string {
  return new Intl.DateTimeFormat(language, { ...part, timeZone: 'UTC' }).format(time).replace(/\.$/, '')
}

function indexIn(names: readonly string[], text: string): number {
  return names.findIndex(name => name.toLowerCase() === text.trim().toLowerCase())
}

function inCaseOf(model: string, name: string): string {
  if (model === model.toUpperCase() && model !== model.toLowerCase()) return name.toUpperCase()
  return /^\p{Lu}/u.test(model) ? name[0]!.toUpperCase() + name.slice(1) : name.toLowerCase()
}
