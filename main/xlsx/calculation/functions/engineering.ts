// Other systems of numbers, bits, complex numbers and Bessel functions.

import { DIV0, NUM, VALUE, type Scalar } from '../values'
import { besselI, besselJ, besselK, besselY } from './bessel'
import { cells, number, scalar, text, toText, whole, within } from './kinds'
import { optional, rest, row, type Context, type FunctionRow, type Kind } from './row'

/** Ten digits hold these; half of the numbers are below 0. */
const DIGITS = 10
/**
 * The keys make up the names of the functions, and the values are the bases they read and write.
 */
const RADIX: Record<string, number> = { BIN: 2, OCT: 8, DEC: 10, HEX: 16 }

/** Written digits as a number: with all ten, the first tells whether it is below 0. */
function readDigits(written: string, radix: number): number {
  const size = radix ** DIGITS
  // Base 36 knows every letter in either case, so the check against `radix` can come after. Signs
  // and points become NaN.
  const digits = Array.from(written.trim(), digit => Number.parseInt(digit, 36))
  // Written as "not less than", the test also catches NaN, which `digit >= radix` would let
  // through.
  if (digits.length > DIGITS || digits.some(digit => !(digit < radix))) throw NUM
  const value = digits.reduce((total, digit) => total * radix + digit, 0)
  // The upper half stands for numbers below 0: binary 1110011100 is 924, at least 512, and so 924
  // - 1024 = -100. Fewer than ten digits never get that far.
  return value >= size / 2 ? value - size : value
}

function writeDigits(value: number, radix: number, places: number | undefined): Scalar {
  const size = radix ** DIGITS
  // Binary holds -512 to 511, since `size` is 1024.
  if (value < -size / 2 || value >= size / 2) return NUM
  // A negative number moves to the upper half, so it has all ten digits: -100 becomes 924.
  const digits = (value < 0 ? value + size : value).toString(radix).toUpperCase()
  // `places` says nothing for a negative number, which is full already.
  if (value < 0 || places === undefined) return digits
  // Digits are never cut off: "FF" needs eight binary digits, so 4 places are an error.
  return places < digits.length || places > DIGITS ? NUM : digits.padStart(places, '0')
}

/** BIN2HEX and its eleven sisters. */
function conversions(): Record<string, FunctionRow> {
  const names = Object.keys(RADIX)
  return Object.fromEntries(
    names.flatMap(from =>
      names
        .filter(to => to !== from)
        .map(to => {
          // Only a decimal source is read as a number. For the others a cell with the number 101
          // means the digits 1, 0, 1, so it goes through its text.
          const read = (value: Scalar, context: Context): number =>
            from === 'DEC' ? whole.read(value, context) : readDigits(toText(value, context.writing), RADIX[from]!)
          // Decimal results take no places. `places` is then undefined, although the cast below
          // gives the row two kinds in either case.
          const kinds = [scalar, ...(to === 'DEC' ? [] : [optional(whole)])] as const
          return [
            `${from}2${to}`,
            row(kinds as readonly [typeof scalar, Kind<number | undefined>], ([value, places], context) => {
              const found = read(value, context)
              return to === 'DEC' ? found : writeDigits(found, RADIX[to]!, places)
            }),
          ]
        }),
    ),
  )
}

/**
 * Numbers below 2 ** 48 are exact as doubles, so the way to BigInt and back loses nothing.
 */
const MOST_BITS = 2 ** 48
const bits = within(whole, 0, MOST_BITS - 1)
/**
 * The bit operators of plain numbers cut to 32 bits, so BigInt does the work.
 */
const ofBits = (apply: (a: bigint, b: bigint) => bigint): FunctionRow => row([bits, bits], ([a, b]) => Number(apply(BigInt(a), BigInt(b))))
/**
 * `direction` is 1 to the left and -1 to the right, and negative places turn it round.
 */
const shifted = (direction: number): FunctionRow =>
  row([bits, within(whole, -53, 53)], ([value, places]) => {
    // Multiplying by a power of two is exact here, and rounding down drops the bits that fall out
    // on the right: 13 by two places is 3.25, so 3.
    const found = Math.floor(value * 2 ** (places * direction))
    return found >= MOST_BITS ? NUM : found
  })

/**
 * The unit is missing on plain numbers and on what the arithmetic below returns. The rows put it
 * back before they write.
 */
interface Complex {
  re: number
  im: number
  /** "i" or "j". */
  unit?: string
}

/**
 * Both halves may be missing. "3+4i" comes apart into the real part 3, the sign, the size 4 and
 * the unit.
 */
const COMPLEX = /^([-+]?(?:\d+\.?\d*|\.\d+)(?:e[-+]?\d+)?(?![ij\d]))?(?:([-+]?)((?:\d+\.?\d*|\.\d+)(?:e[-+]?\d+)?)?([ij]))?$/i

function readComplex(value: Scalar, context: Context): Complex {
  // A number is taken as it is, without the way through text.
  if (typeof value === 'number') return { re: value, im: 0 }
  if (typeof value === 'boolean') throw VALUE
  const [found, re, sign = '', im, unit] = COMPLEX.exec(toText(value, context.writing).replaceAll(' ', '')) ?? []
  if (!found || (re !== undefined && unit !== undefined && sign === '')) throw NUM
  // A unit without a size means 1, so "-i" is read from "-1". The unit is kept only if one was
  // written.
  return { re: Number(re ?? 0), im: unit === undefined ? 0 : Number(`${sign}${im ?? 1}`), ...(unit && { unit }) }
}

const complex: Kind<Complex> = { isSingle: true, read: (value, context) => readComplex(scalar.read(value, context), context) }
/**
 * Takes whole ranges and leaves out their empty cells, so that these are no part of a sum or
 * product.
 */
const complexes: Kind<readonly Complex[]> = {
  isSingle: false,
  read: (value, context) =>
    cells.read(value, context).flatMap(cell => (cell === null ? [] : [readComplex(scalar.read(cell, context), context)])),
}

function writeComplex({ re, im, unit = 'i' }: Complex, { writing }: Context): Scalar {
  // Catches overflow and NaN from all the arithmetic in one place.
  if (!Number.isFinite(re) || !Number.isFinite(im)) return NUM
  // A size of 1 is not written: "i" instead of "1i".
  const [real, size] = [toText(re, writing), Math.abs(im) === 1 ? '' : toText(Math.abs(im), writing)]
  if (im === 0) return real
  // The plus sign is written only after a real part: 0 and 2 give "2i", 3 and 4 give "3+4i", 0 and
  // -2 give "-2i".
  return `${re === 0 ? '' : real}${im < 0 ? '-' : re === 0 ? '' : '+'}${size}${unit}`
}

/**
 * (3+4i)(5-3i) has the real part 15 + 12 and the imaginary part -9 + 20, so 27+11i.
 */
const times = (a: Complex, b: Complex): Complex => ({ re: a.re * b.re - a.im * b.im, im: a.re * b.im + a.im * b.re })
const plus = (a: Complex, b: Complex): Complex => ({ re: a.re + b.re, im: a.im + b.im })
/**
 * Multiplies by the conjugate of `b` and divides by its squared size: 1 over i is -i. A divisor of
 * 0 throws, which also serves the functions made as quotients, such as `IMTAN`.
 */
function over(a: Complex, b: Complex): Complex {
  const size = b.re ** 2 + b.im ** 2
  if (size === 0) throw NUM
  return { re: (a.re * b.re + a.im * b.im) / size, im: (a.im * b.re - a.re * b.im) / size }
}
const sizeOf = ({ re, im }: Complex): number => Math.hypot(re, im)
const angleOf = ({ re, im }: Complex): number => Math.atan2(im, re)
const fromAngle = (size: number, angle: number): Complex => ({ re: size * Math.cos(angle), im: size * Math.sin(angle) })
const sine = ({ re, im }: Complex): Complex => ({ re: Math.sin(re) * Math.cosh(im), im: Math.cos(re) * Math.sinh(im) })
const cosine = ({ re, im }: Complex): Complex => ({ re: Math.cos(re) * Math.cosh(im), im: -Math.sin(re) * Math.sinh(im) })
const hyperbolicSine = ({ re, im }: Complex): Complex => ({ re: Math.sinh(re) * Math.cos(im), im: Math.cosh(re) * Math.sin(im) })
const hyperbolicCosine = ({ re, im }: Complex): Complex => ({ re: Math.cosh(re) * Math.cos(im), im: Math.sinh(re) * Math.sin(im) })
const ONE: Complex = { re: 1, im: 0 }

function logarithm(value: Complex, base = Math.E): Complex {
  if (value.re === 0 && value.im === 0) throw NUM
  // Both parts are divided by the logarithm of the base. The angle lies from -π to π, so this is
  // the principal value.
  return { re: Math.log(sizeOf(value)) / Math.log(base), im: angleOf(value) / Math.log(base) }
}

function toPower(value: Complex, power: number): Complex {
  // With a power of 0 or less, 0 has no result; with a positive one the size simply stays 0.
  if (value.re === 0 && value.im === 0 && power <= 0) throw NUM
  // Raises the size and multiplies the angle: 4 to the power 0.5 has size 2 and angle 0.
  return fromAngle(sizeOf(value) ** power, angleOf(value) * power)
}

const ofComplex = (apply: (value: Complex) => Complex): FunctionRow =>
  row([complex], ([value], context) => writeComplex({ ...apply(value), ...(value.unit && { unit: value.unit }) }, context))
const ofComplexes = (apply: (a: Complex, b: Complex) => Complex): FunctionRow =>
  row([complexes, rest(complexes)], ([first, more], context) => {
    const all = [first, ...more].flat()
    // The first unit found counts for the result, also where "i" and "j" are mixed.
    const unit = all.find(one => one.unit)?.unit
    return writeComplex({ ...all.reduce(apply), ...(unit && { unit }) }, context)
  })
const twoComplex = (apply: (a: Complex, b: Complex) => Complex): FunctionRow =>
  row([complex, complex], ([a, b], context) => {
    const unit = a.unit ?? b.unit
    return writeComplex({ ...apply(a, b), ...(unit && { unit }) }, context)
  })

const bessel = (apply: (value: number, order: number) => number): FunctionRow =>
  row([number, within(whole, 0)], ([value, order]) => apply(value, order))
/**
 * These two grow without bound towards 0, so 0 and negative values are refused before `apply`.
 */
const besselAbove0 = (apply: (value: number, order: number) => number): FunctionRow =>
  row([within(number, Number.MIN_VALUE), within(whole, 0)], ([value, order]) => apply(value, order))

/**
 * `COMPLEX` takes an empty unit as "i" and compares case, so "I" is an error. `IMARGUMENT` answers
 * 0 with a division error, as 0 has no angle.
 */
export const ENGINEERING = {
  ...conversions(),
  BITAND: ofBits((a, b) => a & b),
  BITOR: ofBits((a, b) => a | b),
  BITXOR: ofBits((a, b) => a ^ b),
  BITLSHIFT: shifted(1),
  BITRSHIFT: shifted(-1),
  DELTA: row([number, optional(number, 0)], ([a, b]) => Number(a === b)),
  GESTEP: row([number, optional(number, 0)], ([value, step]) => Number(value >= step)),

  COMPLEX: row([number, number, optional(text, 'i')], ([re, im, unit], context) =>
    unit !== 'i' && unit !== 'j' && unit !== '' ? VALUE : writeComplex({ re, im, unit: unit || 'i' }, context),
  ),
  IMREAL: row([complex], ([{ re }]) => re),
  IMAGINARY: row([complex], ([{ im }]) => im),
  IMABS: row([complex], ([value]) => sizeOf(value)),
  IMARGUMENT: row([complex], ([value]) => (value.re === 0 && value.im === 0 ? DIV0 : angleOf(value))),
  IMCONJUGATE: ofComplex(({ re, im }) => ({ re, im: -im })),
  IMSUM: ofComplexes(plus),
  IMPRODUCT: ofComplexes(times),
  IMSUB: twoComplex((a, b) => ({ re: a.re - b.re, im: a.im - b.im })),
  IMDIV: twoComplex(over),
  IMPOWER: row([complex, number], ([value, power], context) =>
    writeComplex({ ...toPower(value, power), ...(value.unit && { unit: value.unit }) }, context),
  ),
  IMSQRT: ofComplex(value => (value.re === 0 && value.im === 0 ? value : toPower(value, 0.5))),
  IMEXP: ofComplex(({ re, im }) => fromAngle(Math.exp(re), im)),
  IMLN: ofComplex(value => logarithm(value)),
  IMLOG10: ofComplex(value => logarithm(value, 10)),
  IMLOG2: ofComplex(value => logarithm(value, 2)),
  IMSIN: ofComplex(sine),
  IMCOS: ofComplex(cosine),
  IMTAN: ofComplex(value => over(sine(value), cosine(value))),
  IMCOT: ofComplex(value => over(cosine(value), sine(value))),
  IMSEC: ofComplex(value => over(ONE, cosine(value))),
  IMCSC: ofComplex(value => over(ONE, sine(value))),
  IMSINH: ofComplex(hyperbolicSine),
  IMCOSH: ofComplex(hyperbolicCosine),
  IMSECH: ofComplex(value => over(ONE, hyperbolicCosine(value))),
  IMCSCH: ofComplex(value => over(ONE, hyperbolicSine(value))),

  BESSELI: bessel(besselI),
  BESSELJ: bessel(besselJ),
  BESSELK: besselAbove0(besselK),
  BESSELY: besselAbove0(besselY),
}
