// Distributions: how likely a value is, what lies below it, and below which value a part lies.

import { DIV0, NUM } from '../values'
import { number, truth, whole, within } from './kinds'
import { combinations } from './numbers'
import { optional, row } from './row'
import { between } from './solve'
import {
  betaPart,
  errorComplement,
  errorFunction,
  gamma,
  gammaParts,
  logBeta,
  logGamma,
  normalAt,
  normalBelow,
  normalDensity,
} from './special-numbers'

/**
 * The smallest positive double as lower bound leaves out 0 and nothing above it.
 */
const above0 = within(number, Number.MIN_VALUE)
const natural = within(whole, 0)
const fromOne = within(whole, 1)
/** A part of all. */
const part = within(number, 0, 1)
/**
 * `1 - 2 ** -53` is the largest double below 1, so both ends are left out. At 0 and 1 an inverse
 * such as that of the normal curve would lie at infinity.
 */
const innerPart = within(number, Number.MIN_VALUE, 1 - 2 ** -53)

/** Where a growing function reaches `wanted`, from `low` on. */
function reached(wanted: number, low: number, below: (value: number) => number): number {
  // The callers here pass 0 as `low`, so the search begins with 1.
  let high = Math.max(1, low + 1)
  // The distance doubles until `wanted` lies below `high`: for a place at 5, `high` goes 1, 2, 4,
  // 8. The bound of 1e300 ends the loop where rounding keeps `below` from getting to `wanted`.
  while (below(high) < wanted && high < 1e300) high = low + (high - low) * 2
  // The difference is negative before the place looked for and positive after it, so `between` can
  // close in on where it is 0. This holds only for a `below` that grows; callers with a falling
  // function turn its sign.
  return between(low, high, value => below(value) - wanted)
}

/** How many of the trials succeed. */
function binomial(count: number, trials: number, chance: number): number {
  if (count < 0 || count > trials) return 0
  // With a chance of 0 or 1 just one count can occur, 0 or all trials. The logarithms further down
  // would give 0 times infinity here, which is NaN.
  if (chance === 0 || chance === 1) return Number(count === trials * chance)
  const ways = combinations(trials, count)
  // As long as the number of ways is an exact integer, the plain product is the most exact: 2 of 4
  // at 0.5 gives 6 * 0.25 * 0.25 = 0.375.
  if (ways < Number.MAX_SAFE_INTEGER) return ways * chance ** count * (1 - chance) ** (trials - count)
  // For many trials the ways overflow while the powers sink to 0. Sums of logarithms stay finite,
  // with `logGamma(n + 1)` standing for the logarithm of n factorial.
  const logWays = logGamma(trials + 1) - logGamma(count + 1) - logGamma(trials - count + 1)
  // `log1p(-chance)` keeps the digits of a tiny chance, which `1 - chance` would round away.
  return Math.exp(logWays + count * Math.log(chance) + (trials - count) * Math.log1p(-chance))
}

/** Up to so many of them. */
function binomialBelow(count: number, trials: number, chance: number): number {
  // The sum of all counts is one incomplete beta function, so the work does not grow with `count`.
  // One trial at 0.3 with count 0 gives `betaPart(0.7, 1, 1)`, which is 0.7. The guards before it
  // keep both shapes above 0.
  return count < 0 ? 0 : count >= trials ? 1 : betaPart(1 - chance, trials - count, count + 1)
}

/** The first count up to which so much lies. */
function binomialAt(wanted: number, trials: number, chance: number): number {
  // The answer always lies from `low` to `high`, since up to `trials` everything is covered.
  // Halving needs about 30 steps for a thousand million trials.
  let [low, high] = [0, trials]
  while (low < high) {
    const middle = Math.floor((low + high) / 2)
    // The small allowance keeps a sum that rounding left a hair under `wanted` from pushing the
    // answer one count too far.
    if (binomialBelow(middle, trials, chance) >= wanted * (1 - 1e-15)) high = middle
    else low = middle + 1
  }
  return low
}

/**
 * In logarithms neither the power nor the factorial overflows. An average of 0 stands apart
 * because 0 times the logarithm of 0 is NaN; all weight is then on count 0.
 */
const poisson = (count: number, average: number): number =>
  average === 0 ? Number(count === 0) : Math.exp(count * Math.log(average) - average - logGamma(count + 1))

/** `drawn` of all, of which `good` are marked: how many of these are among them. */
function hypergeometric(count: number, drawn: number, good: number, all: number): number {
  // There is a least count too: with 8 of 10 marked and 5 drawn, at most 2 are unmarked, so at
  // least 3 are marked.
  if (count < Math.max(0, drawn - all + good) || count > Math.min(drawn, good)) return 0
  const logWays = (of: number, chosen: number): number => logGamma(of + 1) - logGamma(chosen + 1) - logGamma(of - chosen + 1)
  const ways = [combinations(good, count), combinations(all - good, drawn - count), combinations(all, drawn)] as const
  // All three numbers must be exact for this. One marked among 2 drawn, with 2 of 4 marked, gives
  // 2 * 2 / 6, about 0.667.
  if (ways.every(one => one < Number.MAX_SAFE_INTEGER)) return (ways[0] * ways[1]) / ways[2]
  // The division becomes a subtraction of logarithms, so huge numbers of ways cancel before `exp`
  // is taken.
  return Math.exp(logWays(good, count) + logWays(all - good, drawn - count) - logWays(all, drawn))
}

/** Up to so many. Counts are added up away from the most likely one, until nothing more comes. */
function hypergeometricBelow(count: number, drawn: number, good: number, all: number): number {
  // The right side is where the most likely count lies. Below it the terms shrink downwards, from
  // it on they shrink upwards, so the walk always goes the way that ends soon. With 5 drawn, 5
  // good and 10 in all it is 3: count 2 adds 2, 1, 0, while count 3 adds 4 and 5 and takes them
  // from 1.
  const isBelow = count < ((drawn + 1) * (good + 1)) / (all + 2)
  let total = 0
  // Upwards the sum begins one later, because `count` itself belongs to what lies below.
  for (let one = isBelow ? count : count + 1; ; one += isBelow ? -1 : 1) {
    const part = hypergeometric(one, drawn, good, all)
    total += part
    // A term this small no longer changes a double. Counts that cannot occur give 0, which also
    // ends the loop, even when the total is still 0.
    if (part <= total * 1e-17) return isBelow ? total : 1 - total
  }
}

/**
 * Chi-squared is a gamma distribution of shape `freedom / 2` and scale 2, hence the halved value.
 * Taking `above` directly keeps small tails exact, where 1 minus `below` would lose them.
 */
const chiAbove = (value: number, freedom: number): number => gammaParts(freedom / 2, value / 2).above
const chiBelow = (value: number, freedom: number): number => gammaParts(freedom / 2, value / 2).below
/**
 * Here the value goes in whole, because `gammaDensity` divides by the scale itself.
 */
const chiDensity = (value: number, freedom: number): number => gammaDensity(value, freedom / 2, 2)

function gammaDensity(value: number, shape: number, scale: number): number {
  // At 0 the logarithm is infinite, so the limit is given by shape: with 2 degrees of freedom the
  // shape is 1 and the density 1 / 2.
  if (value === 0) return shape < 1 ? Infinity : shape === 1 ? 1 / scale : 0
  // The last division by `scale` is needed because the rest is a density per unit of `value /
  // scale`.
  return Math.exp((shape - 1) * Math.log(value / scale) - value / scale - logGamma(shape)) / scale
}

/** On one side. */
export function studentAbove(value: number, freedom: number): number {
  // The beta part covers both tails, since the square drops the sign, so half of it is one tail.
  // Value 1 with freedom 1 gives 0.5 / 2 = 0.25.
  const tail = betaPart(freedom / (freedom + value * value), freedom / 2, 0.5) / 2
  // For a negative value the tail found lies on the left, and what is above is the rest: -1 with
  // freedom 1 gives 0.75.
  return value >= 0 ? tail : 1 - tail
}

function studentDensity(value: number, freedom: number): number {
  return Math.exp(-((freedom + 1) / 2) * Math.log1p((value * value) / freedom) - logBeta(freedom / 2, 0.5)) / Math.sqrt(freedom)
}

/** Above which this part lies, on one side. */
function studentAt(tail: number, freedom: number): number {
  // The curve is symmetric, so a larger part is looked up on the other side. This calls itself
  // once at most, as `1 - tail` is below 0.5.
  if (tail > 0.5) return -studentAt(1 - tail, freedom)
  // `studentAbove` falls as the value grows, and `reached` wants a growing function, so both sides
  // change sign.
  return tail === 0.5 ? 0 : reached(-tail, 0, value => -studentAbove(value, freedom))
}

export function fisherAbove(value: number, first: number, second: number): number {
  // At value 0 the first argument is 1 and everything lies above. It falls towards 0 as the value
  // grows.
  return betaPart(second / (second + first * value), second / 2, first / 2)
}

function fisherDensity(value: number, first: number, second: number): number {
  // The power of the value is `first / 2 - 1`, so at 0 it is negative, 0 or positive for `first`
  // below, at or above 2.
  if (value === 0) return first < 2 ? Infinity : first === 2 ? 1 : 0
  const ratio = first / second
  return Math.exp(
    (first / 2) * Math.log(ratio) +
      (first / 2 - 1) * Math.log(value) -
      ((first + second) / 2) * Math.log1p(ratio * value) -
      logBeta(first / 2, second / 2),
  )
}

/**
 * The signs are turned for the same reason as in `studentAt`. A tail of 0 would lie at infinity,
 * so callers answer that case before.
 */
const fisherAt = (tail: number, first: number, second: number): number => reached(-tail, 0, value => -fisherAbove(value, first, second))

function betaDensity(value: number, a: number, b: number): number {
  if (value === 0 || value === 1) {
    // At each end only one shape decides, `a` at 0 and `b` at 1. If that shape is 1, the density
    // there equals the other shape.
    const power = value === 0 ? a : b
    return power < 1 ? Infinity : power === 1 ? (value === 0 ? b : a) : 0
  }
  return Math.exp((a - 1) * Math.log(value) + (b - 1) * Math.log1p(-value) - logBeta(a, b))
}

const beta = row([number, above0, above0, truth, optional(number, 0), optional(number, 1)], ([value, a, b, isBelow, from, to]) => {
  // Equal bounds are refused because the width is divided by next.
  if (value < from || value > to || from === to) return NUM
  const at = (value - from) / (to - from)
  // Stretching 0 to 1 over a wider range flattens the curve, so the density is divided by the
  // width; the part below stays as it is. With both shapes 1 from 1 to 3, the density is 0.5.
  return isBelow ? betaPart(at, a, b) : betaDensity(at, a, b) / (to - from)
})
/**
 * Both ends are known here, so `between` works on 0 to 1 without `reached`, and the result is
 * stretched to the bounds afterwards.
 */
const betaInverse = row([innerPart, above0, above0, optional(number, 0), optional(number, 1)], ([wanted, a, b, from, to]) =>
  to <= from ? NUM : from + (to - from) * between(0, 1, value => betaPart(value, a, b) - wanted),
)

const binomialRow = row([natural, natural, part, truth], ([count, trials, chance, isBelow]) =>
  count > trials ? NUM : isBelow ? binomialBelow(count, trials, chance) : binomial(count, trials, chance),
)
const binomialInverse = row([natural, part, part], ([trials, chance, wanted]) => binomialAt(wanted, trials, chance))
/**
 * `expm1` keeps small results: for a product of 1e-20, `1 - exp` would give 0.
 */
const exponential = row([within(number, 0), above0, truth], ([value, rate, isBelow]) =>
  isBelow ? -Math.expm1(-rate * value) : rate * Math.exp(-rate * value),
)
const gammaRow = row([within(number, 0), above0, above0, truth], ([value, shape, scale, isBelow]) =>
  isBelow ? gammaParts(shape, value / scale).below : gammaDensity(value, shape, scale),
)
/**
 * Unlike `innerPart` this range takes in 0, which is answered directly. The search runs at scale
 * 1, and its result is multiplied by the scale.
 */
const gammaInverse = row([within(number, 0, 1 - 2 ** -53), above0, above0], ([wanted, shape, scale]) =>
  wanted === 0 ? 0 : scale * reached(wanted, 0, value => gammaParts(shape, value).below),
)
const weibull = row([within(number, 0), above0, above0, truth], ([value, shape, scale, isBelow]) => {
  const power = (value / scale) ** shape
  return isBelow ? -Math.expm1(-power) : (shape / scale) * (value / scale) ** (shape - 1) * Math.exp(-power)
})
/**
 * Up to `count` events happen exactly when the gamma value of shape `count + 1` lies above the
 * average. Count 0 with average 2 gives exp(-2).
 */
const poissonRow = row([natural, within(number, 0), truth], ([count, average, isBelow]) =>
  isBelow ? (average === 0 ? 1 : gammaParts(count + 1, average).above) : poisson(count, average),
)
const normal = row([number, number, above0, truth], ([value, middle, deviation, isBelow]) =>
  isBelow ? normalBelow((value - middle) / deviation) : normalDensity((value - middle) / deviation) / deviation,
)
const normalInverse = row([innerPart, number, above0], ([wanted, middle, deviation]) => middle + deviation * normalAt(wanted))
const standardInverse = row([innerPart], ([wanted]) => normalAt(wanted))
const logNormalInverse = row([innerPart, number, above0], ([wanted, middle, deviation]) => Math.exp(middle + deviation * normalAt(wanted)))
const chiTail = row([within(number, 0), fromOne], ([value, freedom]) => chiAbove(value, freedom))
/**
 * No finite value has a tail of 0, so that is an error and not a search up to the limit.
 */
const chiTailInverse = row([part, fromOne], ([tail, freedom]) => (tail === 0 ? NUM : reached(-tail, 0, value => -chiAbove(value, freedom))))
const fisherTail = row([within(number, 0), fromOne, fromOne], ([value, first, second]) => fisherAbove(value, first, second))
const fisherTailInverse = row([part, fromOne, fromOne], ([tail, first, second]) => (tail === 0 ? NUM : fisherAt(tail, first, second)))
/**
 * Both tails together are given, so each has half. That is at most 0.5, and `studentAt` needs no
 * turning.
 */
const studentBothInverse = row([within(number, Number.MIN_VALUE, 1), fromOne], ([tails, freedom]) => studentAt(tails / 2, freedom))

/** How far the mean may be off. */
const confidence = row(
  [innerPart, above0, fromOne],
  ([doubt, deviation, count]) => (normalAt(1 - doubt / 2) * deviation) / Math.sqrt(count),
)

/**
 * Old and new names share one row where their arguments agree; old names without the last argument
 * have their own. `T.DIST` takes the part below as the tail above `-value`, which keeps small left
 * tails exact. `BINOM.DIST.RANGE` subtracts what lies below `from - 1`, so both ends count, and
 * without `to` it is the chance of `from` alone.
 */
export const DISTRIBUTIONS = {
  'NORM.DIST': normal,
  NORMDIST: normal,
  'NORM.INV': normalInverse,
  NORMINV: normalInverse,
  'NORM.S.DIST': row([number, truth], ([value, isBelow]) => (isBelow ? normalBelow(value) : normalDensity(value))),
  NORMSDIST: row([number], ([value]) => normalBelow(value)),
  'NORM.S.INV': standardInverse,
  NORMSINV: standardInverse,
  PHI: row([number], ([value]) => normalDensity(value)),
  GAUSS: row([number], ([value]) => errorFunction(value / Math.SQRT2) / 2),
  'LOGNORM.DIST': row([above0, number, above0, truth], ([value, middle, deviation, isBelow]) => {
    const at = (Math.log(value) - middle) / deviation
    // The density is for the logarithm, so it is divided by `value * deviation`, which turns it
    // into one per unit of `value`.
    return isBelow ? normalBelow(at) : normalDensity(at) / (value * deviation)
  }),
  LOGNORMDIST: row([above0, number, above0], ([value, middle, deviation]) => normalBelow((Math.log(value) - middle) / deviation)),
  'LOGNORM.INV': logNormalInverse,
  LOGINV: logNormalInverse,

  'T.DIST': row([number, fromOne, truth], ([value, freedom, isBelow]) =>
    isBelow ? studentAbove(-value, freedom) : studentDensity(value, freedom),
  ),
  'T.DIST.RT': row([number, fromOne], ([value, freedom]) => studentAbove(value, freedom)),
  'T.DIST.2T': row([within(number, 0), fromOne], ([value, freedom]) => 2 * studentAbove(value, freedom)),
  TDIST: row([within(number, 0), fromOne, within(whole, 1, 2)], ([value, freedom, tails]) => tails * studentAbove(value, freedom)),
  'T.INV': row([innerPart, fromOne], ([wanted, freedom]) => -studentAt(wanted, freedom)),
  'T.INV.2T': studentBothInverse,
  TINV: studentBothInverse,

  'F.DIST': row([within(number, 0), fromOne, fromOne, truth], ([value, first, second, isBelow]) =>
    isBelow ? betaPart((first * value) / (second + first * value), first / 2, second / 2) : fisherDensity(value, first, second),
  ),
  'F.DIST.RT': fisherTail,
  FDIST: fisherTail,
  'F.INV': row([part, fromOne, fromOne], ([wanted, first, second]) => (wanted === 1 ? NUM : fisherAt(1 - wanted, first, second))),
  'F.INV.RT': fisherTailInverse,
  FINV: fisherTailInverse,

  'CHISQ.DIST': row([within(number, 0), fromOne, truth], ([value, freedom, isBelow]) =>
    isBelow ? chiBelow(value, freedom) : chiDensity(value, freedom),
  ),
  'CHISQ.DIST.RT': chiTail,
  CHIDIST: chiTail,
  'CHISQ.INV': row([part, fromOne], ([wanted, freedom]) => (wanted === 1 ? NUM : reached(wanted, 0, value => chiBelow(value, freedom)))),
  'CHISQ.INV.RT': chiTailInverse,
  CHIINV: chiTailInverse,

  'BETA.DIST': beta,
  BETADIST: row([number, above0, above0, optional(number, 0), optional(number, 1)], ([value, a, b, from, to]) =>
    value < from || value > to || from === to ? NUM : betaPart((value - from) / (to - from), a, b),
  ),
  'BETA.INV': betaInverse,
  BETAINV: betaInverse,
  'GAMMA.DIST': gammaRow,
  GAMMADIST: gammaRow,
  'GAMMA.INV': gammaInverse,
  GAMMAINV: gammaInverse,
  'WEIBULL.DIST': weibull,
  WEIBULL: weibull,
  'EXPON.DIST': exponential,
  EXPONDIST: exponential,

  'BINOM.DIST': binomialRow,
  BINOMDIST: binomialRow,
  'BINOM.INV': binomialInverse,
  CRITBINOM: binomialInverse,
  'BINOM.DIST.RANGE': row([natural, part, natural, optional(natural)], ([trials, chance, from, to = from]) =>
    from > trials || to < from || to > trials ? NUM : binomialBelow(to, trials, chance) - binomialBelow(from - 1, trials, chance),
  ),
  'NEGBINOM.DIST': row([natural, fromOne, part, truth], ([failures, successes, chance, isBelow]) =>
    isBelow
      ? betaPart(chance, successes, failures + 1)
      : combinations(failures + successes - 1, failures) * chance ** successes * (1 - chance) ** failures,
  ),
  NEGBINOMDIST: row(
    [natural, fromOne, part],
    ([failures, successes, chance]) => combinations(failures + successes - 1, failures) * chance ** successes * (1 - chance) ** failures,
  ),
  'HYPGEOM.DIST': row([natural, natural, natural, natural, truth], ([count, drawn, good, all, isBelow]) => {
    // A count below the least possible one is no error: it gets as far as `hypergeometric` and has
    // chance 0.
    if (count > Math.min(drawn, good) || drawn > all || good > all) return NUM
    return isBelow ? hypergeometricBelow(count, drawn, good, all) : hypergeometric(count, drawn, good, all)
  }),
  HYPGEOMDIST: row([natural, natural, natural, natural], ([count, drawn, good, all]) =>
    count > Math.min(drawn, good) || drawn > all || good > all ? NUM : hypergeometric(count, drawn, good, all),
  ),
  'POISSON.DIST': poissonRow,
  POISSON: poissonRow,

  GAMMA: row([number], ([value]) => (value <= 0 && Number.isInteger(value) ? NUM : gamma(value))),
  GAMMALN: row([above0], ([value]) => logGamma(value)),
  'GAMMALN.PRECISE': row([above0], ([value]) => logGamma(value)),
  ERF: row([number, optional(number)], ([from, to]) => (to === undefined ? errorFunction(from) : errorFunction(to) - errorFunction(from))),
  'ERF.PRECISE': row([number], ([value]) => errorFunction(value)),
  ERFC: row([number], ([value]) => errorComplement(value)),
  'ERFC.PRECISE': row([number], ([value]) => errorComplement(value)),
  FISHER: row([number], ([value]) => (Math.abs(value) >= 1 ? NUM : Math.atanh(value))),
  FISHERINV: row([number], ([value]) => Math.tanh(value)),
  STANDARDIZE: row([number, number, above0], ([value, middle, deviation]) => (value - middle) / deviation),
  CONFIDENCE: confidence,
  'CONFIDENCE.NORM': confidence,
  'CONFIDENCE.T': row([innerPart, above0, fromOne], ([doubt, deviation, count]) =>
    count === 1 ? DIV0 : (studentAt(doubt / 2, count - 1) * deviation) / Math.sqrt(count),
  ),
}
