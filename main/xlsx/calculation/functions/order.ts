// Which of two values comes first: numbers before texts, and these before truths. Fifteen digits of a number count, and capital letters
// are like small ones.

import { Fail, type Scalar } from '../values'

const collator = new Intl.Collator('en', { sensitivity: 'accent' })
const PRECISION = 15

/** An empty cell is like a 0, an empty text or FALSE, whatever stands beside it. Not for errors. */
export function compareValues(first: Scalar, second: Scalar): number {
  const [a, b] = [first ?? emptyLike(second), second ?? emptyLike(first)]
  if (typeof a === 'number' && typeof b === 'number') return isSameNumber(a, b) ? 0 : a - b
  if (typeof a === 'string' && typeof b === 'string') {
    const [x, y] = [a.toLowerCase(), b.toLowerCase()]
    return x === y ? 0 : collator.compare(x, y) || (x < y ? -1 : 1)
  }
  return rankOf(a) - rankOf(b) || Number(a) - Number(b)
}

/** Whether one of them may come before the other when something is looked for. */
export function isOfOneKind(a: Scalar, b: Scalar): boolean {
  return typeof a === typeof b && a !== null && !(a instanceof Fail)
}

export function isSameNumber(a: number, b: number): boolean {
  return a === b || (Math.abs(a - b) < Math.abs(a) * 1e-14 && fifteenDigits(a) === fifteenDigits(b))
}

/** Without what binary fractions leave behind the last digit that counts. */
export function fifteenDigits(value: number): number {
  return Number.isInteger(value) ? value : Number(value.toPrecision(PRECISION))
}

/** The same for all values that count as equal. */
export function keyOf(value: Scalar): Scalar {
  return typeof value === 'string' ? value.toLowerCase() : typeof value === 'number' ? fifteenDigits(value) + 0 : value
}

function emptyLike(value: Scalar): number | string | boolean {
  return typeof value === 'string' ? '' : typeof value === 'boolean' ? false : 0
}

function rankOf(value: Scalar): number {
  return typeof value === 'number' ? 0 : typeof value === 'string' ? 1 : 2
}
