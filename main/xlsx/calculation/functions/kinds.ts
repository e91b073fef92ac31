// What functions take. Each kind reads a value as people mean it there, or throws the error that the function gives.

import { readTruth, readValue, type ValueWriting } from '../../number-format'
import { Area, Areas, Fail, Matrix, NUM, VALUE, type Rows, type Scalar, type Value } from '../values'
import { kept } from './kept'
import { fifteenDigits } from './order'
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

/** The first one of several cells. */
export const firstOne: Kind<Scalar> = {
  isSingle: false,
  read: (value, context) => (value instanceof Area ? context.cell(value.sheet, value.startRow, value.startColumn) : single(value, context)),
}

export const number: Kind<number> = { isSingle: true, read: (value, context) => toNumber(scalar.read(value, context), context.writing) }
/** Without what follows the point. */
export const whole: Kind<number> = { isSingle: true, read: (value, context) => Math.trunc(fifteenDigits(number.read(value, context))) }
export const text: Kind<string> = { isSingle: true, read: (value, context) => toText(scalar.read(value, context), context.writing) }
export const truth: Kind<boolean> = { isSingle: true, read: (value, context) => toTruth(scalar.read(value, context), context.writing) }

/** Cells or calculated values, row by row. Errors may be among them. */
export const rows: Kind<Rows> = { isSingle: false, isOfValues: true, read: (value, context) => context.rows(value) }

/** As it is given: cells, a list, one value. Only an error is thrown. */
export const whatever: Kind<Exclude<Value, Fail>> = {
  isSingle: false,
  read(value) {
    if (value instanceof Fail) throw value
    return value
  },
}

/** Cells that must be in the workbook. */
export const area: Kind<Area> = {
  isSingle: false,
  read(value) {
    if (value instanceof Fail) throw value
    if (!(value instanceof Area)) throw VALUE
    return value
  },
}

/** The same, and several of them too. */
export const areas: Kind<readonly Area[]> = {
  isSingle: false,
  read: (value, context) => (value instanceof Areas ? value.areas : [area.read(value, context)]),
}

/** All that is in cells or a list, one after the other. */
export const cells: Kind<readonly Scalar[]> = { isSingle: false, isOfValues: true, read: (value, context) => context.rows(value).flat() }

/** Numbers in cells and lists, where texts and truths do not count; and a value of its own, where they do. */
export const numbers: Kind<readonly number[]> = {
  isSingle: false,
  isOfValues: true,
  read(value, context) {
    if (!holdsCells(value)) return [number.read(value, context)]
    const isLine = value instanceof Area && (value.startRow === value.endRow || value.startColumn === value.endColumn)
    return isLine ? numbersOf(context.line(value)) : numbersIn(context.filled(value))
  },
}

/** The same in the order in which people write them: a row may be a year, and its cells the quarters. */
export const numbersByRow: Kind<readonly number[]> = {
  isSingle: false,
  read: (value, context) => (holdsCells(value) ? numbersIn(context.rows(value).flat()) : [number.read(value, context)]),
}

/** Here texts in cells count as 0, and truths as 0 and 1. */
export const numbersOfAll: Kind<readonly number[]> = {
  isSingle: false,
  read: (value, context) =>
    holdsCells(value)
      ? context.filled(value).map(cell => (typeof cell === 'string' ? 0 : toNumber(cell, context.writing)))
      : [number.read(value, context)],
}

/** Numbers row by row, without a gap. */
export const numberRows: Kind<readonly (readonly number[])[]> = {
  isSingle: false,
  read(value, context) {
    const found = context.rows(value)
    for (const cell of found.flat()) {
      if (cell instanceof Fail) throw cell
      if (typeof cell !== 'number') throw VALUE
    }
    return found as readonly (readonly number[])[]
  },
}

/** Another error for numbers that a function does not know. */
export function within(kind: Kind<number>, least: number, most = Infinity, error = NUM): Kind<number> {
  return {
    ...kind,
    read(value, context) {
      const found = kind.read(value, context)
      if (found < least || found > most) throw error
      return found
    },
  }
}

/** Cells or a list, be it of one value: other rules count there than for a value of its own. */
export function holdsCells(value: Value): value is Area | Areas | Matrix {
  return value instanceof Area || value instanceof Matrix || value instanceof Areas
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
export function toText(value: Scalar, { separators, truthWords }: ValueWriting): string {
  if (value === null) return ''
  if (value instanceof Fail) throw value
  if (typeof value === 'boolean') return truthWords[Number(value)]!
  return typeof value === 'number' ? digitsOf(value).replace('.', separators.decimal) : value
}

export function toTruth(value: Scalar, writing: ValueWriting): boolean {
  if (typeof value !== 'string') return toNumber(value, writing) !== 0
  const read = readTruth(value, writing)
  if (read === undefined) throw VALUE
  return read
}

/** Very large and small numbers as "1E+21" and "1.5E-07". */
function digitsOf(value: number): string {
  const [digits = '', exponent] = String(Number(value.toPrecision(15))).split('e')
  return exponent === undefined ? digits : `${digits}E${exponent[0]}${exponent.slice(1).padStart(2, '0')}`
}

/** Texts, truths and empty cells do not count. */
function numbersIn(all: readonly Scalar[]): readonly number[] {
  const found: number[] = []
  for (const cell of all) {
    if (typeof cell === 'number') found.push(cell)
    else if (cell instanceof Fail) throw cell
  }
  return found
}

const numbersOf = kept(numbersIn)
