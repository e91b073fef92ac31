// Whether two programs have come to the same result.

import { Fail, type Scalar } from '../../../main/xlsx/calculation'

export function isSameResult(found: Scalar, stored: Scalar): boolean {
  if (typeof found === 'number' && typeof stored === 'number')
    return Math.abs(found - stored) <= Math.max(Math.abs(found), Math.abs(stored)) * 1e-9 + 1e-12
  if (found instanceof Fail || stored instanceof Fail) return textOf(found) === textOf(stored)
  if (typeof found !== 'string' || typeof stored !== 'string') return found === stored
  return found === stored || rounded(found) === rounded(stored)
}

/** Earlier versions stored texts and errors with the blanks that accounting formats show around them. */
function textOf(value: Scalar): string {
  return value instanceof Fail ? value.code : String(value).trim()
}

/** Whoever stored numbers in texts may have written more digits, and other signs. */
function rounded(text: string): string {
  return text
    .trim()
    .replace(/(?<=\d),(?=\d)/g, '.')
    .replace(/\d+\.\d{12,}/g, number => Number(number).toPrecision(12))
}
