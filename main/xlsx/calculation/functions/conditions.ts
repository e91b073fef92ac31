// Conditions beside cells, as COUNTIF and SUMIFS have them: 5, ">=01/03/2025", "<>paid", "Ren*".

import { readTruth, readValue, type ValueWriting } from '../../number-format'
import { ANY_WILDCARD, matchesPattern, readPattern } from '../../package'
import { Fail, type Scalar } from '../values'
import { compareValues, isOfOneKind, keyOf } from './order'
import { single, type Kind } from './row'
import type { Line } from './table'

export interface Condition {
  isMetBy: (cell: Scalar) => boolean
  /** Where it is met in a line, if that is known without going through it. Empty cells never meet one that has this. */
  places?: (line: Line) => readonly number[] | undefined
}

const SIGN = /^(?:<>|[<>]=?|=)/
const ORDERS: Record<string, (order: number) => boolean> = {
  '<': order => order < 0,
  '<=': order => order <= 0,
  '>': order => order > 0,
  '>=': order => order >= 0,
}
const DIGITS = /^\s*[-+]?\d[\d.,\s\u00A0\u202F]*$/

export const condition: Kind<Condition> = {
  isSingle: true,
  read: (value, context) => readCondition(single(value, context), context.writing),
}

export function readCondition(given: Scalar, writing: ValueWriting): Condition {
  if (typeof given !== 'string') return equalTo(given ?? 0, undefined, writing)
  const sign = SIGN.exec(given)?.[0] ?? ''
  const written = given.slice(sign.length)
  const value = valueOf(written, writing)
  const isInOrder = ORDERS[sign]
  if (isInOrder) return { isMetBy: cell => written !== '' && isOfOneKind(cell, value) && isInOrder(compareValues(cell, value)) }
  // "=" finds cells without anything; no sign also those with an empty text.
  const equal =
    written === '' ? { isMetBy: (cell: Scalar) => cell === null || (cell === '' && sign === '') } : equalTo(value, written, writing)
  return sign === '<>' ? { isMetBy: cell => !equal.isMetBy(cell) } : equal
}

function valueOf(written: string, writing: ValueWriting): Scalar {
  if (/^#[A-Z/0!?]+$/.test(written)) return Fail.of(written)
  return readTruth(written, writing) ?? readValue(written, writing)?.value ?? written
}

/** `written`: a date may also stand there as a text, written alike. */
function equalTo(value: Scalar, written: string | undefined, writing: ValueWriting): Condition {
  if (typeof value === 'string') {
    if (!ANY_WILDCARD.test(value)) return equalToText(value, writing)
    const pattern = readPattern(value)
    return { isMetBy: cell => typeof cell === 'string' && matchesPattern(cell, pattern) }
  }
  const keys = new Set([keyOf(value)])
  if (written !== undefined) keys.add(written.toLowerCase())
  const meaningOf = meaningIn(writing)
  return { isMetBy: cell => keys.has(meaningOf(cell)), places: placesOf([...keys], writing) }
}

/** Most cells have another length, and are told without being read. */
function equalToText(value: string, writing: ValueWriting): Condition {
  const key = value.toLowerCase()
  return {
    isMetBy: cell => typeof cell === 'string' && (cell === value || (cell.length === value.length && cell.toLowerCase() === key)),
    places: placesOf([key], writing),
  }
}

function placesOf(keys: readonly Scalar[], writing: ValueWriting): Condition['places'] {
  const keyOf = meaningIn(writing)
  return line => {
    const found = keys.map(key => line.placesOf(key, keyOf))
    if (found.length === 1 || found.includes(undefined)) return found[0]
    return found.flatMap(places => places!).toSorted((a, b) => a - b)
  }
}

const meanings = new WeakMap<ValueWriting, (cell: Scalar) => Scalar>()

/** Texts that say a number count as that. Always the same function, so that all may share what is found with it. */
function meaningIn(writing: ValueWriting): (cell: Scalar) => Scalar {
  let meaning = meanings.get(writing)
  if (!meaning) {
    meaning = cell => keyOf((typeof cell === 'string' && DIGITS.test(cell) ? readValue(cell, writing)?.value : undefined) ?? cell)
    meanings.set(writing, meaning)
  }
  return meaning
}
