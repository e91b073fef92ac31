// Conditions beside cells, as COUNTIF and SUMIFS have them: 5, ">=01/03/2025", "<>paid", "Ren*".

import { readValue, type ValueWriting } from '../../number-format'
import { ANY_WILDCARD, matchesPattern, readPattern } from '../../package'
import { Fail, type Rows, type Scalar } from '../values'
import { kept } from './kept'
import { compareValues, isOfOneKind, keyOf } from './order'
import { single, type Kind } from './row'

export interface Condition {
  isMetBy: (cell: Scalar) => boolean
  /** Where it is met in a list that others have looked through before. */
  places?: (rows: Rows) => readonly Place[] | undefined
}

export interface Place {
  row: number
  column: number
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
  if (/^(?:true|false)$/i.test(written)) return written.length === 4
  return /^#[A-Z/0!?]+$/.test(written) ? Fail.of(written) : (readValue(written, writing)?.value ?? written)
}

/** `written`: a date may also stand there as a text, written alike. */
function equalTo(value: Scalar, written: string | undefined, writing: ValueWriting): Condition {
  if (typeof value === 'string' && ANY_WILDCARD.test(value)) {
    const pattern = readPattern(value)
    return { isMetBy: cell => typeof cell === 'string' && matchesPattern(cell, pattern) }
  }
  const keys = new Set([keyOf(value)])
  if (written !== undefined) keys.add(written.toLowerCase())
  return {
    isMetBy: cell => keys.has(meaningOf(cell, writing)),
    places(rows) {
      const index = indexOf(rows)
      if (!index.isAsked) {
        index.isAsked = true
        return undefined
      }
      if (index.writing !== writing) Object.assign(index, { writing, places: placesOf(rows, writing) })
      const found = [...keys].flatMap(key => index.places!.get(key) ?? [])
      return keys.size === 1 ? found : found.toSorted((a, b) => a.row - b.row || a.column - b.column)
    },
  }
}

/** Texts that say a number count as that. */
function meaningOf(cell: Scalar, writing: ValueWriting): Scalar {
  const number = typeof cell === 'string' && DIGITS.test(cell) ? readValue(cell, writing)?.value : undefined
  return keyOf(number ?? cell)
}

interface Index {
  /** The first who asks goes through the list: beside each row of a ledger stands another list, from the top to that row. */
  isAsked?: true
  /** Numbers in texts are read otherwise in another language. */
  writing?: ValueWriting
  places?: ReadonlyMap<Scalar, readonly Place[]>
}

const indexOf = kept((): Index => ({}))

function placesOf(rows: Rows, writing: ValueWriting): ReadonlyMap<Scalar, readonly Place[]> {
  const places = new Map<Scalar, Place[]>()
  for (const [row, cells] of rows.entries())
    for (const [column, cell] of cells.entries()) {
      if (cell === null) continue
      const key = meaningOf(cell, writing)
      const known = places.get(key)
      if (known) known.push({ row, column })
      else places.set(key, [{ row, column }])
    }
  return places
}
