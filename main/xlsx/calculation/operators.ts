// What the signs between two values make of them.

import type { ValueWriting } from '../number-format'
import { compareValues, toNumber, toText } from './functions'
import { DIV0, Fail, NUM, type Scalar } from './values'

const COMPARISONS: Record<string, (order: number) => boolean> = {
  '=': order => order === 0,
  '<>': order => order !== 0,
  '<': order => order < 0,
  '>': order => order > 0,
  '<=': order => order <= 0,
  '>=': order => order >= 0,
}
/** Smaller ones are no amount, but what is left of the digits when two amounts cancel each other out: `0.3-0.1-0.2`. */
const DUST = 4e-16

export function operate(sign: string, a: Scalar, b: Scalar, writing: ValueWriting): Scalar {
  if (typeof a === 'number' && typeof b === 'number') return calculate(sign, a, b) ?? toText(a, writing) + toText(b, writing)
  if (a instanceof Fail) return a
  if (b instanceof Fail) return b
  if (sign === '&') return toText(a, writing) + toText(b, writing)
  const isTrue = COMPARISONS[sign]
  if (isTrue) return isTrue(compareValues(a, b))
  try {
    return calculate(sign, toNumber(a, writing), toNumber(b, writing))!
  } catch (error) {
    if (error instanceof Fail) return error
    throw error
  }
}

/** Undefined for a sign that means no number. */
function calculate(sign: string, a: number, b: number): Scalar | undefined {
  if (sign === '*') return finite(a * b)
  if (sign === '+') return sum(a, b)
  if (sign === '-') return sum(a, -b)
  if (sign === '/') return b === 0 ? DIV0 : finite(a / b)
  if (sign === '^') return power(a, b)
  return COMPARISONS[sign]?.(compareValues(a, b))
}

function sum(a: number, b: number): Scalar {
  const total = a + b
  return Math.abs(total) < Math.abs(a) * DUST ? 0 : finite(total)
}

export function power(a: number, b: number): Scalar {
  if (a === 0 && b <= 0) return b === 0 ? NUM : DIV0
  return finite(a ** b)
}

function finite(value: number): Scalar {
  return Number.isFinite(value) ? value : NUM
}
