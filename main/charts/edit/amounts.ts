// Numbers of a chart as people write them.

import { getUiLang, numberSeparators } from '../../../common'
import { SIGNS_OF_MONEY, readValue, valueWriting } from '../../xlsx/number-format'
import { isShareFormat } from '../parts'

/** "P-001" is the number of a case, and so is what begins with zeros. */
const AMOUNT = /^\(?[-+−]?\s*(?:\p{Lu}{0,3}\p{Sc}\s*|\p{Lu}{3}\s+)?([-+−]?(?!0\d)[\d.,'’\s]*\d)\s*(?:%|\p{Sc}|\p{Lu}{3})?\)?$/u
/** More are not told apart. */
const MOST_DIGITS = 15
const POWER = /^[-+]?\d+(?:[.,]\d+)?e[-+]?\d+$/i

/** "15%", which is 0.15. */
export function isShare(text: string): boolean {
  return text.includes('%') && amountIn(text) !== undefined
}

/** What the writing of amounts tells of their format: "1.250,50 €". Nothing for plain digits and for shares. */
export function formatTyped(...texts: readonly string[]): string | undefined {
  const formats = texts.flatMap(text => readValue(text, valueWriting(getUiLang()))?.numberFormat ?? [])
  const amounts = formats.filter(format => format.includes('#,##0') && !isShareFormat(format))
  // That with a currency, and with decimals.
  return amounts.toSorted((one, other) => other.length - one.length)[0]
}

/** The sign of the money that a format writes. "[$-816]" only names a language. */
export function moneyIn(format = ''): string | undefined {
  const named = /\[\$([^\]-]+)/.exec(format)?.[1]
  const plain = format.replaceAll(/\[[^\]]*\]/g, '')
  return named?.trim() ?? SIGNS_OF_MONEY.find(sign => plain.includes(sign))
}

/** As it can be typed again. */
export function writtenAmount(value: number | null, isShare = false): string {
  if (value === null) return ''
  const shown = isShare ? `${Number((value * 100).toPrecision(MOST_DIGITS))}%` : String(value)
  return shown.replace('.', numberSeparators().decimal)
}

/** For a field that shows shares in percent: "15" and "15%" are both 15 there. */
export function percentIn(text: string): number | undefined {
  return amountIn(text.replace('%', ''))
}

/** As workbooks show them and people type them, with currencies and groups of digits. */
export function amountIn(text = ''): number | undefined {
  const amount = readAmount(text)
  // No file can hold a number that is too large to be told from others.
  return Number.isFinite(amount) ? amount : undefined
}

function readAmount(text: string): number | undefined {
  if (POWER.test(text.trim())) return Number(text.replace(',', '.'))
  const digits = AMOUNT.exec(text.trim())?.[1]?.replaceAll(/['’\s]/g, '')
  if (digits === undefined) return undefined
  const marks = digits.match(/[.,]/g) ?? []
  const last = marks.at(-1)
  const isGroup = marks.length > 1 ? new Set(marks).size === 1 : last === numberSeparators().group && /^\D?\d{1,3}[.,]\d{3}$/.test(digits)
  const decimal = last === undefined || isGroup ? undefined : last
  const plain = Array.from(digits, sign => (sign === decimal ? '.' : /[.,]/.test(sign) ? '' : sign.replace('−', '-'))).join('')
  const isNegative = /^(?:\(.*\)|[-−].*)$/.test(text.trim())
  const amount = Math.abs(Number(plain))
  const value = text.includes('%') ? Number((amount / 100).toPrecision(MOST_DIGITS)) : amount
  return isNegative || plain.startsWith('-') ? -value : value
}
