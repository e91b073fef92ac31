import { ARRAYS } from './arrays'
import { DATES } from './dates'
import { LOGIC } from './logic'
import { LOOK_UPS } from './look-ups'
import { NUMBERS } from './numbers'
import type { FunctionRow } from './row'
import { TEXTS } from './texts'
import { TOTALS } from './totals'

export { forEach, isMany, valueIn } from './each'
export { toNumber, toText, toTruth } from './kinds'
export { compareValues } from './order'
export { call, single, type Context, type Place, type WorkbookFacts } from './row'

/** By their English names, in capital letters. */
export const FUNCTIONS: ReadonlyMap<string, FunctionRow> = new Map(
  Object.entries({ ...ARRAYS, ...DATES, ...LOGIC, ...LOOK_UPS, ...NUMBERS, ...TEXTS, ...TOTALS }),
)
