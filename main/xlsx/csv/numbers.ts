// Numbers in text files, as each column writes them.

import { numberSeparators, normalizeLang } from '../../../common'
import { SIGNS_OF_MONEY } from '../number-format'

/** What columns do with the signs between their digits, by their first rows. */
export interface NumberColumns {
  /** "1.234,50", and whole amounts such as "12.500" where the user's language parts them so. */
  points: ReadonlySet<number>
  /** "1,234.50" and "12,500" in the same way. */
  commas: ReadonlySet<number>
  /** Some column has decimal commas. Then points in others part neither thousands nor decimals: there stand tax numbers, telephones and articles. */
  hasDecimalCommas: boolean
}

export interface FieldNumber {
  /** As a program writes it: "1234.50". */
  number: string
  /** The number's thousands are parted. */
  isParted: boolean
  /** What stands before and behind the digits, with its blank. */
  money?: readonly [before: string, after: string]
  /** What its format has before and behind an amount that is less than nothing, where that is no hyphen before it. */
  negative?: readonly [before: string, after: string]
  /** As banks write what comes in. */
  hasPlus?: boolean
  /** The format of a percentage, with the decimals and the blank that it has. */
  percent?: string
}

const WHOLE_NUMBER_DIGITS = 15
const WITH_COMMA = /^-?(?:0|[1-9]\d*|[1-9]\d{0,2}(?:\.\d{3})+),\d+$/
const PARTED_BY_POINTS = /^-?[1-9]\d{0,2}(?:\.\d{3})+$/
const PARTED_BY_COMMAS = /^-?[1-9]\d{0,2}(?:,\d{3})+$/
/** As banks write it in English, also in files of other countries. No other way of writing numbers has both signs in this order. */
const ENGLISH_AMOUNT = /^-?[1-9]\d{0,2}(?:,\d{3})+\.\d+$/
/** As French and Polish people part thousands. Without cents it may be a telephone. */
const PARTED_BY_BLANKS = /^\D*[1-9]\d{0,2}(?:[ \u00a0\u202f]\d{3})+,\d\d?\D*$/
const PERCENT = /^(-?[\d.,]*\d)([ \u00a0]?%)$/
/** Three groups of three are the numbers of taxpayers and telephones. */
const NINE_DIGITS = /^\d{3}([.,])\d{3}\1\d{3}$/
const SIGNED = /^-?[\d.,]+$/
/** As accountants, programs of accounting and typesetters write what is less than nothing. Without cents it may be a clause or the begin of a span. */
const NEGATIVES: readonly [RegExp, before: string, after: string][] = [
  [/^\(([^-()]*\d[.,]\d\d(?!\d)[^-()]*)\)$/, '(', ')'],
  [/^([^-+()]*\d[.,]\d\d)-$/, '', '-'],
  [/^\u2212([^-+()]*\d[.,]\d\d(?!\d)[^-+()]*)$/, '"\u2212"', ''],
]
/** Without cents it may be a telephone. */
const WITH_PLUS = /^\+([^-+()]*\d[.,]\d\d(?!\d)[^-+()]*)$/
const WHOLE_WITH_PLUS = /^\+\d[\d.,]*$/
const MONEY = [...SIGNS_OF_MONEY, 'EUR', 'USD', 'GBP', 'BRL', 'CHF'].map(sign => sign.replace('$', String.raw`\$`)).join('|')
const AMOUNT = new RegExp(String.raw`^(-?)((?:${MONEY})\s?)?(-?[\d.,]*\d)(\s?(?:${MONEY}))?$`, 'u')

/** `locale`: of the user. Where a column's amounts are all whole, only his language tells thousands from decimals. */
export function numberColumnsOf(sample: readonly (readonly string[])[], delimiter: string, locale: string): NumberColumns {
  const columns: string[][] = []
  for (const fields of sample) {
    for (const [column, field] of fields.entries()) {
      const digits = moneyIn(field).digits
      if (SIGNED.test(digits) && /[.,]/.test(digits)) (columns[column] ??= []).push(digits)
    }
  }
  const { group, decimal } = numberSeparators(normalizeLang(locale))
  const areWhole = (fields: readonly string[], pattern: RegExp): boolean =>
    fields.every(field => pattern.test(field)) && !fields.every(field => NINE_DIGITS.test(field))
  const found = (test: (fields: readonly string[]) => boolean): Set<number> =>
    new Set(columns.flatMap((fields, column) => (fields && test(fields) ? column : [])))
  // Where commas part the fields, one within quotes may be anything, unless the user writes decimals so.
  const mayBeDecimal = delimiter !== ',' || decimal === ','
  const isEnglish = (fields: readonly string[]): boolean => fields.some(field => ENGLISH_AMOUNT.test(field))
  const withCommas = found(fields => mayBeDecimal && !isEnglish(fields) && fields.some(field => WITH_COMMA.test(field)))
  return {
    points: new Set([...withCommas, ...found(fields => group === '.' && areWhole(fields, PARTED_BY_POINTS))]),
    commas: found(fields => isEnglish(fields) || (group === ',' && areWhole(fields, PARTED_BY_COMMAS))),
    hasDecimalCommas: withCommas.size > 0,
  }
}

/** Undefined for a text. */
export function numberIn(field: string, column: number, { points, commas, hasDecimalCommas }: NumberColumns): FieldNumber | undefined {
  const hasPoints = points.has(column)
  // No telephone stands among amounts.
  const isAmount = (hasPoints || commas.has(column)) && WHOLE_WITH_PLUS.test(field)
  const { digits, money, negative, hasPlus, percent } = isAmount ? { ...moneyIn(field.slice(1)), hasPlus: true } : moneyIn(field)
  if (!hasPoints && hasDecimalCommas && digits.includes('.')) return undefined
  const isEuropean = hasPoints && (WITH_COMMA.test(digits) || PARTED_BY_POINTS.test(digits))
  const isEnglish = ENGLISH_AMOUNT.test(digits) || (commas.has(column) && PARTED_BY_COMMAS.test(digits))
  const number = isEuropean ? digits.replaceAll('.', '').replace(',', '.') : isEnglish ? digits.replaceAll(',', '') : digits
  if (!isNumericCell(number)) return undefined
  return {
    number: percent ? hundredth(number) : number,
    isParted: isEnglish || (isEuropean && digits.includes('.')),
    ...(money && { money }),
    ...(negative && { negative }),
    ...(hasPlus && { hasPlus }),
    ...(percent && { percent: `0${/\.\d+$/.exec(number)?.[0].replaceAll(/\d/g, '0') ?? ''}${percent}` }),
  }
}

/** By its digits: a division would add some. */
function hundredth(number: string): string {
  return String(Number(`${number}e-2`))
}

/**
 * Written as a program writes numbers: "007", "+1" and "1.234,50" are texts, and so are the long numbers of accounts and cases, which
 * would lose digits. "12E5" is the number of a case, too; programs write "1.2E+06".
 */
export function isNumericCell(field: string): boolean {
  const match = /^-?(0|[1-9]\d*)(?:\.\d+(?:[eE]\d+)?)?(?:[eE][+-]\d+)?$/.exec(field)
  return match !== null && match[1]!.length <= WHOLE_NUMBER_DIGITS && Number.isFinite(Number(field))
}

/** "€ -5", "-€5" and "(€5.00)" say the same. */
function moneyIn(written: string): { digits: string } & Pick<FieldNumber, 'money' | 'negative' | 'hasPlus' | 'percent'> {
  const field = PARTED_BY_BLANKS.test(written) ? written.replaceAll(/(?<=\d)\s(?=\d)/g, '.') : written
  const [, percentage, percent] = PERCENT.exec(field) ?? []
  if (percentage !== undefined) return { digits: percentage, percent }
  for (const [pattern, before, after] of NEGATIVES) {
    const [, amount] = pattern.exec(field) ?? []
    if (amount === undefined) continue
    const { digits, money } = moneyIn(amount)
    return { digits: `-${digits}`, ...(money && { money }), negative: [before, after] }
  }
  const [, withPlus] = WITH_PLUS.exec(field) ?? []
  if (withPlus !== undefined) return { ...moneyIn(withPlus), hasPlus: true }
  const [, sign = '', before = '', digits, after = ''] = AMOUNT.exec(field) ?? []
  const isMoney = digits !== undefined && (before === '') !== (after === '') && !(sign !== '' && digits.startsWith('-'))
  return isMoney ? { digits: sign + digits, money: [before, after] } : { digits: field }
}
