// The contract's schemas as checks. What they refuse is told to the user, since a large workbook may well break a limit.

import { ToldError } from '../../../common'
import type { ZodType } from 'zod'
import type { Check } from '../../../common'
import { tSheets } from './texts'

/** A number that is too high says nothing of sizes. */
const TOO_LARGE = /"origin": "(?:array|string)",\s+"code": "too_big"/

export function checkOf<Value>(schema: ZodType<Value>): Check<Value> {
  return value => {
    const { data, error } = schema.safeParse(value)
    if (!error) return data
    console.error('[sheets] this breaks the contract:', error)
    throw new ToldError(tSheets(TOO_LARGE.test(error.message) ? 'errTooLarge' : 'errNotTaken'))
  }
}
