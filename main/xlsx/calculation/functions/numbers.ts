// Functions of single numbers: rounding, powers, angles, whole numbers.

import { DIV0, NUM, VALUE, type Scalar, type Value } from '../values'
import { generated } from './arrays'
import { number, numbers, rows, text, whole, within } from './kinds'
import { fifteenDigits } from './order'
import { omittable, optional, rest, row, type FunctionRow } from './row'
import { sum } from './summaries'

/** What only binary fractions have behind their last digit must neither lift a number over a border nor keep it below. */
const up = (value: number): number => Math.ceil(fifteenDigits(value))
const down = (value: number): number => Math.floor(fifteenDigits(value))
/** Halves go away from zero. */
const toNearest = (size: number): number => Math.round(fifteenDigits(size))

/** `round` is given the number without its sign. */
export function rounded(value: number, places: number, round: (size: number) => number): number {
  const scale = 10 ** Math.abs(places)
  const size = Math.abs(value)
  const scaled = places < 0 ? size / scale : size * scale
  // Nothing is left to round, or nothing would be left.
  if (!Number.isFinite(scaled)) return places < 0 ? 0 : value
  return Math.sign(value) * (places < 0 ? round(scaled) * scale : round(scaled) / scale)
}

function rounding(round: (size: number) => number, kind = number): FunctionRow {
  return row([kind, optional(whole, 0)], ([value, places]) => rounded(value, places, round))
}

const ofNumber = (apply: (value: number) => Scalar): FunctionRow => row([number], ([value]) => apply(value))
const ofTwo = (apply: (first: number, second: number) => Scalar): FunctionRow => row([number, number], ([a, b]) => apply(a, b))

/** To a multiple of `step`, whose sign tells the direction. */
function stepped(value: number, step: number, round: (count: number) => number): number {
  return step === 0 ? 0 : fifteenDigits(round(value / step) * step)
}

const ceiling = row([number, optional(number, 1)], ([value, step]) => (value > 0 && step < 0 ? NUM : stepped(value, step, up)))
const floor = row([number, optional(number, 1)], ([value, step]) => {
  if (value > 0 && step < 0) return NUM
  return step === 0 && value !== 0 ? DIV0 : stepped(value, step, down)
})
const ceilingUp = row([number, omittable(number, 1)], ([value, step]) => stepped(value, Math.abs(step), up))

export function power(base: number, exponent: number): Scalar {
  if (base === 0 && exponent <= 0) return exponent === 0 ? NUM : DIV0
  return base ** exponent
}

export function remainder(value: number, divisor: number): Scalar {
  if (divisor === 0) return DIV0
  const left = value - divisor * down(value / divisor)
  return Math.abs(left) < Math.abs(value) * 1e-15 ? 0 : left
}

function factorial(value: number, step = 1): number {
  let result = 1
  for (let factor = Math.trunc(value); factor > 1 && result < Infinity; factor -= step) result *= factor
  return result
}

/** In how many ways some of them can be chosen. */
export function combinations(all: number, chosen: number): number {
  const few = Math.min(chosen, all - chosen)
  let result = 1
  for (let at = 1; at <= few && result < Infinity; at++) result = (result * (all - few + at)) / at
  return result < Number.MAX_SAFE_INTEGER ? Math.round(result) : result
}

function arrangements(all: number, chosen: number): number {
  let result = 1
  for (let at = 0; at < chosen && result < Infinity; at++) result *= all - at
  return result
}

const natural = within(whole, 0)

function commonDivisor(a: number, b: number): number {
  return b === 0 ? a : commonDivisor(b, a % b)
}

function wholeNumbers(apply: (all: readonly number[]) => Scalar): FunctionRow {
  return row([rest(numbers)], ([lists]) => {
    const all = lists.flat().map(Math.trunc)
    return all.some(one => one < 0) ? NUM : apply(all)
  })
}

const ROMAN_DIGITS = 'MDCLXVI'
const ROMAN_VALUES = [1000, 500, 100, 50, 10, 5, 1]

/** Each form may take away from digits that are one further above: 499 is CDXCIX, LDVLIV, XDIX, VDIV and ID. */
function roman(value: number, form: number): string {
  let [left, result] = [value, '']
  for (let at = 0; at < ROMAN_DIGITS.length; at += 2) {
    const digit = Math.floor(left / ROMAN_VALUES[at]!)
    if (digit % 5 === 4) {
      const above = digit === 4 ? at - 1 : at - 2
      let less = at
      while (less < at + form && ROMAN_VALUES[above]! - ROMAN_VALUES[less + 1]! <= left) less++
      result += ROMAN_DIGITS[less]! + ROMAN_DIGITS[above]!
      left += ROMAN_VALUES[less]! - ROMAN_VALUES[above]!
    } else {
      result += (digit > 4 ? ROMAN_DIGITS[at - 1]! : '') + ROMAN_DIGITS[at]!.repeat(digit % 5)
      left %= ROMAN_VALUES[at]!
    }
  }
  return result
}

function arabic(written: string): Scalar {
  const letters = written.trim().toUpperCase()
  const isNegative = letters.startsWith('-')
  const digits = Array.from(letters.slice(isNegative ? 1 : 0), letter => ROMAN_VALUES[ROMAN_DIGITS.indexOf(letter)])
  if (digits.includes(undefined)) return VALUE
  const value = sum(digits.map((digit, at) => (digit! < (digits[at + 1] ?? 0) ? -digit! : digit!)))
  return isNegative ? -value : value
}

function random(least: number, most: number): Scalar {
  const [first, last] = [Math.ceil(least), Math.floor(most)]
  return first > last ? NUM : first + Math.floor(Math.random() * (last - first + 1))
}

const radix = within(whole, 2, 36)

export const NUMBERS = {
  ABS: ofNumber(Math.abs),
  SIGN: ofNumber(Math.sign),
  INT: ofNumber(down),
  ROUND: rounding(toNearest),
  ROUNDUP: rounding(up),
  ROUNDDOWN: rounding(down),
  TRUNC: rounding(down),
  CEILING: ceiling,
  FLOOR: floor,
  'CEILING.MATH': row([number, omittable(number, 1), optional(number, 0)], ([value, step, mode]) =>
    value < 0 && mode !== 0 ? -stepped(-value, Math.abs(step), up) : stepped(value, Math.abs(step), up),
  ),
  'FLOOR.MATH': row([number, omittable(number, 1), optional(number, 0)], ([value, step, mode]) =>
    value < 0 && mode !== 0 ? -stepped(-value, Math.abs(step), down) : stepped(value, Math.abs(step), down),
  ),
  'CEILING.PRECISE': ceilingUp,
  'ISO.CEILING': ceilingUp,
  'FLOOR.PRECISE': row([number, omittable(number, 1)], ([value, step]) => stepped(value, Math.abs(step), down)),
  MROUND: ofTwo((value, step) => (value * step < 0 ? NUM : stepped(value, step, toNearest))),
  EVEN: ofNumber(value => Math.sign(value) * up(Math.abs(value) / 2) * 2),
  ODD: ofNumber(value => (value < 0 ? -1 : 1) * (Math.max(1, up((Math.abs(value) + 1) / 2)) * 2 - 1)),
  MOD: ofTwo(remainder),
  QUOTIENT: ofTwo((value, divisor) => (divisor === 0 ? DIV0 : Math.trunc(fifteenDigits(value / divisor)))),

  SQRT: ofNumber(Math.sqrt),
  SQRTPI: ofNumber(value => Math.sqrt(value * Math.PI)),
  POWER: ofTwo(power),
  EXP: ofNumber(Math.exp),
  LN: ofNumber(value => (value > 0 ? Math.log(value) : NUM)),
  LOG10: ofNumber(value => (value > 0 ? Math.log10(value) : NUM)),
  LOG: row([number, optional(number, 10)], ([value, base]) => {
    if (value <= 0 || base <= 0) return NUM
    if (base === 1) return DIV0
    return base === 10 ? Math.log10(value) : base === 2 ? Math.log2(value) : Math.log(value) / Math.log(base)
  }),
  PI: row([], () => Math.PI),

  SIN: ofNumber(Math.sin),
  COS: ofNumber(Math.cos),
  TAN: ofNumber(Math.tan),
  COT: ofNumber(value => (value === 0 ? DIV0 : 1 / Math.tan(value))),
  SEC: ofNumber(value => 1 / Math.cos(value)),
  CSC: ofNumber(value => (value === 0 ? DIV0 : 1 / Math.sin(value))),
  ASIN: ofNumber(Math.asin),
  ACOS: ofNumber(Math.acos),
  ATAN: ofNumber(Math.atan),
  ACOT: ofNumber(value => Math.PI / 2 - Math.atan(value)),
  ATAN2: ofTwo((x, y) => (x === 0 && y === 0 ? DIV0 : Math.atan2(y, x))),
  SINH: ofNumber(Math.sinh),
  COSH: ofNumber(Math.cosh),
  TANH: ofNumber(Math.tanh),
  COTH: ofNumber(value => (value === 0 ? DIV0 : 1 / Math.tanh(value))),
  SECH: ofNumber(value => 1 / Math.cosh(value)),
  CSCH: ofNumber(value => (value === 0 ? DIV0 : 1 / Math.sinh(value))),
  ASINH: ofNumber(Math.asinh),
  ACOSH: ofNumber(Math.acosh),
  ATANH: ofNumber(Math.atanh),
  ACOTH: ofNumber(value => Math.atanh(1 / value)),
  RADIANS: ofNumber(value => (value / 180) * Math.PI),
  DEGREES: ofNumber(value => (value / Math.PI) * 180),

  FACT: row([natural], ([value]) => factorial(value)),
  FACTDOUBLE: row([within(whole, -1)], ([value]) => factorial(value, 2)),
  COMBIN: row([natural, natural], ([all, chosen]) => (chosen > all ? NUM : combinations(all, chosen))),
  COMBINA: row([natural, natural], ([all, chosen]) =>
    chosen > 0 && all === 0 ? NUM : combinations(Math.max(0, all + chosen - 1), chosen),
  ),
  PERMUT: row([natural, natural], ([all, chosen]) => (chosen > all ? NUM : arrangements(all, chosen))),
  PERMUTATIONA: row([natural, natural], ([all, chosen]) => all ** chosen),
  GCD: wholeNumbers(all => all.reduce(commonDivisor, 0)),
  LCM: wholeNumbers(all => (all.includes(0) ? 0 : all.reduce((result, one) => (result / commonDivisor(result, one)) * one, 1))),
  MULTINOMIAL: wholeNumbers(all => {
    let [total, result] = [0, 1]
    for (const one of all) result *= combinations((total += one), one)
    return result
  }),
  SERIESSUM: row([number, number, number, rows], ([value, first, step, factors]) =>
    sum(factors.flat().map((factor, at) => Number(factor) * value ** (first + at * step))),
  ),

  RAND: row([], () => Math.random(), { isVolatile: true }),
  RANDBETWEEN: row([number, number], ([least, most]) => random(least, most), { isVolatile: true }),
  RANDARRAY: row(
    [omittable(within(whole, 1), 1), omittable(within(whole, 1), 1), omittable(number, 0), omittable(number, 1), optional(number, 0)],
    ([height, width, least, most, isWhole]): Value => {
      if (least > most) return VALUE
      const one = (): Scalar => (isWhole ? random(least, most) : least + Math.random() * (most - least))
      return generated(height, width, one)
    },
    { isVolatile: true },
  ),

  ROMAN: row([within(whole, 0, 3999, VALUE), optional(within(whole, 0, 4, VALUE), 0)], ([value, form]) => roman(value, form)),
  ARABIC: row([text], ([written]) => arabic(written)),
  BASE: row([within(whole, 0, 2 ** 53), radix, optional(within(whole, 0, 255), 0)], ([value, base, digits]) =>
    value.toString(base).toUpperCase().padStart(digits, '0'),
  ),
  DECIMAL: row([text, radix], ([written, base]) => {
    const digits = written.trim().replace(base === 16 ? /^0?x|h$/i : base === 2 ? /b$/i : /^$/, '')
    const values = Array.from(digits, digit => Number.parseInt(digit, 36))
    return values.some(value => !(value < base)) ? NUM : values.reduce((total, value) => total * base + value, 0)
  }),
}
