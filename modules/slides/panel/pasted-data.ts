// Cells of a workbook in the data of a chart.

import { numberSeparators } from '../../../common'
import type { ChartElementData } from '../../../main/slides/host/channels'

/** Row -1 holds the names of the series, column -1 those of the categories. */
export interface DataField {
  row: number
  col: number
}

interface NewNames {
  series: (number: number) => string
  category: (number: number) => string
}

const AMOUNT = /^\(?[-+−]?\s*(?:\p{Lu}{0,3}\p{Sc}?)\s*([-+−]?[\d.,'’\s]*\d)\s*(?:%|\p{Sc}|\p{Lu}{3})?\)?$/u

/** The rows of a copied range; nothing for a single value, which its field takes by itself. */
export function copiedRange(plain: string): string[][] | undefined {
  const rows = plain
    .replace(/\r?\n$/, '')
    .split(/\r\n?|\n/)
    .map(row => row.split('\t'))
  return rows.length > 1 || rows[0]!.length > 1 ? rows : undefined
}

/** From `field` on; a range that brings its names stands where they belong. The chart grows where it is too small. */
export function withRange(
  { categories, series }: Pick<ChartElementData, 'categories' | 'series'>,
  range: readonly (readonly string[])[],
  field: DataField,
  names: NewNames,
): Pick<ChartElementData, 'categories' | 'series'> {
  const { row: top, col: left } = hasNames(range) ? { row: -1, col: -1 } : field
  const [rows, columns] = [top + range.length, left + Math.max(...range.map(row => row.length))]
  const given = (row: number, col: number): string | undefined => range[row - top]?.[col - left]?.trim()
  const lines = Array.from({ length: Math.max(categories.length, rows) }, (_, row) => row)
  const made = Array.from({ length: Math.max(series.length, columns) }, (_, col) => {
    const { name, values = [], ...rest } = series[col] ?? {}
    return {
      ...rest,
      name: given(-1, col) || (name ?? names.series(col + 1)),
      values: lines.map(row => amountIn(given(row, col)) ?? values[row] ?? 0),
    }
  })
  return {
    categories: lines.map(row => given(row, -1) || (categories[row] ?? names.category(row + 1))),
    series: made as ChartElementData['series'],
  }
}

/** An empty corner tells it, and so do words at both sides. */
function hasNames(range: readonly (readonly string[])[]): boolean {
  const [first = [], ...others] = range
  if (first.length < 2 || others.length === 0) return false
  const names = [...first.slice(1), ...others.map(([name = '']) => name)]
  return first[0]!.trim() === '' || names.every(name => amountIn(name) === undefined)
}

/** As workbooks show them, with currencies and groups of digits. */
function amountIn(text = ''): number | undefined {
  const digits = AMOUNT.exec(text.trim())?.[1]?.replaceAll(/['’\s]/g, '')
  if (digits === undefined) return undefined
  const marks = digits.match(/[.,]/g) ?? []
  const last = marks.at(-1)
  const isGroup = marks.length > 1 ? new Set(marks).size === 1 : last === numberSeparators().group && /[.,]\d{3}$/.test(digits)
  const decimal = last === undefined || isGroup ? undefined : last
  const plain = Array.from(digits, sign => (sign === decimal ? '.' : /[.,]/.test(sign) ? '' : sign.replace('−', '-'))).join('')
  const isNegative = /^(?:\(.*\)|[-−].*)$/.test(text.trim())
  const value = Math.abs(Number(plain))
  return isNegative || plain.startsWith('-') ? -value : value
}
