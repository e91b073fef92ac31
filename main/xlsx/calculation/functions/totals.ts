// Totals of cells: all of them, those that meet conditions, and those that are not hidden.

import { Area, Fail, VALUE, type Scalar } from '../values'
import { condition, type Condition, type Place } from './conditions'
import { area, areas, cells, isMany, number, numbers, numbersOfAll, table, toNumber, type Table, whole } from './kinds'
import { optional, rest, row, single, type Context, type FunctionRow, type Kind } from './row'
import {
  deviation,
  largest,
  mean,
  median,
  mode,
  nthLargest,
  nthSmallest,
  percentile,
  percentileExclusive,
  product,
  sampleDeviation,
  sampleVariance,
  smallest,
  sum,
  variance,
  type Summary,
} from './summaries'

/** Of all numbers that are given. */
export function ofNumbers(summary: Summary, kind = numbers): FunctionRow {
  return row([kind, rest(kind)], ([first, more]) => summary(more.length === 0 ? first : [first, ...more].flat()))
}

/** How many numbers there are. A value of its own counts if it says one. */
const countOfNumbers: Kind<number> = {
  isSingle: false,
  read(value, context) {
    if (isMany(value)) return cells.read(value, context).reduce<number>((count, cell) => count + Number(typeof cell === 'number'), 0)
    try {
      return Number(Number.isFinite(toNumber(single(value, context), context.writing)))
    } catch (error) {
      if (error instanceof Fail) return 0
      throw error
    }
  },
}

const countOfFilled: Kind<number> = {
  isSingle: false,
  read: (value, context) =>
    isMany(value) ? cells.read(value, context).reduce<number>((count, cell) => count + Number(cell !== null), 0) : 1,
}

/** Where all conditions are met, from the first row to the last; `height` is how far anything is filled. */
function placesMeeting(pairs: readonly (readonly [Table, Condition])[], height: number): readonly Place[] {
  const isMet = (row: number, column: number): boolean => pairs.every(([{ rows }, { isMetBy }]) => isMetBy(rows[row]?.[column] ?? null))
  const known = pairs.flatMap(([{ rows }, { places }]) => {
    const list = places?.(rows)
    return list ? [list] : []
  })
  const [shortest] = known.toSorted((a, b) => a.length - b.length)
  if (shortest) return pairs.length === 1 ? shortest : shortest.filter(({ row, column }) => isMet(row, column))
  const found: Place[] = []
  for (let row = 0; row < height; row++)
    for (let column = 0; column < pairs[0]![0].width; column++) if (isMet(row, column)) found.push({ row, column })
  return found
}

function filledRows(tables: readonly Table[]): number {
  return Math.max(...tables.map(({ rows }) => rows.length))
}

const cellsOf: Kind<Table> = { isSingle: false, read: (value, context) => table.read(area.read(value, context), context) }

/** COUNTIF and COUNTIFS. Cells below all that is filled may meet them, too. */
const countIf = row([cellsOf, condition, rest(cellsOf, condition)], ([first, second, more]) => {
  const pairs = [[first, second] as const, ...more]
  const { height, width } = first
  if (pairs.some(([one]) => one.height !== height || one.width !== width)) return VALUE
  const filled = filledRows(pairs.map(([one]) => one))
  const isMetByEmpty = pairs.every(([, { isMetBy }]) => isMetBy(null))
  return placesMeeting(pairs, filled).length + (isMetByEmpty ? (height - filled) * width : 0)
})

/** What is added up begins where it says, but is as large as what is searched. */
function totalIf(summary: Summary): FunctionRow {
  return row([area, condition, optional(area)], ([searched, wanted, given], context) => {
    const from = given ?? searched
    const values = new Area(
      from.sheet,
      from.startRow,
      from.startColumn,
      from.startRow + searched.endRow - searched.startRow,
      from.startColumn + searched.endColumn - searched.startColumn,
    )
    return totalWhere(summary, table.read(values, context), [[table.read(searched, context), wanted]])
  })
}

function totalIfs(summary: Summary): FunctionRow {
  return row([cellsOf, rest(cellsOf, condition)], ([values, pairs]) => totalWhere(summary, values, pairs))
}

function totalWhere(summary: Summary, values: Table, pairs: readonly (readonly [Table, Condition])[]): Scalar {
  if (pairs.length === 0 || pairs.some(([one]) => one.height !== values.height || one.width !== values.width)) return VALUE
  const found: number[] = []
  for (const { row: at, column } of placesMeeting(pairs, filledRows([values, ...pairs.map(([one]) => one)]))) {
    const cell = values.rows[at]?.[column]
    if (cell instanceof Fail) return cell
    if (typeof cell === 'number') found.push(cell)
  }
  return summary(found)
}

/** By their numbers in SUBTOTAL and AGGREGATE. */
const SUMMARIES: readonly Summary[] = [
  mean,
  all => all.length,
  all => all.length,
  largest,
  smallest,
  product,
  sampleDeviation,
  deviation,
  sum,
  sampleVariance,
  variance,
  median,
  mode,
]
const COUNT_OF_FILLED = 3
/** The ones that also want to know which, or how much of all. */
const PLACED: readonly ((all: readonly number[], place: number) => number | Fail)[] = [
  nthLargest,
  nthSmallest,
  percentile,
  (all, quarter) => percentile(all, Math.trunc(quarter) / 4),
  percentileExclusive,
  (all, quarter) => percentileExclusive(all, Math.trunc(quarter) / 4),
]
const SUBTOTALS = /\b(?:SUBTOTAL|AGGREGATE)\(/i

interface LeftOut {
  hidden?: 'filter' | 'anybody' | undefined
  subtotals: boolean
}

function shownCells(lists: readonly Area[], { hidden, subtotals }: LeftOut, context: Context): Scalar[] {
  return lists.flatMap(list =>
    context.rows(list).flatMap((found, at) => {
      const line = list.startRow + at
      if (hidden && context.isHidden(list.sheet, line, hidden)) return []
      if (!subtotals) return found
      return found.filter(
        (cell, column) => cell === null || !SUBTOTALS.test(context.formula(list.sheet, line, list.startColumn + column) ?? ''),
      )
    }),
  )
}

function summarized(kind: number, all: readonly Scalar[]): Scalar {
  if (kind === COUNT_OF_FILLED) return all.filter(cell => cell !== null).length
  const counted = kind === 2 ? [] : all.filter(cell => cell instanceof Fail)
  return counted[0] ?? SUMMARIES[kind - 1]!(all.filter(cell => typeof cell === 'number'))
}

const subtotal = row([whole, areas, rest(areas)], ([kind, first, more], context) => {
  const number = kind > 100 ? kind - 100 : kind
  if (number < 1 || number > 11) return VALUE
  const all = shownCells([first, ...more].flat(), { hidden: kind > 100 ? 'anybody' : 'filter', subtotals: true }, context)
  return summarized(number, all)
})

/** Its options, from 0 to 7: which of other subtotals, hidden rows and errors are left out. */
const aggregate = row(
  [whole, whole, { isSingle: false, read: value => value }, rest({ isSingle: false, read: value => value })],
  ([kind, options, first, more], context) => {
    if (kind < 1 || kind > SUMMARIES.length + PLACED.length || options < 0 || options > 7) return VALUE
    const leftOut: LeftOut = { subtotals: options < 4, hidden: options % 2 === 1 ? 'anybody' : undefined }
    const isPlaced = kind > SUMMARIES.length
    const all = (isPlaced ? [first] : [first, ...more]).flatMap(value =>
      value instanceof Area ? shownCells([value], leftOut, context) : cells.read(value, context),
    )
    const isWithoutErrors = options % 4 >= 2
    const counted = isWithoutErrors ? all.filter(cell => !(cell instanceof Fail)) : all
    if (!isPlaced) return summarized(kind, counted)
    const error = counted.find(cell => cell instanceof Fail)
    if (error || more.length !== 1) return error ?? VALUE
    return PLACED[kind - SUMMARIES.length - 1]!(
      counted.filter(cell => typeof cell === 'number'),
      number.read(more[0]!, context),
    )
  },
  { takesArrays: true },
)

const sumOfProducts = row(
  [table, rest(table)],
  ([first, more]) => {
    const all = [first, ...more]
    const { height, width } = first
    if (all.some(one => one.height !== height || one.width !== width)) return VALUE
    const products: number[] = []
    const last = Math.min(...all.map(one => one.rows.length))
    for (const [at, found] of first.rows.entries())
      for (let column = 0; column < found.length; column++) {
        let result = 1
        for (const { rows } of all) {
          const cell = rows[at]?.[column]
          if (cell instanceof Fail) return cell
          result *= typeof cell === 'number' ? cell : 0
        }
        if (at < last) products.push(result)
      }
    return sum(products)
  },
  { takesArrays: true },
)

export const TOTALS = {
  SUM: ofNumbers(sum),
  PRODUCT: ofNumbers(product),
  SUMSQ: ofNumbers(all => sum(all.map(one => one * one))),
  AVERAGE: ofNumbers(mean),
  AVERAGEA: ofNumbers(mean, numbersOfAll),
  MAX: ofNumbers(largest),
  MAXA: ofNumbers(largest, numbersOfAll),
  MIN: ofNumbers(smallest),
  MINA: ofNumbers(smallest, numbersOfAll),
  MEDIAN: ofNumbers(median),
  COUNT: row([countOfNumbers, rest(countOfNumbers)], ([first, more]) => sum([first, ...more])),
  COUNTA: row([countOfFilled, rest(countOfFilled)], ([first, more]) => sum([first, ...more])),
  COUNTBLANK: row(
    [cellsOf],
    ([{ rows, height, width }]) => height * width - rows.flat().filter(cell => cell !== null && cell !== '').length,
  ),
  SUMPRODUCT: sumOfProducts,

  COUNTIF: countIf,
  COUNTIFS: countIf,
  SUMIF: totalIf(sum),
  SUMIFS: totalIfs(sum),
  AVERAGEIF: totalIf(mean),
  AVERAGEIFS: totalIfs(mean),
  MAXIFS: totalIfs(largest),
  MINIFS: totalIfs(smallest),

  SUBTOTAL: subtotal,
  AGGREGATE: aggregate,
}
