import { ARRAYS } from './arrays'
import { BONDS } from './bonds'
import { DATABASES } from './databases'
import { DATES } from './dates'
import { DISTRIBUTIONS } from './distributions'
import { ENGINEERING } from './engineering'
import { LOGIC } from './logic'
import { LOOK_UPS } from './look-ups'
import { MONEY } from './money'
import { NUMBERS } from './numbers'
import type { FunctionRow } from './row'
import { STATISTICS } from './statistics'
import { TEXTS } from './texts'
import { TOTALS } from './totals'
import { TRENDS } from './trends'
import { UNIT_CONVERSION } from './units'

export { forEach, isMany, valueIn, wholeRows } from './each'
export { toNumber, toText, toTruth } from './kinds'
export { compareValues } from './order'
export { call, readsValuesAlone, single, type Context, type Place, type WorkbookFacts } from './row'

/** By their English names, in capital letters. */
export const FUNCTIONS: ReadonlyMap<string, FunctionRow> = new Map(
  Object.entries({
    ...TOTALS,
    ...LOOK_UPS,
    ...LOGIC,
    ...NUMBERS,
    ...TEXTS,
    ...DATES,
    ...ARRAYS,
    ...MONEY,
    ...BONDS,
    ...STATISTICS,
    ...TRENDS,
    ...DISTRIBUTIONS,
    ...DATABASES,
    ...ENGINEERING,
    ...UNIT_CONVERSION,
  }),
)
