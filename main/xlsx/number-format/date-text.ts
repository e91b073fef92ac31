// Dates and times of day, counted in days since the workbook's first.

import { DAYS_TO_1904, timeOfSerial } from '../../../common'
import { DECIMAL } from './marks'
import type { FormatSection, FormatToken } from './parse-format'

const DAY_SECONDS = 86_400
/** 31 December 9999. */
const LAST_DAY = 2_958_465

/** By the primary language of the operating system's code; where countries differ, by the whole code. */
const LANGUAGES = new Map(
  `01 ar 02 bg 03 ca 04 zh 05 cs 06 da 07 de 08 el 09 en 0a es 0b fi 0c fr 0d he 0e hu 0f is 10 it 11 ja 12 ko 13 nl 14 nb
   15 pl 16 pt 18 ro 19 ru 1a hr 1b sk 1d sv 1e th 1f tr 21 id 22 uk 24 sl 25 et 26 lv 27 lt 29 fa 2a vi 2d eu 39 hi
   404 zh-TW 816 pt-PT`
    .split(/\s+/)
    .flatMap((word, at, words) => (at % 2 === 0 ? [[Number.parseInt(word, 16), words[at + 1]!] as const] : [])),
)

interface Moment {
  year: number
  month: number
  day: number
  /** From 0, a Sunday. */
  weekday: number
  seconds: number
}

/** Undefined for days that no sheet knows. */
export function dateText({ tokens, language }: FormatSection, serial: number, date1904: boolean, locale: string): string | undefined {
  const secondDigits = tokens.reduce((most, token) => (token.kind === 'second-digits' ? Math.max(most, token.length) : most), 0)
  const isElapsed = tokens.some(({ kind }) => kind === 'elapsed')
  const hasTime = isElapsed || tokens.some(token => token.kind === 'half-day' || (token.kind === 'date' && 'hns'.includes(token.letter)))
  const day = serial + (date1904 ? DAYS_TO_1904 : 0)
  const moment = momentOf(hasTime ? day : Math.floor(day), secondDigits)
  // Only the second system knows times before its first day.
  if (!moment || (serial < 0 && !(isElapsed && date1904))) return undefined
  const name =
    language === undefined || language >= 0xf000 ? locale : (LANGUAGES.get(language & 0xffff) ?? LANGUAGES.get(language & 0x3ff) ?? locale)
  const halfDay = tokens.some(({ kind }) => kind === 'half-day')
  return tokens.map(token => tokenText(token, moment, halfDay, name, serial, secondDigits)).join('')
}

/** The first system counts a 29 February 1900, a day that never was, and a day before the first of January. */
function momentOf(serial: number, secondDigits: number): Moment | undefined {
  const unit = 10 ** secondDigits
  const units = Math.round((serial - Math.floor(serial)) * DAY_SECONDS * unit)
  const day = Math.floor(serial) + (units >= DAY_SECONDS * unit ? 1 : 0)
  const seconds = (units % (DAY_SECONDS * unit)) / unit
  if (day > LAST_DAY) return undefined
  const weekday = (((day + 6) % 7) + 7) % 7
  if (day === 60) return { year: 1900, month: 2, day: 29, weekday, seconds }
  if (day === 0) return { year: 1900, month: 1, day: 0, weekday, seconds }
  const date = new Date(timeOfSerial(day))
  return { year: date.getUTCFullYear(), month: date.getUTCMonth() + 1, day: date.getUTCDate(), weekday, seconds }
}

function tokenText(token: FormatToken, moment: Moment, halfDay: boolean, language: string, serial: number, secondDigits: number): string {
  if (token.kind === 'text') return token.text
  if (token.kind === 'half-day') return token.texts[moment.seconds < DAY_SECONDS / 2 ? 0 : 1]
  if (token.kind === 'second-digits') {
    const part = Math.round((moment.seconds % 1) * 10 ** secondDigits) / 10 ** secondDigits
    return DECIMAL + part.toFixed(token.length).slice(2)
  }
  if (token.kind === 'elapsed') {
    const units = { h: 24, n: 1440, s: DAY_SECONDS }[token.letter] ?? 1
    const unit = 10 ** secondDigits
    const total = Math.floor(Math.round(Math.abs(serial) * DAY_SECONDS * unit) / unit / (DAY_SECONDS / units))
    return (serial < 0 ? '-' : '') + String(total).padStart(token.length, '0')
  }
  return token.kind === 'date' ? partText(token.letter, token.length, moment, halfDay, language) : ''
}

function partText(
  letter: string,
  length: number,
  { year, month, day, weekday, seconds }: Moment,
  halfDay: boolean,
  language: string,
): string {
  const padded = (number: number): string => String(number).padStart(Math.min(length, 2), '0')
  const hour = Math.floor(seconds / 3600)
  switch (letter) {
    case 'y':
      return length <= 2 ? String(year % 100).padStart(2, '0') : String(year)
    case 'b':
      return length <= 2 ? String((year + 543) % 100).padStart(2, '0') : String(year + 543)
    case 'e':
      return padded(eraYear(year, month, day, language))
    case 'g':
      return eraName(year, month, day, language, length)
    case 'm':
      return length <= 2 ? padded(month) : nameOf('month', length, Date.UTC(2024, month - 1, 15), language)
    case 'd':
      return length <= 2 ? padded(day) : nameOf('weekday', length, Date.UTC(2024, 0, 7 + weekday), language)
    case 'a':
      return nameOf('weekday', length, Date.UTC(2024, 0, 7 + weekday), language)
    case 'h':
      return padded(halfDay ? hour % 12 || 12 : hour)
    case 'n':
      return padded(Math.floor(seconds / 60) % 60)
    default:
      return padded(Math.floor(seconds) % 60)
  }
}

/** Making one takes longer than all else. */
const knownNames = new Map<string, Intl.DateTimeFormat>()

/** Three letters give the short name, four the long one, five of a month its first letter. */
function nameOf(part: 'month' | 'weekday', length: number, time: number, language: string): string {
  const style = length === 3 ? 'short' : 'long'
  const key = `${language} ${part} ${style}`
  let names = knownNames.get(key)
  if (!names) knownNames.set(key, (names = new Intl.DateTimeFormat(language, { [part]: style, timeZone: 'UTC' })))
  const name = names.format(time)
  if (length === 5 && part === 'month') return name.slice(0, 1)
  // Cells show short names without the point that texts have.
  return length === 3 ? name.replace(/\.$/, '').replace(/^Sept$/, 'Sep') : name
}

function eraYear(year: number, month: number, day: number, language: string): number {
  if (language === 'zh-TW') return year - 1911
  if (language !== 'ja') return year
  return Number(eraPart('year', year, month, day, 'long').replace(/\D/g, '')) || 1
}

function eraName(year: number, month: number, day: number, language: string, length: number): string {
  if (language !== 'ja') return ''
  const name = eraPart('era', year, month, day, length === 1 ? 'narrow' : 'long')
  return length === 2 ? name[0]! : name
}

function eraPart(part: 'year' | 'era', year: number, month: number, day: number, era: 'narrow' | 'long'): string {
  const format = new Intl.DateTimeFormat('ja-JP-u-ca-japanese', { era, year: 'numeric', timeZone: 'UTC' })
  return format.formatToParts(Date.UTC(year, month - 1, day)).find(({ type }) => type === part)?.value ?? ''
}
