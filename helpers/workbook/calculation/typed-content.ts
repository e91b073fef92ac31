// What is typed into a cell, as an English user types it.

import { Fail, type Scalar } from '../../../main/xlsx/calculation'
import { readValue, valueWriting } from '../../../main/xlsx/number-format'
import { toScalar } from './open-calculator'

const NUMBER = /^-?\d+(?:\.\d+)?(?:e[+-]?\d+)?$/i

export interface TypedContent {
  value: Scalar
  /** Without "=". */
  formula?: string
  /** What was typed as a date, a time or money shows as such, where the cell has no format yet. */
  format?: string
}

/** An apostrophe keeps a text from being taken for more. */
export function readTyped(input: string, date1904: boolean): TypedContent {
  if (input.startsWith('=')) return { value: null, formula: input.slice(1) }
  if (input.startsWith("'")) return { value: input.slice(1) }
  if (input === '') return { value: null }
  if (/^(?:true|false)$/i.test(input)) return { value: input.length === 4 }
  // As the page sends them. What people write so, of more than fifteen digits, is no number.
  if (NUMBER.test(input)) return { value: Number(input) }
  const error = toScalar(input)
  if (error instanceof Fail) return { value: error }
  const read = readValue(input, valueWriting('en', 'm/d/yyyy', date1904))
  return read ? { value: read.value, ...(read.numberFormat && { format: read.numberFormat }) } : { value: input }
}
