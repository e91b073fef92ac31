// Conditions beside cells, as COUNTIF and SUMIFS have them: 5, ">=01/03/2025", "<>paid", "Ren*".

import { readTruth, readValue, type ValueWriting } from '../../number-format'
import { ANY_WILDCARD, matchesPattern, readPattern } from '../../package'
import { Fail, type Scalar } from '../values'
import { kept } from './kept'
import { compareValues, isOfOneKind, keyOf } from './order'
import { single, type Kind } from './row'
import type { Line } from './table'

export interface Condition {
  isMetBy: (cell: Scalar) => boolean
  /** Where it is met in a line that others have looked through before. */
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
  return { isMetBy: cell => keys.has(meaningOf(cell, writing)), places: line => placesOf(line, [...keys], writing) }
}

/** Most cells have another length, and are told without being read. */
function equalToText(value: string, writing: ValueWriting): Condition {
  const key = value.toLowerCase()
  return {
    isMetBy: cell => typeof cell === 'string' && (cell === value || (cell.length === value.length && cell.toLowerCase() === key)),
    places: line => placesOf(line, [key], writing),
  }
}

/** Texts that say a number count as that. */
function meaningOf(cell: Scalar, writing: ValueWriting): Scalar {
  const number = typeof cell === 'string' && DIGITS.test(cell) ? readValue(cell, writing)?.value : undefined
  return keyOf(number ?? cell)
}

interface Index {
  /** The first who asks goes through the line: beside each row of a ledger stands another one, from the top to that row. */
  isAsked?: true
  /** Numbers in texts are read otherwise in another language. */
  writing?: ValueWriting
  places?: ReadonlyMap<Scalar, readonly number[]>
}

const indexOf = kept<Line, Index>(() => ({}))

function placesOf(line: Line, keys: readonly Scalar[], writing: ValueWriting): readonly number[] | undefined {
  const index = indexOf(line)
  if (!index.isAsked) {
    index.isAsked = true
    return undefined
  }
  if (index.writing !== writing) Object.assign(index, { writing, places: readPlaces(line, writing) })
  const found = keys.flatMap(key => index.places!.get(key) ?? [])
  return keys.length === 1 ? found : found.toSorted((a, b) => a - b)
}

function readPlaces(line: Line, writing: ValueWriting): ReadonlyMap<Scalar, readonly number[]> {
  const places = new Map<Scalar, number[]>()
  for (const [at, cell] of line.entries()) {
    if (cell === null) continue
    const key = meaningOf(cell, writing)
    const known = places.get(key)
    if (known) known.push(at)
    else places.set(key, [at])
  }
  return places
}
