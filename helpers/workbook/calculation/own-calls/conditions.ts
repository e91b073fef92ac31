// Conditions of COUNTIF, SUMIFS and their like: which cells of a list meet them.

import { readValue, type ValueWriting } from '../../../../main/xlsx/number-format'
import { ANY_WILDCARD, matchesPattern, readPattern } from '../../../../main/xlsx/package'
import type { EngineValue } from '../engine'
import { isError, type ListColumn, type ListValue } from './lists'

/** What a condition tells of one list. Rows count from the top of the sheet. */
export interface Condition {
  isMetAt: (row: number) => boolean
  isMetByEmpty: boolean
  /** Where it is met, when that is known without going through the list. */
  found?: { count: number; rows: () => Iterable<number> }
}

const SIGN = /^(?:<>|[<>]=?|=)/
const ORDERS: Record<string, (order: number) => boolean> = {
  '<': order => order < 0,
  '<=': order => order <= 0,
  '>': order => order > 0,
  '>=': order => order >= 0,
}
const DIGITS = /^\s*[-+]?\d[\d.,\s\u00A0\u202F]*$/

const collator = new Intl.Collator('en', { sensitivity: 'accent' })

/** `sign` is what stands before the value in the formula; else the value may begin with one. */
export function readCondition(given: EngineValue, sign: string, column: ListColumn, writing: ValueWriting): Condition {
  const own = sign === '' && typeof given === 'string' ? (SIGN.exec(given)?.[0] ?? '') : ''
  const written = typeof given === 'string' ? given.slice(own.length) : given
  const compares = sign || own
  const value = typeof written === 'string' ? valueIn(written, writing) : written
  const isOrdered = ORDERS[compares]
  if (isOrdered) return going(column, cell => written !== '' && isOrdered(orderOf(cell, value)))
  const equal = written === '' ? emptyCells(column, compares !== '') : cellsWith(value, String(written), column, writing)
  return compares === '<>' ? { isMetAt: row => !equal.isMetAt(row), isMetByEmpty: !equal.isMetByEmpty } : equal
}

function going({ values }: ListColumn, isMetBy: (value: ListValue) => boolean): Condition {
  return { isMetAt: row => isMetBy(values[row]), isMetByEmpty: isMetBy(undefined) }
}

/** Not a number where none of them comes before the other. */
export function orderOf(cell: ListValue, value: EngineValue): number {
  if (typeof cell !== typeof value || isError(cell)) return Number.NaN
  return typeof cell === 'string' ? collator.compare(cell, String(value)) : Number(cell) - Number(value)
}

function valueIn(text: string, writing: ValueWriting): EngineValue {
  return /^(?:TRUE|FALSE)$/i.test(text) ? text.toUpperCase() === 'TRUE' : (readValue(text, writing)?.value ?? text)
}

/** "=" finds cells without anything; no sign also those with an empty text. */
function emptyCells(column: ListColumn, isSigned: boolean): Condition {
  return going(column, cell => cell === undefined || (cell === '' && !isSigned))
}

function cellsWith(value: EngineValue, written: string, column: ListColumn, writing: ValueWriting): Condition {
  if (typeof value === 'string' && ANY_WILDCARD.test(value)) {
    const pattern = readPattern(value)
    return going(column, cell => typeof cell === 'string' && !isError(cell) && matchesPattern(cell, pattern))
  }
  const index = column.indexBy(meaningOf(writing))
  // A date may also stand there as a text, written alike.
  const keys: EngineValue[] =
    typeof value === 'string' ? [value.toLowerCase()] : typeof value === 'number' ? [value, written.toLowerCase()] : [value]
  return {
    isMetAt: row => keys.includes(index.keys[row]!),
    isMetByEmpty: false,
    found: {
      count: keys.reduce<number>((count, key) => count + index.count(key), 0),
      rows: () => keys.flatMap(key => [...index.rows(key)]),
    },
  }
}

const meanings = new WeakMap<ValueWriting, (value: EngineValue) => EngineValue>()

/** Texts that say a number count as that. All others are the same in small and capital letters. */
function meaningOf(writing: ValueWriting): (value: EngineValue) => EngineValue {
  const known = meanings.get(writing)
  if (known) return known
  const numberIn = (text: string): number | undefined => (DIGITS.test(text) ? readValue(text, writing)?.value : undefined)
  const meaning = (value: EngineValue): EngineValue => (typeof value === 'string' ? (numberIn(value) ?? value.toLowerCase()) : value)
  meanings.set(writing, meaning)
  return meaning
}
