// Cells of a workbook in the data of a chart.

import { amountIn, formatTyped, isShare } from './amounts'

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
  series: readonly { name: string; values: readonly (number | null)[]; areShares?: boolean; typedFormat?: string }[]
}

interface FilledValues {
  categories: string[]
  series: { name: string; values: (number | null)[]; areShares?: boolean; typedFormat?: string }[]
}

const YEAR = /^(?:19|20)\d\d$/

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
      // The first value tells, as it tells the format of the axis.
      ...(given(0, col) && { areShares: amounts.every(isShare) }),
      typedFormat: formatTyped(...amounts),
      name: given(-1, col) || (name ?? names.series(col + 1)),
      // An empty cell is a gap, and so are words: the old value would pass for one of the new ones.
      values: lines.map(row => (given(row, col) === undefined ? values[row] : amountIn(given(row, col))) ?? null),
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
