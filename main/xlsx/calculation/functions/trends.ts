// Lines and curves through points, and what they tell of other points.

import { DIV0, Matrix, NA, REF, VALUE, type Rows, type Scalar, type Value } from '../values'
import { inverse, multiplied } from './arrays'
import { number, numberRows, truth } from './kinds'
import { omittable, row, type FunctionRow } from './row'
import { table } from './table'
import { ofPairs, pairsOf, sumOfProducts, type Pairs } from './statistics'
import { sum, sumOfSquares } from './summaries'

type Numbers = readonly (readonly number[])[]

interface Line {
  /** For each of the columns. */
  slopes: readonly number[]
  start: number
}

const slopeOf = ({ x, y }: Pairs): number => sumOfProducts({ x, y }) / sumOfSquares(x)
const meanOf = (all: readonly number[]): number => sum(all) / all.length

/** The known y come first, as everywhere here. */
function ofLine(apply: (pairs: Pairs) => Scalar, fewest = 1): FunctionRow {
  return ofPairs(({ x: y, y: x }) => (x.length < fewest || sumOfSquares(x) === 0 ? DIV0 : apply({ x, y })))
}

const forecast = row([number, table, table], ([value, second, first]) => {
  const { x: y, y: x } = pairsOf(second, first)
  return x.length === 0 || sumOfSquares(x) === 0 ? DIV0 : meanOf(y) + slopeOf({ x, y }) * (value - meanOf(x))
})

/** One line for each point. `x` stands as `y` does: below each other, or beside. */
function pointsOf(y: Numbers, x: Numbers | undefined): { x: Numbers; y: readonly number[]; isWide: boolean } {
  const all = y.flat()
  const isWide = y.length === 1 && (all.length > 1 || (x !== undefined && x.length > 1))
  if (!x) return { x: all.map((_, at) => [at + 1]), y: all, isWide }
  if (x.length === y.length && x[0]!.length === y[0]!.length) return { x: x.flat().map(one => [one]), y: all, isWide }
  const lines = isWide ? turned(x) : x
  if (lines.length !== all.length) throw REF
  return { x: lines, y: all, isWide }
}

function turned(found: Numbers): Numbers {
  return (found[0] ?? []).map((_, column) => found.map(line => line[column]!))
}

/** Around the means, so that large numbers such as years lose no digits. A column that says what larger ones do counts as 0. */
function lineThrough(
  x: Numbers,
  y: readonly number[],
  hasStart: boolean,
): Line & { normal: number[][]; used: readonly number[]; means: readonly number[] } {
  const means = (x[0] ?? []).map((_, column) => (hasStart ? meanOf(x.map(line => line[column]!)) : 0))
  const middle = hasStart ? meanOf(y) : 0
  const moved = x.map(line => line.map((one, column) => one - means[column]!))
  const used: number[] = []
  let normal: number[][] = []
  const sizes = means.map((_, column) => sum(moved.map(line => line[column]! ** 2)))
  for (const column of [...means.keys()].toSorted((a, b) => sizes[b]! - sizes[a]!)) {
    const columns = [...used, column]
    const chosen = moved.map(line => columns.map(one => line[one]!))
    const squares = multiplied(turned(chosen), chosen)
    const found = inverse(squares)
    if (!found || found.some((line, at) => !(line[at]! * squares[at]![at]! < 1e13))) continue
    used.push(column)
    normal = found
  }
  const chosen = moved.map(line => used.map(one => line[one]!))
  const products = multiplied(
    turned(chosen),
    y.map(one => [one - middle]),
  )
  const solved = multiplied(normal, products).flat()
  const slopes = means.map((_, column) => solved[used.indexOf(column)] ?? 0)
  return { slopes, start: middle - sum(slopes.map((slope, column) => slope * means[column]!)), normal, used, means }
}

const at = ({ slopes, start }: Line, x: readonly number[]): number => start + sum(slopes.map((slope, column) => slope * x[column]!))

/** LINEST and LOGEST: from the last column to the first, and how exact all that is. */
function lineRow(isCurve: boolean): FunctionRow {
  return row(
    [numberRows, omittable(numberRows), omittable(truth, true), omittable(truth, false)],
    ([knownY, knownX, hasStart, hasDetails]): Value => {
      const { x, y: given } = pointsOf(knownY, knownX)
      const y = isCurve ? logarithms(given) : given
      const line = lineThrough(x, y, hasStart)
      const shown = (value: number): number => (isCurve ? Math.exp(value) : value)
      const first = [...line.slopes.map(shown).toReversed(), hasStart ? shown(line.start) : Number(isCurve)]
      return new Matrix(hasDetails ? [first, ...detailsOf(x, y, line, hasStart)] : [first])
    },
    { takesArrays: true },
  )
}

function detailsOf(x: Numbers, y: readonly number[], line: ReturnType<typeof lineThrough>, hasStart: boolean): Rows {
  const { normal, used, means, slopes } = line
  const freedom = y.length - used.length - Number(hasStart)
  const off = sum(y.map((one, point) => (one - at(line, x[point]!)) ** 2))
  const all = hasStart ? sumOfSquares(y) : sum(y.map(one => one * one))
  const spread = freedom > 0 ? off / freedom : 0
  const errors = slopes.map((_, column) =>
    used.includes(column) ? Math.sqrt(spread * normal[used.indexOf(column)]![used.indexOf(column)]!) : 0,
  )
  const middles = used.map(column => means[column]!)
  const startError = Math.sqrt(
    spread *
      (1 / y.length +
        sum(
          multiplied(
            [middles],
            multiplied(
              normal,
              middles.map(one => [one]),
            ),
          ).flat(),
        )),
  )
  const empty = Array<Scalar>(Math.max(0, slopes.length - 1)).fill(NA)
  return [
    [...errors.toReversed(), hasStart ? startError : NA],
    [all === 0 ? 1 : 1 - off / all, Math.sqrt(spread), ...empty],
    [spread === 0 ? NA : (all - off) / used.length / spread, freedom, ...empty],
    [all - off, off, ...empty],
  ]
}

function logarithms(all: readonly number[]): number[] {
  if (all.some(one => one <= 0)) throw VALUE
  return all.map(Math.log)
}

/** TREND and GROWTH: for the known points, or for new ones. */
function trendRow(isCurve: boolean): FunctionRow {
  return row(
    [numberRows, omittable(numberRows), omittable(numberRows), omittable(truth, true)],
    ([knownY, knownX, newX, hasStart]): Value => {
      const { x, y, isWide } = pointsOf(knownY, knownX)
      const line = lineThrough(x, isCurve ? logarithms(y) : y, hasStart)
      const result = (one: readonly number[]): number => (isCurve ? Math.exp(at(line, one)) : at(line, one))
      const wanted = newX ?? knownX
      if (!wanted) return new Matrix(isWide ? [x.map(result)] : x.map(one => [result(one)]))
      // A single column of x may have any shape.
      if (x[0]!.length === 1) return new Matrix(wanted.map(one => one.map(value => result([value]))))
      const points = isWide ? turned(wanted) : wanted
      if (points.some(one => one.length !== x[0]!.length)) return REF
      return new Matrix(isWide ? [points.map(result)] : points.map(one => [result(one)]))
    },
    { takesArrays: true },
  )
}

export const TRENDS = {
  SLOPE: ofLine(slopeOf),
  INTERCEPT: ofLine(({ x, y }) => meanOf(y) - slopeOf({ x, y }) * meanOf(x)),
  RSQ: ofLine(({ x, y }) => (sumOfSquares(y) === 0 ? DIV0 : sumOfProducts({ x, y }) ** 2 / (sumOfSquares(x) * sumOfSquares(y)))),
  STEYX: ofLine(({ x, y }) => Math.sqrt((sumOfSquares(y) - sumOfProducts({ x, y }) ** 2 / sumOfSquares(x)) / (x.length - 2)), 3),
  FORECAST: forecast,
  'FORECAST.LINEAR': forecast,
  LINEST: lineRow(false),
  LOGEST: lineRow(true),
  TREND: trendRow(false),
  GROWTH: trendRow(true),
}
