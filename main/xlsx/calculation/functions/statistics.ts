// How numbers lie: their order, their spread, and tests whether two lists tell the same.

import { DIV0, Fail, Matrix, NA, NUM, type Scalar } from '../values'
import { fisherAbove, studentAbove } from './distributions'
import { number, numbers, numbersOfAll, truth, whole, within } from './kinds'
import { fifteenDigits, isSameNumber } from './order'
import { optional, rest, row, type FunctionRow } from './row'
import { gammaParts, normalBelow } from './special-numbers'
import {
  ascending,
  deviation,
  mean,
  mode,
  modes,
  nthLargest,
  nthSmallest,
  percentile,
  percentileExclusive,
  sampleDeviation,
  sampleVariance,
  sum,
  sumOfSquares,
  variance,
  type Summary,
} from './summaries'
import { table, type Table } from './table'
import { ofNumbers } from './totals'

/** Numbers that stand at the same place of two lists; others beside them do not count. */
export interface Pairs {
  x: readonly number[]
  y: readonly number[]
}

export function pairsOf(first: Table, second: Table, error = NA): Pairs {
  if (first.height * first.width !== second.height * second.width) throw error
  const [a, b] = [first.rows.flat(), second.rows.flat()]
  const found = a.flatMap((x, at) => {
    const y = b[at]
    if (x instanceof Fail) throw x
    if (y instanceof Fail) throw y
    return typeof x === 'number' && typeof y === 'number' ? [[x, y] as const] : []
  })
  return { x: found.map(([x]) => x), y: found.map(([, y]) => y) }
}

export function ofPairs(apply: (pairs: Pairs) => Scalar, error = NA): FunctionRow {
  return row([table, table], ([first, second]) => apply(pairsOf(first, second, error)), { takesArrays: true })
}

/** The products of what both lie off their means, together. */
export function sumOfProducts({ x, y }: Pairs): number {
  const [a, b] = [sum(x) / x.length, sum(y) / y.length]
  return sum(x.map((one, at) => (one - a) * (y[at]! - b)))
}

const covariance = (less: number): FunctionRow =>
  ofPairs(pairs => (pairs.x.length <= less ? DIV0 : sumOfProducts(pairs) / (pairs.x.length - less)))
const correlation = (pairs: Pairs): number => sumOfProducts(pairs) / Math.sqrt(sumOfSquares(pairs.x) * sumOfSquares(pairs.y))
const correlationRow = ofPairs(pairs =>
  pairs.x.length === 0 || sumOfSquares(pairs.x) * sumOfSquares(pairs.y) === 0 ? DIV0 : correlation(pairs),
)

const placed = (find: (all: readonly number[], place: number) => number | Fail, places = number): FunctionRow =>
  row([numbers, places], ([all, place]) => find(all, place), { takesArrays: true })
const quarter = (find: typeof percentile): FunctionRow => placed((all, place) => find(all, place / 4), within(whole, 0, 4))

/** Equal ones share a place; `isShared` gives them the one in the middle. */
function rank(isShared: boolean): FunctionRow {
  return row([number, numbers, optional(truth, false)], ([value, all, isAscending]) => {
    const sorted = ascending(all)
    const [first, behind] = [countBelow(sorted, value, false), countBelow(sorted, value, true)]
    const before = isAscending ? first : sorted.length - behind
    return first === behind ? NA : before + 1 + (isShared ? (behind - first - 1) / 2 : 0)
  })
}

/** How many come before a value; or before those that are larger. */
function countBelow(sorted: readonly number[], value: number, isWithSame: boolean): number {
  let [low, high] = [0, sorted.length]
  while (low < high) {
    const middle = (low + high) >> 1
    const one = sorted[middle]!
    if (isSameNumber(one, value) ? isWithSame : one < value) low = middle + 1
    else high = middle
  }
  return low
}

/** Which part of all lies below a value, cut after so many digits. */
function percentRank(isExclusive: boolean): FunctionRow {
  return row([numbers, number, optional(within(whole, 1), 3)], ([all, value, digits]) => {
    const sorted = ascending(all)
    const at = sorted.findLastIndex(one => one <= value)
    if (at < 0 || value > sorted.at(-1)!) return NA
    const first = sorted.indexOf(sorted[at]!)
    const place = sorted[at] === value ? first : at + (value - sorted[at]!) / (sorted[at + 1]! - sorted[at]!)
    const part = isExclusive ? (place + 1) / (sorted.length + 1) : sorted.length === 1 ? 1 : place / (sorted.length - 1)
    return Math.floor(fifteenDigits(part * 10 ** digits)) / 10 ** digits
  })
}

/** The powers of the distances from the mean, in standard deviations. */
function powersOfDistances(all: readonly number[], power: number, spread: number | Fail): number {
  const middle = sum(all) / all.length
  return sum(all.map(one => ((one - middle) / Number(spread)) ** power))
}

const skew: Summary = all => {
  const [count, spread] = [all.length, sampleDeviation(all)]
  return count < 3 || spread === 0 ? DIV0 : (count * powersOfDistances(all, 3, spread)) / ((count - 1) * (count - 2))
}
const skewOfAll: Summary = all => (all.length < 3 || deviation(all) === 0 ? DIV0 : powersOfDistances(all, 3, deviation(all)) / all.length)
const kurtosis: Summary = all => {
  const [count, spread] = [all.length, sampleDeviation(all)]
  if (count < 4 || spread === 0) return DIV0
  const factor = (count * (count + 1)) / ((count - 1) * (count - 2) * (count - 3))
  return factor * powersOfDistances(all, 4, spread) - (3 * (count - 1) ** 2) / ((count - 2) * (count - 3))
}

/** So many of them at both ends do not count. */
function trimmedMean(all: readonly number[], part: number): Scalar {
  if (part < 0 || part >= 1) return NUM
  const each = Math.floor(fifteenDigits(all.length * part) / 2)
  return mean(ascending(all).slice(each, all.length - each))
}

/** How many lie up to each border, and behind the last. */
function frequency(all: readonly number[], borders: readonly number[]): Matrix {
  const sorted = ascending(borders)
  const counts = new Map(sorted.map(border => [border, 0]))
  let more = 0
  for (const one of all) {
    const border = sorted.find(limit => one <= limit)
    if (border === undefined) more++
    else counts.set(border, counts.get(border)! + 1)
  }
  // A border that stands twice gets all in its first place.
  const told = borders.map((border, at) => (borders.indexOf(border) === at ? counts.get(border)! : 0))
  return new Matrix([...told, more].map(count => [count]))
}

/** Paired (1), equally spread (2) or not (3). */
function studentTest(first: Table, second: Table, tails: number, kind: number): Scalar {
  const numbersOf = ({ rows: found }: Table): number[] => found.flat().filter(cell => typeof cell === 'number')
  if (kind === 1) {
    const { x, y } = pairsOf(first, second)
    const differences = x.map((one, at) => one - y[at]!)
    const spread = sampleDeviation(differences)
    if (typeof spread !== 'number' || spread === 0) return DIV0
    return (
      tails *
      studentAbove(Math.abs(sum(differences) / differences.length / (spread / Math.sqrt(differences.length))), differences.length - 1)
    )
  }
  const [a, b] = [numbersOf(first), numbersOf(second)]
  if (a.length < 2 || b.length < 2) return DIV0
  const distance = Math.abs(sum(a) / a.length - sum(b) / b.length)
  if (kind === 2) {
    const freedom = a.length + b.length - 2
    const spread = (sumOfSquares(a) + sumOfSquares(b)) / freedom
    return spread === 0 ? DIV0 : tails * studentAbove(distance / Math.sqrt(spread / a.length + spread / b.length), freedom)
  }
  const [u, v] = [Number(sampleVariance(a)) / a.length, Number(sampleVariance(b)) / b.length]
  if (u + v === 0) return DIV0
  const freedom = (u + v) ** 2 / (u ** 2 / (a.length - 1) + v ** 2 / (b.length - 1))
  return tails * studentAbove(distance / Math.sqrt(u + v), freedom)
}

function fisherTest(a: readonly number[], b: readonly number[]): Scalar {
  const [u, v] = [sampleVariance(a), sampleVariance(b)]
  if (typeof u !== 'number' || typeof v !== 'number' || u === 0 || v === 0) return DIV0
  const above = fisherAbove(u / v, a.length - 1, b.length - 1)
  return 2 * Math.min(above, 1 - above)
}

function chiTest(actual: Table, expected: Table): Scalar {
  const { height, width } = actual
  if (height !== expected.height || width !== expected.width || height * width === 1) return NA
  const { x, y } = pairsOf(actual, expected)
  if (y.some(one => one === 0)) return DIV0
  const distance = sum(x.map((one, at) => (one - y[at]!) ** 2 / y[at]!))
  const freedom = height > 1 && width > 1 ? (height - 1) * (width - 1) : height * width - 1
  return gammaParts(freedom / 2, distance / 2).above
}

const zTest = row([numbers, number, optional(number)], ([all, value, given]) => {
  const spread = given ?? sampleDeviation(all)
  return typeof spread !== 'number' || spread === 0
    ? DIV0
    : normalBelow(-(sum(all) / all.length - value) / (spread / Math.sqrt(all.length)))
})
const tTest = row([table, table, within(whole, 1, 2), within(whole, 1, 3)], ([first, second, tails, kind]) =>
  studentTest(first, second, tails, kind),
)
const fTest = row([numbers, numbers], ([a, b]) => fisherTest(a, b))
const chiTestRow = row([table, table], ([actual, expected]) => chiTest(actual, expected))

/** How likely a value between two limits is. */
const likelihood = row([table, table, number, optional(number)], ([values, chances, from, given]) => {
  const { x, y } = pairsOf(values, chances)
  const to = given ?? from
  if (y.some(one => one < 0 || one > 1) || !isSameNumber(sum(y), 1)) return NUM
  return sum(y.filter((_, at) => x[at]! >= from && x[at]! <= to))
})

const squares = (apply: (x: number, y: number) => number): FunctionRow =>
  ofPairs(({ x, y }) => (x.length === 0 ? DIV0 : sum(x.map((one, at) => apply(one, y[at]!)))))

export const STATISTICS = {
  LARGE: placed(nthLargest),
  SMALL: placed(nthSmallest),
  RANK: rank(false),
  'RANK.EQ': rank(false),
  'RANK.AVG': rank(true),
  PERCENTILE: placed(percentile),
  'PERCENTILE.INC': placed(percentile),
  'PERCENTILE.EXC': placed(percentileExclusive),
  QUARTILE: quarter(percentile),
  'QUARTILE.INC': quarter(percentile),
  'QUARTILE.EXC': quarter(percentileExclusive),
  PERCENTRANK: percentRank(false),
  'PERCENTRANK.INC': percentRank(false),
  'PERCENTRANK.EXC': percentRank(true),
  MODE: ofNumbers(mode),
  'MODE.SNGL': ofNumbers(mode),
  'MODE.MULT': row([numbers, rest(numbers)], ([first, more]) => {
    const found = modes([first, ...more].flat())
    return found.length === 0 ? NA : new Matrix(found.map(one => [one]))
  }),
  FREQUENCY: row([numbers, numbers], ([all, borders]) => frequency(all, borders), { takesArrays: true }),

  STDEV: ofNumbers(sampleDeviation),
  'STDEV.S': ofNumbers(sampleDeviation),
  STDEVA: ofNumbers(sampleDeviation, numbersOfAll),
  STDEVP: ofNumbers(deviation),
  'STDEV.P': ofNumbers(deviation),
  STDEVPA: ofNumbers(deviation, numbersOfAll),
  VAR: ofNumbers(sampleVariance),
  'VAR.S': ofNumbers(sampleVariance),
  VARA: ofNumbers(sampleVariance, numbersOfAll),
  VARP: ofNumbers(variance),
  'VAR.P': ofNumbers(variance),
  VARPA: ofNumbers(variance, numbersOfAll),
  DEVSQ: ofNumbers(all => (all.length === 0 ? NUM : sumOfSquares(all))),
  AVEDEV: ofNumbers(all => (all.length === 0 ? NUM : sum(all.map(one => Math.abs(one - sum(all) / all.length))) / all.length)),
  GEOMEAN: ofNumbers(all => (all.length === 0 || all.some(one => one <= 0) ? NUM : Math.exp(sum(all.map(Math.log)) / all.length))),
  HARMEAN: ofNumbers(all => (all.length === 0 || all.some(one => one <= 0) ? NUM : all.length / sum(all.map(one => 1 / one)))),
  TRIMMEAN: row([numbers, number], ([all, part]) => trimmedMean(all, part)),
  SKEW: ofNumbers(skew),
  'SKEW.P': ofNumbers(skewOfAll),
  KURT: ofNumbers(kurtosis),

  SUMXMY2: squares((x, y) => (x - y) ** 2),
  SUMX2MY2: squares((x, y) => x * x - y * y),
  SUMX2PY2: squares((x, y) => x * x + y * y),
  CORREL: correlationRow,
  PEARSON: correlationRow,
  COVAR: covariance(0),
  'COVARIANCE.P': covariance(0),
  'COVARIANCE.S': covariance(1),
  PROB: likelihood,
  ZTEST: zTest,
  'Z.TEST': zTest,
  TTEST: tTest,
  'T.TEST': tTest,
  FTEST: fTest,
  'F.TEST': fTest,
  CHITEST: chiTestRow,
  'CHISQ.TEST': chiTestRow,
}
