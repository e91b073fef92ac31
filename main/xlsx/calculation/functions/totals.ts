// Totals of cells: all of them, those that meet conditions, and those that are not hidden.

import { LAST_COLUMN } from '../../contract'
import { Sum } from '../sum'
import { Area, Fail, VALUE, type Scalar } from '../values'
import { condition, type Condition } from './conditions'
import { kept } from './kept'
import { area, areas, holdsCells, number, numbers, numbersOfAll, toNumber, whole } from './kinds'
import { optional, rest, row, single, type Context, type FunctionRow, type Kind } from './row'
import { Table, cellTable, table, type Line } from './table'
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

/** A function of all numbers that are given. What one long list comes to is told to all who ask for it. */
export function ofNumbers(summary: Summary, kind = numbers): FunctionRow {
  const known = kept((all: readonly number[]) => ({ result: summary(all) }))
  return row([kind, rest(kind)], ([first, more]) => (more.length === 0 ? known(first).result : summary([first, ...more].flat())))
}

/** The numbers of a single column are added up where they stand. */
const summed: Kind<Sum> = {
  isSingle: false,
  isOfValues: true,
  read: (value, context) =>
    value instanceof Area && value.startColumn === value.endColumn ? context.sumOf(value) : Sum.of(numbers.read(value, context)),
}

/** How many numbers there are. A value of its own counts if it says one. */
const countOfNumbers: Kind<number> = {
  isSingle: false,
  isOfValues: true,
  read(value, context) {
    if (holdsCells(value)) return countOf(context.filled(value), cell => typeof cell === 'number')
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
  isOfValues: true,
  read: (value, context) => (holdsCells(value) ? context.filled(value).length : 1),
}

function countOf(all: readonly Scalar[], isCounted: (cell: Scalar) => boolean): number {
  let count = 0
  for (const cell of all) if (isCounted(cell)) count++
  return count
}

/** Cells beside a condition for each of them. */
type Search = readonly [Table, Condition]

/** Where all conditions are met in lines that lie beside each other, from the quickest condition on. */
function placesMeeting(lines: readonly Line[], conditions: readonly Condition[], length: () => number): readonly number[] {
  const known = lines.map((line, at) => {
    const all = conditions[at]!.places?.(line)
    return all && { all, count: all.length }
  })
  const first = known.reduce<number>((best, one, at) => (one && one.count < (known[best]?.count ?? Infinity) ? at : best), 0)
  const { all, count } = known[first] ?? {}
  // The list belongs to everybody: what is calculated for the other lines may make it longer.
  const own = lines.length > 1 ? all?.slice(0, count) : all
  let places = own ?? metPlaces(lines[first]!, conditions[first]!, length())
  for (const [at, { isMetBy }] of conditions.entries())
    if (at !== first) {
      const cells = lines[at]!.cellsAt(places)
      places = places.filter((_, place) => isMetBy(cells[place]!))
    }
  return places
}

function metPlaces({ cells }: Line, { isMetBy }: Condition, length: number): readonly number[] {
  const found: number[] = []
  for (let at = 0; at < length; at++) if (isMetBy(cells[at] ?? null)) found.push(at)
  return found
}

/** The length of all that is filled. */
const lengthOf = (lines: readonly Line[]): number => lines.reduce((most, { cells }) => Math.max(most, cells.length), 0)

/** COUNTIF and COUNTIFS. Cells behind all that is filled may meet them, too. */
const countIf = row([cellTable, condition, rest(cellTable, condition)], ([first, wanted, more]) => {
  const searches: readonly Search[] = [[first, wanted], ...more]
  if (searches.some(([list]) => !list.hasSizeOf(first))) return VALUE
  const conditions = searches.map(([, one]) => one)
  const isMetByEmpty = conditions.every(({ isMetBy }) => isMetBy(null))
  let count = 0
  for (let at = 0; at < first.lineCount; at++) {
    const lines = searches.map(([list]) => list.line(at))
    count += placesMeeting(lines, conditions, () => lengthOf(lines)).length
    if (isMetByEmpty) count += first.lineLength - lengthOf(lines)
  }
  return count
})

/** What is added up begins where it says, but is as large as what is searched. */
function totalIf(summary: Summary): FunctionRow {
  return row([area, condition, optional(area)], ([searched, wanted, given], context) => {
    const { sheet, startRow, startColumn } = given ?? searched
    const [height, width] = [searched.endRow - searched.startRow, searched.endColumn - searched.startColumn]
    const values = new Area(sheet, startRow, startColumn, startRow + height, startColumn + width)
    return totalWhere(summary, new Table(values, context), [[new Table(searched, context), wanted]])
  })
}

function totalIfs(summary: Summary): FunctionRow {
  return row([cellTable, rest(cellTable, condition)], ([values, searches]) => totalWhere(summary, values, searches))
}

function totalWhere(summary: Summary, values: Table, searches: readonly Search[]): Scalar {
  if (searches.length === 0 || searches.some(([one]) => !one.hasSizeOf(values))) return VALUE
  const conditions = searches.map(([, one]) => one)
  const found: number[] = []
  for (let at = 0; at < values.lineCount; at++) {
    const line = values.line(at)
    const lines = searches.map(([list]) => list.line(at))
    for (const cell of line.cellsAt(placesMeeting(lines, conditions, () => lengthOf([line, ...lines])))) {
      if (cell instanceof Fail) return cell
      if (typeof cell === 'number') found.push(cell)
    }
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
const COUNT_OF_NUMBERS = 2
const COUNT_OF_FILLED = 3
const COLUMNS = LAST_COLUMN + 1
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

/** Without empty ones. */
function shownCells(list: Area, { hidden, subtotals }: LeftOut, context: Context): readonly Scalar[] {
  const isSubtotal = new Set<number>()
  if (subtotals)
    for (const { row, column, text } of context.formulasIn(list)) if (SUBTOTALS.test(text)) isSubtotal.add(row * COLUMNS + column)
  const hiddenRows = hidden && context.hiddenRows(list.sheet, hidden)
  if (isSubtotal.size === 0 && !hiddenRows?.size) return context.filled(list)
  const found: Scalar[] = []
  for (let column = list.startColumn; column <= list.endColumn; column++) {
    const cells = context.line(new Area(list.sheet, list.startRow, column, list.endRow, column))
    for (let at = 0; at < cells.length; at++) {
      const row = list.startRow + at
      if (cells[at] !== null && !hiddenRows?.has(row) && !isSubtotal.has(row * COLUMNS + column)) found.push(cells[at]!)
    }
  }
  return found
}

function summarized(kind: number, all: readonly Scalar[]): Scalar {
  if (kind === COUNT_OF_FILLED) return all.length
  const found: number[] = []
  for (const cell of all) {
    if (typeof cell === 'number') found.push(cell)
    else if (cell instanceof Fail && kind !== COUNT_OF_NUMBERS) return cell
  }
  return SUMMARIES[kind - 1]!(found)
}

const subtotal = row([whole, areas, rest(areas)], ([kind, first, more], context) => {
  const number = kind > 100 ? kind - 100 : kind
  if (number < 1 || number > 11) return VALUE
  const leftOut: LeftOut = { hidden: kind > 100 ? 'anybody' : 'filter', subtotals: true }
  const lists = [first, ...more].flat()
  return summarized(
    number,
    lists.length === 1 ? shownCells(lists[0]!, leftOut, context) : lists.flatMap(list => shownCells(list, leftOut, context)),
  )
})

/** The options of AGGREGATE, from 0 to 7: which of other subtotals, hidden rows and errors are left out. */
const aggregate = row(
  [whole, whole, { isSingle: false, read: value => value }, rest({ isSingle: false, read: value => value })],
  ([kind, options, first, more], context) => {
    if (kind < 1 || kind > SUMMARIES.length + PLACED.length || options < 0 || options > 7) return VALUE
    const leftOut: LeftOut = { subtotals: options < 4, hidden: options % 2 === 1 ? 'anybody' : undefined }
    const isPlaced = kind > SUMMARIES.length
    const all = (isPlaced ? [first] : [first, ...more]).flatMap(value =>
      value instanceof Area ? shownCells(value, leftOut, context) : context.filled(value),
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
    if (all.some(one => !one.hasSizeOf(first))) return VALUE
    const products: number[] = []
    const lists = all.map(one => one.rows)
    const last = Math.min(...lists.map(rows => rows.length))
    for (const [at, found] of lists[0]!.entries())
      for (let column = 0; column < found.length; column++) {
        let result = 1
        for (const rows of lists) {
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
  SUM: row([summed, rest(summed)], ([first, more]) => more.reduce((all, one) => all.with(one), first).value),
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
  COUNTBLANK: row([area], ([given], context) => {
    const { height, width } = new Table(given, context)
    return height * width - countOf(context.filled(given), cell => cell !== '')
  }),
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
