import type { FunctionRow } from './row'
import { TEXTS } from './texts'

/** By their English names, in capital letters. */
export const FUNCTIONS: ReadonlyMap<string, FunctionRow> = new Map(Object.entries({ ...TEXTS }))
