// Numbers and dates in the texts of cells, with the look that they had on paper.

import { serialOfDay } from '../../../common'

export type CellValue = { text: string } | { number: number; format?: string }

/** A longer one would lose its last digits. */
const MAX_INTEGER_DIGITS = 15

/** "3E5" is an article or a room. */
const PLAIN_NUMBER = /^-?(?:0|[1-9]\d*)(?:(?:\.\d+)?(?:[eE][+-]\d+)?|\.\d+[eE]\d+)$/
const GROUPED_NUMBER = /^-?[1-9]\d{0,2}(?:,\d{3})+(?:\.\d+)?$/
const PERCENT = /^(-?[\d.,]+)\s?%$/
const CURRENCY_PREFIX = /^(-?)([$¥￥€£])\s?(-?[\d.,]+)$/
const CURRENCY_SUFFIX = /^(-?[\d.,]+)\s?([元€$])$/

/** "12,5" and "1.234,56" are read with points and commas changed; "1,234" can be read both ways. */
const SEPARATED = /^[^\d.,]*(\d[\d.,]*[.,]\d+)[^\d.,]*$/

export function parseCellValue(raw: string): CellValue {
  const text = raw.trim()
  const bare = parseBareNumber(text)
  if (bare !== undefined) return { number: bare, format: plainFormat(text) }
  const percent = PERCENT.exec(text)?.[1]
  if (percent !== undefined) return percentValue(percent) ?? { text: raw }
  const [, minus = '', before = '', amountBehind = ''] = CURRENCY_PREFIX.exec(text) ?? []
  const [, amountBefore = '', behind = ''] = CURRENCY_SUFFIX.exec(text) ?? []
  const amount = amountBehind || amountBefore
  const number = parseBareNumber(amount)
  if (number === undefined || (minus && amount.startsWith('-'))) return { text: raw }
  return { number: minus ? -number : number, format: currencyFormat(before || behind, decimalDigits(amount) > 0) }
}

/** "1.234,56 €", "-98,00" and "23 %". Points or spaces may part thousands. */
const COMMA_AMOUNT =
  /^(?<minus>[-−]?)\s?(?<before>[€$£]?)\s?(?<whole>0|[1-9]\d*|[1-9]\d{0,2}(?:[.\s]\d{3})+)(?:,(?<decimals>\d+))?(?<behind>\s?(?:[€$£%]|[A-Z]{3}))?$/

/** Where there is no amount and no day. */
const NONE = /^[-−–—\s]*$/

type ReadValue = (text: string) => CellValue

/** How a column of a table is read, when single texts are read by `readValue`. */
export function columnReader(texts: readonly string[], readValue: ReadValue, hasDecimalComma = true): ReadValue {
  const readerOf = (found: readonly string[]): ReadValue => settledReader(found, hasDecimalComma) ?? readValue
  const bare = texts.map(withoutBrackets)
  const read = readerOf(bare)
  return isAccount(texts, bare, read)
    ? text => (text === withoutBrackets(text) ? read(text) : negative(read(withoutBrackets(text)), text))
    : readerOf(texts)
}

/** "(250.00)", "(£250)" and "£(250)". */
const BRACKETS = /^(?<sign>[$¥€£]?)\s?\((?<amount>[^()]*\d[^()]*)\)$/
/** No clause or note is written so. */
const SURE_AMOUNT = /[$¥€£]|\d[.,]\d{2,3}(?!\d)/

function withoutBrackets(text: string): string {
  const { sign, amount } = BRACKETS.exec(text.trim())?.groups ?? {}
  return amount === undefined ? text : `${sign}${amount}`
}

/** Where all numbers below the header are amounts, those in brackets are below nothing. Elsewhere "(2)" names a clause. */
function isAccount(texts: readonly string[], bare: readonly string[], read: ReadValue): boolean {
  const isNumber = (text: string): boolean => 'number' in read(text)
  const numbers = bare.slice(bare.findIndex(isNumber)).filter(text => /\d/.test(text))
  return texts.some((text, at) => text !== bare[at]) && numbers.some(text => SURE_AMOUNT.test(text)) && numbers.every(isNumber)
}

function negative(value: CellValue, raw: string): CellValue {
  if (!('number' in value) || value.number < 0) return { text: raw }
  const { number, format = '0' } = value
  return { number: -number, format: `${format};(${format})` }
}

/**
 * For a column that holds dates, or in which all numbers below the header are amounts, and at least one has a decimal comma beyond doubt:
 * that settles the others as well. Nothing for other columns.
 */
function settledReader(texts: readonly string[], hasDecimalComma: boolean): ReadValue | undefined {
  const filled = texts.filter(text => !NONE.test(text))
  const readDate = dateReader(filled)
  if (readDate) return readDate
  if (!hasDecimalComma) return undefined
  const amounts = filled.slice(filled.findIndex(text => parseCommaAmount(text))).filter(text => /\d/.test(text))
  const isSettled = amounts.some(text => text.includes(',') && !readings(text)[0])
  if (!isSettled || !amounts.every(text => parseCommaAmount(text))) return undefined
  return text => parseCommaAmount(text) ?? { text }
}

const DATE = /^(?<one>\d{1,4})(?<sign>[-/.])(?<two>\d{1,2})\k<sign>(?<three>\d{1,4})$/
const DATE_ORDERS = ['dmy', 'mdy', 'ymd'] as const

/** Dates below a header, all written alike. Whether the day or the month comes first has to show: 03/04/2026 can be read both ways. */
function dateReader(filled: readonly string[]): ReadValue | undefined {
  const first = filled.findIndex(text => DATE.test(text.trim()))
  if (first < 0) return undefined
  const dates = filled.slice(first)
  const orders = DATE_ORDERS.filter(order => dates.every(text => parseDate(text, order)))
  return orders.length === 1 ? text => parseDate(text, orders[0]!) ?? { text } : undefined
}

function parseDate(raw: string, order: (typeof DATE_ORDERS)[number]): CellValue | undefined {
  const { one, two, three, sign } = DATE.exec(raw.trim())?.groups ?? {}
  if (one === undefined) return undefined
  const parts = [one, two!, three!]
  const [year, month, day] = ['y', 'm', 'd'].map(part => parts[order.indexOf(part)]!) as [string, string, string]
  const number = year.length === 4 && day.length <= 2 ? serialOfDay(Number(year), Number(month), Number(day)) : undefined
  const format = Array.from(order, (part, at) => part.repeat(parts[at]!.length)).join(sign)
  return number === undefined ? undefined : { number, format }
}

function parseCommaAmount(raw: string): CellValue | undefined {
  const { minus, before, whole, decimals = '', behind = '' } = COMMA_AMOUNT.exec(raw.trim())?.groups ?? {}
  if (whole === undefined || (before && behind)) return undefined
  const digits = whole.replaceAll(/\D/g, '')
  if (digits.length + decimals.length > MAX_INTEGER_DIGITS) return undefined
  const sign = behind.trim()
  const isPercent = sign === '%'
  const shift = isPercent ? 2 : 0
  const size = Number((Number(`${digits}.${decimals || 0}`) / 10 ** shift).toFixed(decimals.length + shift))
  const isGrouped = digits !== whole || before || (sign && !isPercent)
  const amount = (isGrouped ? '#,##0' : '0') + (decimals && `.${'0'.repeat(decimals.length)}`)
  const format = (before && `"${before}"`) + amount + (isPercent ? '%' : behind && `"${behind}"`)
  return { number: minus ? -size : size, ...(format !== '0' && { format }) }
}

/**
 * Whether a decimal comma is in use where these texts come from. Those that can be read either way are then better left as texts: a number
 * a thousand times too small would not be noticed.
 */
export function usesDecimalComma(texts: Iterable<string>): boolean {
  let balance = 0
  for (const text of texts) {
    const [asPoint, asComma] = readings(text)
    balance += Number(asComma) - Number(asPoint)
  }
  return balance > 0
}

export function isAmbiguous(text: string): boolean {
  return readings(text).every(Boolean)
}

/** Whether the text is a number with a decimal point, and whether it is one with a decimal comma. */
function readings(text: string): [asPoint: boolean, asComma: boolean] {
  const number = SEPARATED.exec(text.trim())?.[1]
  if (number === undefined) return [false, false]
  const swapped = number.replaceAll(/[.,]/g, sign => (sign === '.' ? ',' : '.'))
  return [parseBareNumber(number) !== undefined, parseBareNumber(swapped) !== undefined]
}

function parseBareNumber(text: string): number | undefined {
  const isPlain = PLAIN_NUMBER.test(text)
  if (!isPlain && !GROUPED_NUMBER.test(text)) return undefined
  if (isPlain && /^-?\d+$/.test(text) && text.replace('-', '').length > MAX_INTEGER_DIGITS) return undefined
  const value = Number(text.replaceAll(',', ''))
  return Number.isFinite(value) ? value : undefined
}

function plainFormat(text: string): string | undefined {
  if (text.includes(',')) return text.includes('.') ? '#,##0.00' : '#,##0'
  const decimals = /\.(\d*0)$/.exec(text)?.[1]
  return decimals && `0.${'0'.repeat(decimals.length)}`
}

function percentValue(text: string): CellValue | undefined {
  const value = parseBareNumber(text)
  if (value === undefined) return undefined
  const digits = decimalDigits(text)
  // A plain division would give 0.12300000000000001 for 12.3 %.
  const number = Number((value / 100).toFixed(Math.min(digits + 2, 100)))
  return { number, format: digits === 0 ? '0%' : `0.${'0'.repeat(digits)}%` }
}

function currencyFormat(sign: string, hasDecimals: boolean): string {
  const amount = hasDecimals ? '#,##0.00' : '#,##0'
  return sign === '元' ? `${amount}"元"` : `"${sign === '￥' ? '¥' : sign}"${amount}`
}

function decimalDigits(text: string): number {
  return text.includes('.') ? text.length - text.indexOf('.') - 1 : 0
}
