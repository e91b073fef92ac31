// Cells of a workbook in the data of a chart, and numbers as people write them.

import { numberSeparators } from '../../../common'

/** Row -1 holds the names of the series, column -1 those of the categories. */
export interface DataField {
  row: number
  col: number
}

interface NewNames {
  series: (number: number) => string
  category: (number: number) => string
}

/** What a new chart shows until somebody has data for it. */
export interface SampleData {
  categories: readonly string[]
  series: readonly { name: string; values: readonly number[] }[]
}

/** Null stands for a gap. */
interface NamedValues {
  categories: readonly string[]
  arePlaces?: boolean
  series: readonly { name: string; values: readonly (number | null)[]; areShares?: boolean }[]
}

interface FilledValues {
  categories: string[]
  series: { name: string; values: (number | null)[]; areShares?: boolean }[]
}

/** "P-001" is the number of a case, and so is what begins with zeros. */
const AMOUNT = /^\(?[-+−]?\s*(?:\p{Lu}{0,3}\p{Sc}\s*|\p{Lu}{3}\s+)?([-+−]?(?!0\d)[\d.,'’\s]*\d)\s*(?:%|\p{Sc}|\p{Lu}{3})?\)?$/u
/** More are not told apart. */
const MOST_DIGITS = 15
const YEAR = /^(?:19|20)\d\d$/
const POWER = /^[-+]?\d+(?:[.,]\d+)?e[-+]?\d+$/i

/** The rows of a copied range; nothing for a single value, which its field takes by itself. */
export function copiedRange(plain: string): string[][] | undefined {
  const rows = plain
    .replace(/\r?\n$/, '')
    .split(/\r\n?|\n/)
    .map(row => row.split('\t'))
  return rows.length > 1 || rows[0]!.length > 1 ? rows : undefined
}

/**
 * From `field` on; a range that brings its names stands where they belong. The chart grows where it is too small, and what is left of its
 * sample gives way to a whole table.
 */
export function withRange(
  old: NamedValues,
  range: readonly (readonly string[])[],
  field: DataField,
  names: NewNames,
  sample?: SampleData,
): FilledValues {
  const isWhole = hasNames(range)
  const { categories, arePlaces, series } = isWhole && sample ? withoutSample(old, sample, range) : old
  const { row: top, col: left } = isWhole ? { row: -1, col: -1 } : field
  const [rows, columns] = [top + range.length, left + Math.max(...range.map(row => row.length))]
  const given = (row: number, col: number): string | undefined => range[row - top]?.[col - left]?.trim()
  const lines = Array.from({ length: Math.max(categories.length, rows) }, (_, row) => row)
  const made = Array.from({ length: Math.max(series.length, columns) }, (_, col) => {
    const { name, values = [], ...rest } = series[col] ?? {}
    const amounts = lines.flatMap(row => given(row, col) || [])
    return {
      ...rest,
      ...(amounts.length > 0 && amounts.every(isShare) && { areShares: true }),
      name: given(-1, col) || (name ?? names.series(col + 1)),
      values: lines.map(row => amountIn(given(row, col)) ?? values[row] ?? null),
    }
  })
  const nameAt = (row: number): string => given(row, -1) || (categories[row] ?? names.category(row + 1))
  const placeAt = (row: number): string => placeIn(given(row, -1)) || (categories[row] ?? String(row + 1))
  return { categories: lines.map(arePlaces ? placeAt : nameAt), series: made }
}

/** Of rows and columns beside those of the range. */
function withoutSample(
  { categories, arePlaces, series }: NamedValues,
  sample: SampleData,
  range: readonly (readonly string[])[],
): NamedValues {
  const isSample = (value: number | null | undefined, row: number, col: number): boolean => value === sample.series[col]?.values[row]
  const isOver = (row: number): boolean =>
    row >= range.length - 1 &&
    categories[row] === sample.categories[row] &&
    series.every(({ values }, col) => isSample(values[row], row, col))
  const rows = categories.map((_, row) => row).filter(row => !isOver(row))
  const left = series.filter(
    ({ name, values }, col) =>
      col < range[0]!.length - 1 || name !== sample.series[col]?.name || !values.every((value, row) => isSample(value, row, col)),
  )
  return {
    categories: rows.map(row => categories[row]!),
    ...(arePlaces && { arePlaces }),
    series: left.map(one => ({ ...one, values: rows.map(row => one.values[row]!) })),
  }
}

/** Where a point stands, as the file writes it. Empty for what is no number. */
export function placeIn(text: string | undefined): string {
  return String(amountIn(text) ?? '')
}

/** An empty corner tells it, and so do words at both sides, or years beside other amounts. */
function hasNames(range: readonly (readonly string[])[]): boolean {
  const [first = [], ...others] = range
  if (first.length < 2 || others.length === 0) return false
  const amounts = others.flatMap(row => row.slice(1)).flatMap(value => amountIn(value) ?? [])
  const areNames = (names: readonly string[]): boolean =>
    names.every(name => amountIn(name) === undefined) || (names.every(name => YEAR.test(name.trim())) && !amounts.every(isYear))
  return first[0]!.trim() === '' || (areNames(first.slice(1)) && areNames(others.map(([name = '']) => name)))
}

function isYear(amount: number): boolean {
  return YEAR.test(String(amount))
}

/** "15%", which is 0.15. */
export function isShare(text: string): boolean {
  return text.includes('%') && amountIn(text) !== undefined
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
