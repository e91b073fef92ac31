// Numbers as fractions: "# ?/?" finds the nearest one with so many digits, "# ?/8" has its denominator fixed.

import { isDigit, plainText, wholeText } from './number-text'
import type { FormatToken } from './parse-format'

/** The pieces of a format such as "# ?/?", in order. Whole numbers may have no places: then the fraction holds them. */
interface FractionParts {
  whole: readonly FormatToken[]
  parting: readonly FormatToken[]
  numerator: readonly FormatToken[]
  slash: readonly FormatToken[]
  denominator: readonly FormatToken[]
  end: readonly FormatToken[]
}

/**
 * Bounds the search however many places the code has: ten of them would otherwise allow ten
 * billion steps.
 */
const LARGEST_DENOMINATOR = 9999

/** `size` is not negative. */
export function fractionText(tokens: readonly FormatToken[], size: number): string {
  const parts = partsOf(tokens)
  const hasWhole = parts.whole.length > 0
  // Fifteen figures drop the binary noise of a sum such as 0.1 + 0.2 before the remainder is
  // taken.
  const rounded = Number(size.toPrecision(15))
  const part = hasWhole ? rounded % 1 : rounded
  const [top, bottom] = fractionOf(part, parts.denominator)
  // 2.97 in "# ?/8" rounds to 8/8, which becomes one more whole, 3, and a numerator of 0.
  const isCarried = hasWhole && top === bottom
  const whole = hasWhole ? Math.floor(rounded) + (isCarried ? 1 : 0) : 0
  const numerator = isCarried ? 0 : top
  const denominator = denominatorText(parts.denominator, numerator === 0 && !fixedDenominator(parts.denominator) ? 1 : bottom)
  const [parting, end] = [textOf(parts.parting), textOf(parts.end)]
  const fraction = wholeText(parts.numerator, String(numerator)) + textOf(parts.slash) + denominator
  if (!hasWhole) return parting + fraction + end

  const keepsPlaces = [parts.whole, parts.numerator, parts.denominator].some(places => has(places, '?'))
  if (numerator === 0 && !has(parts.numerator, '0')) {
    // Nothing is left to divide. Blanks take the fraction's place where the format keeps places.
    return wholeText(parts.whole, String(whole)) + (keepsPlaces ? ' '.repeat(parting.length + fraction.length) : '') + end
  }
  // A zero numerator gets here only if the code has a "0" in its place: "? 0/0" shows 0 as "0
  // 0/1".
  if (whole > 0 || has(parts.whole, '0') || (numerator === 0 && has(parts.whole, '?'))) {
    return wholeText(parts.whole, String(whole)) + parting + fraction + end
  }
  // A whole of 0 is left out: 0.5 in "# ?/?" gives " 1/2" with its blank kept, but "1/2" in "#
  // #/#".
  const keepsParting = has(parts.whole, '?') || has(parts.numerator, '?')
  return wholeText(parts.whole, '') + (keepsParting ? ' '.repeat(parting.length) : '') + fraction + end
}

/**
 * Works outwards from the first slash, which must have digits on both sides; parseFormat calls no
 * other section a fraction. The five tokens of "# ?/?" are cut at 1, 2, 3 and 4, so the blank is
 * the parting and the end is empty.
 */
function partsOf(tokens: readonly FormatToken[]): FractionParts {
  const slash = tokens.findIndex(({ kind }) => kind === 'slash')
  const numeratorEnd = tokens.slice(0, slash).findLastIndex(isDigit) + 1
  const numerator = tokens.slice(0, numeratorEnd).findLastIndex(token => !isDigit(token)) + 1
  const wholeEnd = tokens.slice(0, numerator).findLastIndex(isDigit) + 1
  const denominator = slash + tokens.slice(slash).findIndex(isDigit)
  const denominatorLength = tokens.slice(denominator).findIndex(token => !isDigit(token))
  const end = denominatorLength < 0 ? tokens.length : denominator + denominatorLength
  return {
    whole: tokens.slice(0, wholeEnd),
    parting: tokens.slice(wholeEnd, numerator),
    numerator: tokens.slice(numerator, numeratorEnd),
    slash: tokens.slice(numeratorEnd, denominator),
    denominator: tokens.slice(denominator, end),
    end: tokens.slice(end),
  }
}

function denominatorText(places: readonly FormatToken[], denominator: number): string {
  const digits = String(denominator)
  // Zeros pad in front, "07", and blanks behind, "7 ", so that slashes stay in line. A fixed "10"
  // contains a "0" too, but that is no place to pad.
  if (has(places, '0') && !fixedDenominator(places)) return digits.padStart(places.length, '0')
  return has(places, '?') ? digits.padEnd(places.length) : digits
}

function fractionOf(part: number, places: readonly FormatToken[]): [numerator: number, denominator: number] {
  const fixed = fixedDenominator(places)
  return fixed ? [Math.round(part * fixed), fixed] : nearestFraction(part, 10 ** places.length - 1)
}

function fixedDenominator(places: readonly FormatToken[]): number {
  // "16" gives 16. A "?" or "#" makes this NaN, which like "00" turns into 0, for a denominator
  // that is not fixed.
  return Number(places.map(token => (isDigit(token) ? token.text : '')).join('')) || 0
}

function nearestFraction(value: number, largest: number): [numerator: number, denominator: number] {
  let best: [number, number] = [Math.round(value), 1]
  let error = Math.abs(value - best[0])
  for (let denominator = 2; denominator <= Math.min(largest, LARGEST_DENOMINATOR) && error > 1e-12; denominator++) {
    const numerator = Math.round(value * denominator)
    const difference = Math.abs(value - numerator / denominator)
    // Only a clear gain replaces the best so far, so 1/3 is not swapped for 2/6. With one place,
    // 0.3 goes from 0/1 over 1/2 and 1/3 to 2/7.
    if (difference < error - 1e-15) [best, error] = [[numerator, denominator], difference]
  }
  return best
}

function has(places: readonly FormatToken[], place: string): boolean {
  return places.some(token => isDigit(token) && token.text === place)
}

function textOf(tokens: readonly FormatToken[]): string {
  return tokens.map(plainText).join('')
}
