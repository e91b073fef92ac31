// Whether two programs have come to the same result.

import type { CellScalar } from '../../../main/xlsx/contract'
import type { EngineValue } from './engine'

export function isSame(value: EngineValue, stored: CellScalar): boolean {
  if (typeof value === 'number' && typeof stored === 'number') {
    return Math.abs(value - stored) <= Math.max(Math.abs(value), Math.abs(stored)) * 1e-9 + 1e-12
  }
  if (typeof value !== 'string' || typeof stored !== 'string' || value === stored) return value === stored
  // The engine writes numbers into texts with one more digit, and whoever stored them may have written other signs.
  const rounded = (text: string): string =>
    text.replace(/(?<=\d),(?=\d)/g, '.').replace(/\d+\.\d{12,}/g, number => Number(number).toPrecision(12))
  return rounded(value) === rounded(stored)
}
