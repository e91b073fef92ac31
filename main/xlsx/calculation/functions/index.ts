import { ARRAYS } from './arrays'
import { DATES } from './dates'
import { LOGIC } from './logic'
import { LOOK_UPS } from './look-ups'
import { NUMBERS } from './numbers'
import type { FunctionRow } from './row'
import { TEXTS } from './texts'
import { TOTALS } from './totals'

export { compareValues } from './order'

/** By their English names, in capital letters. */
export const FUNCTIONS: ReadonlyMap<string, FunctionRow> = new Map(
  Object.entries({ ...ARRAYS, ...DATES, ...LOGIC, ...LOOK_UPS, ...NUMBERS, ...TEXTS, ...TOTALS }),
)
