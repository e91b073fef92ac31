// The line that comes closest to the points of a series, and its formula.

import type { ChartTrendLine } from '../model'
import { fmtDataLabel, fmtNum } from './numbers'

export interface Point {
  x: number
  y: number
}

interface Trend {
  /** Without any where there are too few to tell. */
  points: Point[]
  /** What the chart writes beside it. */
  formulas: string[]
}

/**
 * The number of stretches a curve is divided into, so it has one point more than this.
 */
const SAMPLES = 48
const HIGHEST_ORDER = 6
/**
 * The index is the power, so the list has to reach as far as `HIGHEST_ORDER`.
 */
const POWERS = ['', 'x', 'x²', 'x³', 'x⁴', 'x⁵', 'x⁶']
const FEW_DECIMALS = 4

export function trendOf(line: ChartTrendLine, points: readonly Point[]): Trend {
  const { kind, order, forward, backward } = line
  if (kind === 'movingAvg') {
    // Each average stands at the x of the last point in its window. With an order of 3, the first
    // one stands at the third point and covers points one to three; fewer than three points give
    // an empty line.
    const average = points
      .slice(order - 1)
      .map(({ x }, at) => ({ x, y: points.slice(at, at + order).reduce((sum, { y }) => sum + y, 0) / order }))
    return { points: average, formulas: [] }
  }
  const degree = kind === 'poly' ? Math.min(Math.max(order, 1), HIGHEST_ORDER) : 1
  // Exponential, power and logarithmic curves become straight lines once x, y or both are replaced
  // by their logarithms, so one linear fit serves them all.
  const [hasLogX, hasLogY] = [kind === 'log' || kind === 'power', kind === 'exp' || kind === 'power']
  const powersOf = (x: number): number[] => Array.from({ length: degree + 1 }, (_, power) => (hasLogX ? Math.log(x) : x) ** power)
  // Logarithms need numbers above 0; other points are left out of the fit and of the range drawn.
  const used = points.filter(({ x, y }) => (!hasLogX || x > 0) && (!hasLogY || y > 0))
  const values = used.map(({ y }) => (hasLogY ? Math.log(y) : y))
  const factors = leastSquares(
    used.map(({ x }) => powersOf(x)),
    values,
  )
  // From here on `used` holds at least as many points as there are factors, so the smallest and
  // largest x below exist.
  if (!factors) return { points: [], formulas: [] }
  const sumAt = (x: number): number => powersOf(x).reduce((total, power, at) => total + power * factors[at]!, 0)
  const [from, to] = [Math.min(...used.map(({ x }) => x)) - backward, Math.max(...used.map(({ x }) => x)) + forward]
  // Two points are enough for a straight line, while the other kinds are sampled.
  const count = kind === 'linear' ? 1 : SAMPLES
  return {
    points: Array.from({ length: count + 1 }, (_, at) => {
      const x = from + ((to - from) * at) / count
      // The fit gave the logarithm of y for these kinds, and `Math.exp` turns it back. The
      // closeness further down is measured on the logarithms instead.
      return { x, y: hasLogY ? Math.exp(sumAt(x)) : sumAt(x) }
    }),
    formulas: formulasOf(line, factors, () =>
      closeness(
        values,
        used.map(({ x }) => sumAt(x)),
      ),
    ),
  }
}

function formulasOf(
  { kind, formula, showsFormula, showsCloseness, format }: ChartTrendLine,
  factors: readonly number[],
  closenessOf: () => number,
): string[] {
  // A formula that the chart brings replaces both the computed formula and the R² line.
  if (formula !== undefined) return formula.split('\n')
  const written = (number: number): string => (format ? fmtDataLabel(number, format) : fmtNum(Number(number.toFixed(FEW_DECIMALS))))
  const [first, second] = factors as [number, number]
  const right = {
    // The fit was ln y = first + second · x, so the factor in front is e to the power of `first`.
    exp: () => `${written(Math.exp(first))}e^(${written(second)}x)`,
    power: () => `${written(Math.exp(first))}x^${written(second)}`,
    log: () => sumOf(factors, ['', 'ln(x)'], written),
    linear: () => sumOf(factors, POWERS, written),
    poly: () => sumOf(factors, POWERS, written),
    movingAvg: () => '',
  }[kind]
  return [...(showsFormula ? [`y = ${right()}`] : []), ...(showsCloseness ? [`R² = ${written(closenessOf())}`] : [])]
}

/** The highest power first, without those that count for nothing. */
function sumOf(factors: readonly number[], powers: readonly string[], written: (factor: number) => string): string {
  // Factors are compared as written text, so one that rounds to zero in the given format is
  // dropped too.
  const nothing = written(0)
  const terms = factors.map((factor, at) => ({ sign: factor < 0 ? '-' : '+', text: written(Math.abs(factor)), power: powers[at]! }))
  // The factors 1, 0 and -2 lose the middle term and are turned round, which reads as -2x² + 1.
  const [first, ...others] = terms.filter(({ text }) => text !== nothing).toReversed()
  if (!first) return nothing
  return (
    (first.sign === '-' ? '-' : '') + first.text + first.power + others.map(({ sign, text, power }) => ` ${sign} ${text}${power}`).join('')
  )
}

/** From 0 to 1: how much of the differences between the values the line explains. */
function closeness(values: readonly number[], found: readonly number[]): number {
  const mean = values.reduce((sum, value) => sum + value, 0) / values.length
  const squares = (others: (at: number) => number): number => values.reduce((sum, value, at) => sum + (value - others(at)) ** 2, 0)
  // The values 1, 2, 3 against 1.5, 2, 2.5 give 1 - 0.5 / 2 = 0.75. Where all values are equal the
  // divisor would be 0, and 1 takes its place.
  return 1 - squares(at => found[at]!) / (squares(() => mean) || 1)
}

/** The factors of each column that come closest to the values. Nothing where there are too few of them. */
function leastSquares(rows: readonly (readonly number[])[], values: readonly number[]): number[] | undefined {
  const size = rows[0]?.length ?? 0
  if (rows.length < size || size === 0) return undefined
  const sumOf = (product: (row: readonly number[], at: number) => number): number =>
    rows.reduce((sum, row, at) => sum + product(row, at), 0)
  // The normal equations: sums of products of the columns with each other, and as the last cell of
  // each row their products with the values.
  const matrix = Array.from({ length: size }, (_, i) => [
    ...Array.from({ length: size }, (__, j) => sumOf(row => row[i]! * row[j]!)),
    sumOf((row, at) => row[i]! * values[at]!),
  ])
  for (let column = 0; column < size; column++) {
    // The row with the largest entry in this column comes first, which keeps rounding errors small
    // and avoids dividing by a 0 where another row has more.
    const rest = matrix.slice(column).toSorted((a, b) => Math.abs(b[column]!) - Math.abs(a[column]!))
    matrix.splice(column, rest.length, ...rest)
    const pivot = matrix[column]!
    // No single answer exists, for example where all points share one x.
    if (Math.abs(pivot[column]!) < Number.EPSILON) return undefined
    // Clears the column in the rows above as well as below, so that only the diagonal is left at
    // the end and one division per row gives the factors.
    for (const [at, row] of matrix.entries()) {
      if (at === column) continue
      const factor = row[column]! / pivot[column]!
      for (let cell = column; cell <= size; cell++) row[cell]! -= factor * pivot[cell]!
    }
  }
  return matrix.map((row, at) => row[size]! / row[at]!)
}
