// Numbers, dates and times as people write them: typed, pasted, beside conditions and within formulas. Who sees values in a language
// writes them so, too.

import { DAYS_TO_1904, htmlLang, normalizeLang, numberSeparators, serialOfDay } from '../../../common'
import type { Separators } from './format-value'
import { monthNamed } from './month-names'

/** How a user writes values. */
export interface ValueWriting {
  separators: Separators
  /** The order of day, month and year: "dmy", "mdy" or "ymd". */
  dateOrder: string
  /** As the system writes dates. */
  shortDate: string
  /** Names months, beside English. */
  locale: string
  date1904: boolean
  /** For a date without a year. */
  year: number
  /** For false and true. English ones are understood, too. */
  truthWords: readonly [string, string]
}

export interface ReadValue {
  value: number
  /** A day is a date without a year: it might also be the number of a clause or a file. A month is the date of its first day. */
  kind: 'number' | 'date' | 'day' | 'month' | 'time'
  /** What the writing tells of the number's format, for cells that have none. */
  numberFormat?: string
}

/** Where formulas have names in the user's language, these are among them. */
const TRUTH_WORDS: Partial<Record<string, readonly [string, string]>> = {
  pt: ['FALSO', 'VERDADEIRO'],
  de: ['FALSCH', 'WAHR'],
  es: ['FALSO', 'VERDADERO'],
  fr: ['FAUX', 'VRAI'],
}
const ENGLISH_TRUTHS = ['FALSE', 'TRUE'] as const
const DEFAULT_SHORT_DATE = 'yyyy-mm-dd'
const DAY_AND_MONTH = 'd-mmm'
/** Signs that mean money everywhere. */
export const SIGNS_OF_MONEY = ['R$', 'NT$', 'US$', '€', '$', '£', '¥', '₹', '₩', '₽', '₪', '฿']
/** Letters do so only where money is written with them: elsewhere "RM12" is an exhibit. */
const LETTERS_OF_MONEY: Record<string, string> = { id: 'Rp', ms: 'RM', pl: 'zł', ja: '円', zh: '元', 'zh-TW': '元', ko: '원' }
/** More digits are no number: an account, a card, a case. */
const MAX_DIGITS = 15
const TIME = /^(\d{1,2}):([0-5]?\d)(?::([0-5]?\d(?:[.,]\d+)?))?(?:\s*([ap])\.?m\.?)?$/i
const WHOLE_THOUSANDS = /^[-+]?[1-9]\d{0,2} \d{3}$/
const FRACTION = /^([-+]?)(\d+) (\d{1,2})\/([1-9]\d?)$/
const DATE_IN_NUMBERS = /^(\d{1,4})([-/.])\s?(\d{1,2})(?:\2\s?(\d{1,4}))?(\.?)$/
const EAST_ASIAN_DATE = /^(?:(\d{4})\s*[年년]\s*)?(\d{1,2})\s*[月월]\s*(\d{1,2})\s*[日일]$/u
const DAY = String.raw`(\d{1,2})(?:\.|º|er|st|nd|rd|th)?`
const MONTH = String.raw`(\p{L}[\p{L}\p{M}.]+)`
const YEAR = String.raw`(?:[\s,./-]+(?:de\s+|del\s+)?(\d{4}|\d{2}))?(?:\s*г\.?)?`
const DAY_FIRST = new RegExp(String.raw`^${DAY}[\s/.-]+(?:de\s+)?${MONTH}${YEAR}$`, 'iu')
const MONTH_FIRST = new RegExp(String.raw`^${MONTH}[\s/-]+${DAY}${YEAR}$`, 'iu')
const MONTH_OF_YEAR = new RegExp(String.raw`^${MONTH}([\s,./-]+)(?:de\s+|del\s+)?(\d{4}|\d{2})(?:\s*г\.?)?$`, 'iu')
const EAST_ASIAN_MONTH = /^(\d{4})\s*([年년])\s*(\d{1,2})\s*([月월])$/u
/** The first digit of each writing that is no Latin one. */
const ZEROS = ['٠', '۰', '०', '๐']
const OTHER_DIGIT = /[٠-٩۰-۹०-९๐-๙]/g

/** `locale`: the language that the program speaks. `shortDate`: the system's, as that language writes it. */
export function valueWriting(locale: string, shortDate = DEFAULT_SHORT_DATE, date1904 = false): ValueWriting {
  const dateOrder = [...new Set(shortDate.toLowerCase().replaceAll(/[^dmy]/g, ''))].join('')
  const separators = numberSeparators(normalizeLang(locale))
  const truthWords = TRUTH_WORDS[normalizeLang(locale)] ?? ENGLISH_TRUTHS
  return { separators, dateOrder, shortDate, locale, date1904, year: new Date().getFullYear(), truthWords }
}

/** Undefined for any other text. */
export function readTruth(text: string, { truthWords }: ValueWriting): boolean | undefined {
  const word = text.toUpperCase()
  const at = [truthWords, ENGLISH_TRUTHS].map(words => words.indexOf(word)).find(found => found >= 0)
  return at === undefined ? undefined : at === 1
}

/** Undefined for any other text. */
export function readValue(text: string, writing: ValueWriting): ReadValue | undefined {
  const plain = withLatinDigits(text.trim())
  if (!/\d/.test(plain)) return undefined
  return readNumber(plain, writing) ?? readDate(plain, writing) ?? readTime(plain) ?? readFraction(plain)
}

/** East Asian keyboards also write wide ones, and wide signs between them; books and web pages have a minus of their own. */
function withLatinDigits(text: string): string {
  return text
    .replace(/^\u2212/, '-')
    .replaceAll(/[！-～]/g, wide => String.fromCharCode(wide.charCodeAt(0) - 0xfee0))
    .replaceAll('￥', '¥')
    .replaceAll(OTHER_DIGIT, digit =>
      String(Math.min(...ZEROS.map(zero => (digit.charCodeAt(0) - zero.charCodeAt(0) + 0x10000) % 0x10000))),
    )
    .replaceAll(/[٫٬٪]/g, sign => ({ '٫': '.', '٬': ',', '٪': '%' })[sign]!)
}

function readNumber(text: string, { separators, locale }: ValueWriting): ReadValue | undefined {
  const { decimal, group } = separators
  const inBrackets = /^\((.+)\)$/.exec(text)
  let rest = (inBrackets?.[1] ?? text).replaceAll(/[\u00A0\u202F]/g, ' ')
  const percent = /\s*%$/.exec(rest)
  if (percent) rest = rest.slice(0, percent.index)
  const letters = LETTERS_OF_MONEY[normalizeLang(locale)]
  const signs = [...SIGNS_OF_MONEY, ...(letters ? [letters] : [])].map(escaped).join('|')
  const currency = new RegExp(`^([-+]?)\\s*(${signs})\\s*|\\s*(${signs})$`, 'u').exec(rest)
  if (currency) rest = currency[2] ? currency[1]! + rest.slice(currency[0].length) : rest.slice(0, currency.index)
  // "$ (500)" and "(500) €", as statements have them.
  const inSign = currency && !inBrackets ? /^\(([\d.,\s]+)\)$/.exec(rest) : null
  if (inSign) rest = inSign[1]!
  const space = group.trim() === '' ? ' ' : group
  // Amounts have spaces between their thousands in any language. "912 345 678" alone may be a telephone number.
  const isAmount = currency !== null || rest.includes(decimal) || (decimal === ',' && WHOLE_THOUSANDS.test(rest))
  if (isAmount) rest = rest.replaceAll(/(?<=\d) (?=\d{3}(?!\d))/g, space)
  const groups = normalizeLang(locale) === 'hi' ? `(?:${escaped(space)}\\d{2,3})*${escaped(space)}\\d{3}` : `(?:${escaped(space)}\\d{3})+`
  const isGrouped = new RegExp(`^[-+]?\\d{1,3}${groups}(?:${escaped(decimal)}\\d*)?$`).test(rest)
  const plain = (isGrouped ? rest.replaceAll(space, '') : rest).replace(decimal, '.')
  if (!/^[-+]?(?:\d+\.?\d*|\.\d+)(?:E[-+]?\d+)?$/i.test(plain) || (decimal !== '.' && /\d\.\d/.test(rest) && !isGrouped)) return undefined
  if (plain.replace(/^[-+]?0*/, '').replace(/\D.*$/, '').length > MAX_DIGITS) return undefined
  const digits = plain.split('.')[1]?.replace(/E.*$/i, '').length ?? 0
  const number = Number(plain) * (inBrackets || inSign ? -1 : 1)
  if (!Number.isFinite(number)) return undefined
  const kind = 'number'
  if (percent) return { kind, value: Number((number / 100).toPrecision(MAX_DIGITS)), numberFormat: digits > 0 ? '0.00%' : '0%' }
  if (currency) {
    const sign = currency[2] ?? currency[3]!
    const places = digits > 0 ? '#,##0.00' : '#,##0'
    return { kind, value: number, numberFormat: currency[2] ? `"${sign}"${places}` : `${places} "${sign}"` }
  }
  return { kind, value: number, ...(isGrouped && { numberFormat: digits > 0 ? '#,##0.00' : '#,##0' }) }
}

function readDate(text: string, writing: ValueWriting): ReadValue | undefined {
  const [datePart = '', timePart] = text.split(/\s+(?=\d{1,2}:)/)
  const time = timePart === undefined ? undefined : readTime(timePart)
  if (timePart !== undefined && !time) return undefined
  const monthOfYear = timePart === undefined ? readMonth(datePart, writing) : undefined
  const found = monthOfYear ?? dateInNumbers(datePart, writing) ?? dateInWords(datePart, writing)
  if (!found) return undefined
  const counted = serialOfDay(found.year ?? writing.year, found.month, found.day)
  const serial = counted === undefined || !writing.date1904 ? counted : counted - DAYS_TO_1904
  // The sheet's first day, or later.
  if (serial === undefined || serial < (writing.date1904 ? 0 : 1)) return undefined
  if (monthOfYear) return { kind: 'month', value: serial, numberFormat: monthOfYear.numberFormat }
  const [kind, date] = found.year === undefined ? (['day', DAY_AND_MONTH] as const) : (['date', writing.shortDate] as const)
  return { kind, value: serial + (time?.value ?? 0), numberFormat: time ? `${date} h:mm` : date }
}

interface FoundDate {
  /** Missing where none is written. */
  year: number | undefined
  month: number
  day: number
}

function dateInNumbers(text: string, { dateOrder, shortDate }: ValueWriting): FoundDate | undefined {
  const [, first, sign, second, third, end] = DATE_IN_NUMBERS.exec(text) ?? []
  if (first === undefined || second === undefined) return undefined
  // "1.2" is a number or a text, and "1.2." the first of February, where dates are written so.
  if (sign === '.' ? !shortDate.includes('.') || (third === undefined && end === '') : end !== '') return undefined
  // No year has a single digit.
  if (third?.length === 1 && first.length !== 4) return undefined
  const days = dateOrder.replace('y', '')
  // A year of four digits tells its place by itself.
  const order = first.length === 4 ? 'ymd' : third === undefined || third.length === 4 ? `${days}y` : dateOrder
  const parts = Object.fromEntries([first, second, third].map((part, at) => [order[at] ?? '', part]))
  return { year: parts['y'] === undefined ? undefined : fullYear(parts['y']), month: Number(parts['m']), day: Number(parts['d']) }
}

/** "Mar 2025", "mar/25", "março de 2025" and "2025年3月" mean the month's first day. */
function readMonth(text: string, { locale, dateOrder }: ValueWriting): (FoundDate & { numberFormat: string }) | undefined {
  const [, eastAsianYear, yearSign, eastAsianMonth, monthSign] = EAST_ASIAN_MONTH.exec(text) ?? []
  if (eastAsianYear !== undefined)
    return { year: Number(eastAsianYear), month: Number(eastAsianMonth), day: 1, numberFormat: `yyyy"${yearSign}"m"${monthSign}"` }
  const [, name = '', between = '', year = ''] = MONTH_OF_YEAR.exec(text) ?? []
  const lang = normalizeLang(locale)
  // "Mar 25" is a day in English, and "Mar-25" where the month comes first.
  const isDay = year.length === 2 && Number(year) <= 31 && lang === 'en' && (!dateOrder.startsWith('d') || between.trim() === '')
  const month = isDay ? undefined : (monthNamed(name, htmlLang(lang)) ?? monthNamed(name, 'en-US'))
  return month === undefined ? undefined : { year: fullYear(year), month, day: 1, numberFormat: between === '/' ? 'mmm/yy' : 'mmm-yy' }
}

/** "1 Mar", "28 de fevereiro de 2025", "28-fev-2025", "Feb 28, 2025" and "2025年3月1日". */
function dateInWords(text: string, { locale }: ValueWriting): FoundDate | undefined {
  const eastAsian = EAST_ASIAN_DATE.exec(text)
  if (eastAsian) {
    const [, year, month, day] = eastAsian
    return { year: year === undefined ? undefined : Number(year), month: Number(month), day: Number(day) }
  }
  const [, day, name, year] = DAY_FIRST.exec(text) ?? []
  const [, nameBefore, dayAfter, yearAfter] = day === undefined ? (MONTH_FIRST.exec(text) ?? []) : []
  const written = year ?? yearAfter
  const lang = normalizeLang(locale)
  const own = monthNamed(name ?? nameBefore ?? '', htmlLang(lang))
  // Without a year, other languages' months may be anything, and so may a number behind a month that is not English.
  const isPlain = written === undefined && (name === undefined ? lang !== 'en' : own === undefined)
  const month = own ?? monthNamed(name ?? nameBefore ?? '', 'en-US')
  if (month === undefined || isPlain) return undefined
  return { year: written === undefined ? undefined : fullYear(written), month, day: Number(day ?? dayAfter) }
}

function readTime(text: string): ReadValue | undefined {
  const [, hours, minutes, seconds, half] = TIME.exec(text) ?? []
  if (hours === undefined) return undefined
  const hour = half ? (Number(hours) % 12) + (/p/i.test(half) ? 12 : 0) : Number(hours)
  const value = (hour * 3600 + Number(minutes) * 60 + Number(seconds?.replace(',', '.') ?? 0)) / 86_400
  return { kind: 'time', value, numberFormat: `${hour < 24 ? 'h' : '[h]'}:mm${seconds ? ':ss' : ''}${half ? ' AM/PM' : ''}` }
}

/** "0 1/4": with a whole number before it, no date is meant. */
function readFraction(text: string): ReadValue | undefined {
  const [, sign, whole, above, below] = FRACTION.exec(text) ?? []
  if (whole === undefined || below === undefined) return undefined
  const size = Number(whole) + Number(above) / Number(below)
  return { kind: 'number', value: sign === '-' ? -size : size, numberFormat: below.length > 1 ? '# ??/??' : '# ?/?' }
}

/** Two digits mean the years from 1930 to 2029. */
export function fullYear(text: string): number {
  const year = Number(text)
  return year >= 100 ? year : year + (year < 30 ? 2000 : 1900)
}

function escaped(text: string): string {
  return text.replaceAll(/[.*+?^${}()|[\]\\]/g, '\\$&')
}
