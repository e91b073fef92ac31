// What functions take. Each kind reads a value as people mean it there, or throws the error that the function gives.

import { readValue, type ValueWriting } from '../../number-format'
import { Area, Fail, VALUE, type Rows, type Scalar } from '../values'
import { single, type Kind } from './row'

/** One value that is no error. */
export const scalar: Kind<Exclude<Scalar, Fail>> = {
  isSingle: true,
  read(value, context) {
    const found = single(value, context)
    if (found instanceof Fail) throw found
    return found
  },
}

/** For those who ask whether it is an error. */
export const anything: Kind<Scalar> = { isSingle: true, read: single }

export const number: Kind<number> = { isSingle: true, read: (value, context) => toNumber(scalar.read(value, context), context.writing) }
export const text: Kind<string> = { isSingle: true, read: (value, context) => toText(scalar.read(value, context), context.writing) }
export const truth: Kind<boolean> = { isSingle: true, read: (value, context) => toTruth(scalar.read(value, context), context.writing) }

/** Cells or calculated values, row by row. Errors may be among them. */
export const rows: Kind<Rows> = { isSingle: false, read: (value, context) => context.rows(value) }

/** Cells that must be in the workbook. */
export const area: Kind<Area> = {
  isSingle: false,
  read(value) {
    if (value instanceof Fail) throw value
    if (!(value instanceof Area)) throw VALUE
    return value
  },
}

export function toNumber(value: Scalar, writing: ValueWriting): number {
  if (typeof value === 'number') return value
  if (value === null) return 0
  if (typeof value === 'boolean') return Number(value)
  if (value instanceof Fail) throw value
  const read = readValue(value, writing)
  if (!read) throw VALUE
  return read.value
}

/** Fifteen digits, with the sign that the user has before decimals. */
export function toText(value: Scalar, { separators }: ValueWriting): string {
  if (value === null) return ''
  if (value instanceof Fail) throw value
  if (typeof value === 'boolean') return value ? 'TRUE' : 'FALSE'
  return typeof value === 'number' ? String(Number(value.toPrecision(15))).replace('.', separators.decimal) : value
}

export function toTruth(value: Scalar, writing: ValueWriting): boolean {
  if (typeof value === 'string' && /^(?:true|false)$/i.test(value)) return value.length === 4
  return toNumber(value, writing) !== 0
}
