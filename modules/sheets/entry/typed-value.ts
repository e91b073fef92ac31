// What a user types as what a cell holds: numbers, dates, times and the like in the writing of his language.

import { DAYS_TO_1904, getUiLang, htmlLang, serialOfDay } from '../../../common'
import { LONGEST_FORMULA, type CellScalar } from '../../../main/xlsx/contract'
import { formatValue, type Separators } from '../../../main/xlsx/number-format'
import { englishWriting } from '../formula/local-writing'

export interface TypingRules {
  separators: Separators
  /** Of day, month and year: "dmy", "mdy" or "ymd". */
  dateOrder: string
  /** As the system writes dates. */
  shortDate: string
  date1904: boolean
  /** For a date without a year. */
  year: number
}

export interface TypedValue {
  value: CellScalar
  /** Without "=". */
  formula?: string
  /** What the writing tells of the number's format, for cells that have none. */
  numberFormat?: string
}

const ERRORS = ['#N/A', '#DIV/0!', '#VALUE!', '#REF!', '#NAME?', '#NUM!', '#NULL!']
const CURRENCIES = '€$£¥₹₩₽R$'
/** More digits are no number: an account, a card, a case. */
const MAX_DIGITS = 15
const FIRST_OF_MONTHS = Array.from({ length: 12 }, (_, month) => serialOfDay(2025, month + 1, 1)!)
const TIME = /^(\d{1,2}):([0-5]?\d)(?::([0-5]?\d(?:[.,]\d+)?))?(?:\s*([ap])\.?m\.?)?$/i

export function readTyped(text: string, rules: TypingRules): TypedValue {
  const trimmed = text.trim()
  if (trimmed === '') return { value: text === '' ? null : text }
  if (text.startsWith("'")) return { value: text.slice(1) }
  if (/^=./s.test(trimmed)) {
    const formula = englishWriting(trimmed, rules.separators.decimal).slice(1)
    // No file could hold it.
    return formula.length > LONGEST_FORMULA ? { value: text } : { value: null, formula }
  }
  const word = /^\p{L}+$/u.test(trimmed) ? englishWriting(`=${trimmed}`, rules.separators.decimal).toUpperCase() : ''
  if (word === '=TRUE' || word === '=FALSE') return { value: word === '=TRUE' }
  if (ERRORS.includes(trimmed.toUpperCase())) return { value: trimmed.toUpperCase() }
  return readNumber(trimmed, rules) ?? readDate(trimmed, rules) ?? readTime(trimmed) ?? { value: text }
}

function readNumber(text: string, { separators }: TypingRules): TypedValue | undefined {
  const { decimal, group } = separators
  const inBrackets = /^\((.+)\)$/.exec(text)
  let rest = (inBrackets?.[1] ?? text).replaceAll(/[\u00A0\u202F]/g, ' ')
  const percent = /\s*%$/.exec(rest)
  if (percent) rest = rest.slice(0, percent.index)
  const currency = new RegExp(`^([-+]?)\\s*(R\\$|[${CURRENCIES}])\\s*|\\s*(R\\$|[${CURRENCIES}])$`, 'u').exec(rest)
  if (currency) rest = currency[2] ? currency[1]! + rest.slice(currency[0].length) : rest.slice(0, currency.index)
  const space = group.trim() === '' ? ' ' : group
  // Amounts have spaces between their thousands in any language. "912 345 678" alone may be a telephone number.
  if (currency || rest.includes(decimal)) rest = rest.replaceAll(/(?<=\d) (?=\d{3}(?!\d))/g, space)
  const isGrouped = new RegExp(`^[-+]?\\d{1,3}(?:${escaped(space)}\\d{3})+(?:${escaped(decimal)}\\d*)?$`).test(rest)
  const plain = (isGrouped ? rest.replaceAll(space, '') : rest).replace(decimal, '.')
  if (!/^[-+]?(?:\d+\.?\d*|\.\d+)(?:E[-+]?\d+)?$/i.test(plain) || (decimal !== '.' && /\d\.\d/.test(rest) && !isGrouped)) return undefined
  if (plain.replace(/^[-+]?0*/, '').replace(/\D.*$/, '').length > MAX_DIGITS) return { value: text }
  const digits = plain.split('.')[1]?.replace(/E.*$/i, '').length ?? 0
  const number = Number(plain) * (inBrackets ? -1 : 1)
  if (!Number.isFinite(number)) return undefined
  if (percent) return { value: Number((number / 100).toPrecision(MAX_DIGITS)), numberFormat: digits > 0 ? '0.00%' : '0%' }
  if (currency) {
    const sign = currency[2] ?? currency[3]!
    const places = digits > 0 ? '#,##0.00' : '#,##0'
    return { value: number, numberFormat: currency[2] ? `"${sign}"${places}` : `${places} "${sign}"` }
  }
  return { value: number, ...(isGrouped && { numberFormat: digits > 0 ? '#,##0.00' : '#,##0' }) }
}

function readDate(text: string, rules: TypingRules): TypedValue | undefined {
  const [datePart, timePart] = text.split(/\s+(?=\d{1,2}:)/)
  const time = timePart === undefined ? undefined : readTime(timePart)
  if (timePart !== undefined && !time) return undefined
  const numbers = /^(\d{1,4})([-/.])(\d{1,2})(?:\2(\d{1,4}))?$/.exec(withMonthNumber(datePart!))
  // "1.2" is a number or a text, not the first of February, unless the language writes dates so.
  if (!numbers || (numbers[2] === '.' && !rules.shortDate.includes('.')) || (numbers[2] === '.' && numbers[4] === undefined))
    return undefined
  const [, first, , second, third] = numbers
  // No year has a single digit.
  if (third?.length === 1 && first!.length !== 4) return undefined
  const days = rules.dateOrder.replace('y', '')
  // A year of four digits tells its place by itself.
  const parts = first!.length === 4 ? 'ymd' : third === undefined || third.length === 4 ? `${days}y` : rules.dateOrder
  const found = Object.fromEntries([first!, second!, third].map((part, at) => [parts[at] ?? '', Number(part)]))
  const counted = serialOfDay(fullYear(found['y'] || rules.year), found['m'] ?? 0, found['d'] ?? 0)
  const serial = counted === undefined || !rules.date1904 ? counted : counted - DAYS_TO_1904
  // The sheet's first day, or later.
  if (serial === undefined || serial < (rules.date1904 ? 0 : 1)) return undefined
  const date = third === undefined ? 'd-mmm' : rules.shortDate
  return { value: serial + Number(time?.value ?? 0), numberFormat: time ? `${date} h:mm` : date }
}

/** "28 de fevereiro de 2025", "28-fev-2025" and "Feb 28, 2025" as "2025-2-28"; whatever else as it is. */
function withMonthNumber(text: string): string {
  const words = text.toLowerCase().split(/[\s,./-]+(?:de\s+)?/)
  const find = (kind: RegExp): string | undefined => words.find(word => kind.test(word))
  const [year, name, day] = [find(/^\d{4}$/), find(/^\p{L}{3,}$/u), find(/^\d{1,2}$/)]
  if (words.length !== 3 || !year || !name || !day) return text
  const month = FIRST_OF_MONTHS.findIndex(serial =>
    [htmlLang(getUiLang()), 'en'].some(locale =>
      ['mmm', 'mmmm'].some(code => formatValue(serial, code, { locale }).toLowerCase() === name),
    ),
  )
  return month < 0 ? text : `${year}-${month + 1}-${day}`
}

function readTime(text: string): TypedValue | undefined {
  const [, hours, minutes, seconds, half] = TIME.exec(text) ?? []
  if (hours === undefined) return undefined
  const hour = half ? (Number(hours) % 12) + (/p/i.test(half) ? 12 : 0) : Number(hours)
  const value = (hour * 3600 + Number(minutes) * 60 + Number(seconds?.replace(',', '.') ?? 0)) / 86_400
  return { value, numberFormat: `${hour < 24 ? 'h' : '[h]'}:mm${seconds ? ':ss' : ''}${half ? ' AM/PM' : ''}` }
}

/** Two digits mean the years from 1930 to 2029. */
function fullYear(year: number): number {
  return year >= 100 ? year : year + (year < 30 ? 2000 : 1900)
}

function escaped(text: string): string {
  return text.replaceAll(/[.*+?^${}()|[\]\\]/g, '\\$&')
}
