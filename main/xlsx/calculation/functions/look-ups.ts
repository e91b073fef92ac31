// Functions that look for a value in a row or column, and tell where it stands or what stands beside it.

import { ANY_WILDCARD, matchesPattern, readPattern } from '../../package'
import { Area, Fail, Matrix, NA, REF, VALUE, type Scalar, type Value } from '../values'
import { scalar, truth, whatever, whole, within } from './kinds'
import { compareValues, isOfOneKind, keyOf } from './order'
import { omittable, optional, row, type Context, type Kind } from './row'
import { table, type Line, type Table } from './table'

/** An empty cell is looked for as 0. */
const wanted: Kind<Exclude<Scalar, Fail | null>> = { isSingle: true, read: (value, context) => scalar.read(value, context) ?? 0 }

/** Which column or row has the result: where that cannot be told, there is none. */
const resultPlace: Kind<number> = {
  isSingle: true,
  read(value, context) {
    try {
      return whole.read(value, context)
    } catch (error) {
      throw error instanceof Fail ? REF : error
    }
  },
}

/** All of a list that has one row or one column. */
function lineOf(list: Table, error = VALUE): Line {
  if (list.lineCount > 1) throw error
  return list.line(0)
}

/** Where a value stands first, or -1. */
function placeOf(line: Line, value: Scalar): number {
  const key = keyOf(value)
  const known = line.placesOf(key, keyOf)
  return known ? (known[0] ?? -1) : line.cells.findIndex(cell => typeof cell === typeof value && keyOf(cell) === key)
}

function placeLike(line: Line, value: Scalar): number {
  if (typeof value !== 'string' || !ANY_WILDCARD.test(value)) return placeOf(line, value)
  const pattern = readPattern(value)
  return line.cells.findIndex(cell => typeof cell === 'string' && matchesPattern(cell, pattern))
}

/**
 * Where the last value stands that does not come behind the wanted one, or -1. The list counts as sorted; where it is not, the same one is
 * found as elsewhere. Errors and values of other kinds are passed over.
 */
function nearestSorted({ cells }: Line, value: Scalar): number {
  let [low, high, found] = [0, cells.length - 1, -1]
  while (low <= high) {
    const middle = (low + high) >> 1
    let at = middle
    while (at <= high && !isOfOneKind(cells[at]!, value)) at++
    const order = at > high ? 1 : compareValues(cells[at]!, value)
    if (order === 0) {
      while (at < high && isOfOneKind(cells[at + 1]!, value) && compareValues(cells[at + 1]!, value) === 0) at++
      return at
    }
    if (order < 0) {
      found = at
      low = at + 1
    } else high = middle - 1
  }
  return found
}

/** In a list from the largest to the smallest: the first that is the wanted one, or the last one larger. */
function nearestFalling({ cells }: Line, value: Scalar): number {
  let found = -1
  for (const [at, cell] of cells.entries()) {
    if (!isOfOneKind(cell, value)) continue
    const order = compareValues(cell, value)
    if (order < 0) break
    found = at
    if (order === 0) break
  }
  return found
}

/** Where the value stands that comes next before (-1) or after (1) the wanted one, in a list in any order. */
function nearestOfAll({ cells }: Line, value: Scalar, side: number, isFromEnd: boolean): number {
  let best = -1
  for (let step = 0; step < cells.length; step++) {
    const at = isFromEnd ? cells.length - 1 - step : step
    const cell = cells[at]!
    if (!isOfOneKind(cell, value) || compareValues(cell, value) * side < 0) continue
    if (best < 0 || compareValues(cell, cells[best]!) * side < 0) best = at
  }
  return best
}

/** As the older functions look: the nearest one unless FALSE or 0 is said. */
function place(line: Line, value: Scalar, isNear: boolean): number {
  return isNear ? nearestSorted(line, value) : placeLike(line, value)
}

/** As XLOOKUP and XMATCH do. `match`: exact, or else the next smaller (-1) or larger (1), or with wildcards (2). */
function placeInAnyOrder(line: Line, value: Scalar, match: number, search: number): number {
  const isFromEnd = search === -1
  if (match === 2) {
    if (!isFromEnd || typeof value !== 'string') return placeLike(line, value)
    const pattern = readPattern(value)
    return line.cells.findLastIndex(cell => typeof cell === 'string' && matchesPattern(cell, pattern))
  }
  const key = keyOf(value)
  const exact = isFromEnd ? line.cells.findLastIndex(cell => keyOf(cell) === key) : placeOf(line, value)
  return exact >= 0 || match === 0 ? exact : nearestOfAll(line, value, match, isFromEnd)
}

const match = within(whole, -1, 2, VALUE)
const search = within(whole, -2, 2, VALUE)

/** What stands beside the place that was found, in all columns or rows of the results. */
function beside(results: Exclude<Value, Fail>, at: number, isWide: boolean, context: Context): Value {
  if (results instanceof Area) {
    const { sheet, startRow, startColumn, endRow, endColumn } = results
    return isWide
      ? new Area(sheet, startRow, startColumn + at, endRow, startColumn + at)
      : new Area(sheet, startRow + at, startColumn, startRow + at, endColumn)
  }
  const rows = context.rows(results)
  const found = isWide ? rows.map(cells => [cells[at] ?? NA]) : [rows[at] ?? [NA]]
  return found.length === 1 && found[0]!.length === 1 ? found[0]![0]! : new Matrix(found)
}

export const LOOK_UPS = {
  VLOOKUP: row(
    [wanted, table, resultPlace, optional(truth, true)],
    ([value, list, column, isNear]) => {
      if (column < 1) return VALUE
      if (column > list.width) return REF
      const at = place(list.column(0), value, isNear)
      return at < 0 ? NA : list.cell(at, column - 1)
    },
    { takesArrays: true },
  ),
  HLOOKUP: row(
    [wanted, table, resultPlace, optional(truth, true)],
    ([value, list, line, isNear]) => {
      if (line < 1) return VALUE
      if (line > list.height) return REF
      const at = place(list.row(0), value, isNear)
      return at < 0 ? NA : list.cell(line - 1, at)
    },
    { takesArrays: true },
  ),
  /** In a table it looks along the longer side, and takes what stands at the other end. */
  LOOKUP: row(
    [wanted, table, optional(table)],
    ([value, list, results]) => {
      const isWide = list.width > list.height
      const at = nearestSorted(isWide ? list.row(0) : list.column(0), value)
      if (at < 0) return NA
      const from = results ?? list
      const isRow = results ? results.height === 1 && results.width > 1 : isWide
      return isRow ? from.cell(from.height - 1, at) : from.cell(at, from.width - 1)
    },
    { takesArrays: true },
  ),
  MATCH: row([wanted, table, optional(whole, 1)], ([value, list, kind]) => {
    const line = lineOf(list, NA)
    const at = kind === 0 ? placeLike(line, value) : kind > 0 ? nearestSorted(line, value) : nearestFalling(line, value)
    return at < 0 ? NA : at + 1
  }),
  XMATCH: row([wanted, table, omittable(match, 0), omittable(search, 1)], ([value, list, how, order]) => {
    const at = placeInAnyOrder(lineOf(list), value, how, order)
    return at < 0 ? NA : at + 1
  }),
  XLOOKUP: row(
    [wanted, table, whatever, omittable(whatever, NA), omittable(match, 0), omittable(search, 1)],
    ([value, list, results, otherwise, how, order], context) => {
      const at = placeInAnyOrder(lineOf(list), value, how, order)
      return at < 0 ? otherwise : beside(results, at, list.height === 1 && list.width > 1, context)
    },
  ),
}
