// The contract's schemas as checks. What they refuse is told to the user, since a large workbook may well break a limit.

import { ToldError } from '../../../common'
import type { ZodType } from 'zod'
import type { Check } from '../../../common'
import { tSheets } from './texts'

/** Far more than a page has in one record. The schemas look at each, and bytes are as many fields to them: those of a picture take them seconds. */
const MOST_FIELDS = 10_000

/** A number that is too high says nothing of sizes. */
const TOO_LARGE = /"origin": "(?:array|string)",\s+"code": "too_big"/

export function checkOf<Value>(schema: ZodType<Value>): Check<Value> {
  return value => {
    if (isOverfull(value)) throw new TypeError('invalid arguments: records were expected')
    const { data, error } = schema.safeParse(value)
    if (!error) return data
    console.error('[sheets] this breaks the contract:', error)
    throw new ToldError(tSheets(TOO_LARGE.test(error.message) ? 'errTooLarge' : 'errNotTaken'))
  }
}

function isOverfull(value: unknown): boolean {
  if (typeof value !== 'object' || value === null) return false
  if (Array.isArray(value)) return value.some(isOverfull)
  if (ArrayBuffer.isView(value)) return true
  let fields = 0
  for (const name in value) if (++fields > MOST_FIELDS || isOverfull((value as Record<string, unknown>)[name])) return true
  return false
}
