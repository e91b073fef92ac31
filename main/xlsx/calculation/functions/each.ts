// Functions and signs that want one value, and are given several: they have a result for each.

import { Area, CALC, Fail, Matrix, NA, type Rows, type Scalar, type Value } from '../values'

interface Surroundings {
  place: { isArray: boolean }
  rows(value: Value): Rows
}

interface List {
  rows: Rows
  height: number
  /** What stands in the rows that are left out. */
  below: readonly Scalar[]
}

const EMPTY: readonly Scalar[] = [null]
const MOST_RESULTS = 2 ** 24
/** So many are always written out. */
const FEW_ROWS = 10_000

/** Calculated lists always mean each of their values, ranges only where several results have room. */
export function isMany(value: Value, { place }: Pick<Surroundings, 'place'>): boolean {
  return value instanceof Matrix || (place.isArray && value instanceof Area && !value.isCell)
}

/** `isEach` tells which of the values are taken one by one. `apply` is given the same record each time. */
export function forEach(
  values: readonly Value[],
  context: Surroundings,
  apply: (values: readonly Value[]) => Scalar,
  isEach: (value: Value, at: number) => boolean = value => isMany(value, context),
): Matrix {
  const lists = values.map((value, at) => (isEach(value, at) ? listOf(value, context) : undefined))
  let [height, wholeHeight, width] = [0, 0, 0]
  for (const list of lists) {
    height = Math.max(height, list?.rows.length ?? 0)
    wholeHeight = Math.max(wholeHeight, list?.height ?? 0)
    width = Math.max(width, list?.rows[0]?.length ?? 0)
  }
  if (height * width > MOST_RESULTS) throw CALC
  const given = [...values]
  const resultsIn = (row: number): Scalar[] => {
    const cells = Array<Scalar>(width)
    for (let column = 0; column < width; column++) {
      for (let at = 0; at < lists.length; at++) if (lists[at]) given[at] = cellOf(lists[at]!, row, column)
      cells[column] = apply(given)
    }
    return cells
  }
  const rows: Scalar[][] = []
  for (let row = 0; row < height; row++) rows.push(resultsIn(row))
  return wholeHeight > height ? new Matrix(rows, { count: wholeHeight - height, cells: resultsIn(height) }) : new Matrix(rows)
}

/** The value of one row or column counts for all. */
export function valueIn(rows: Rows, row: number, column: number): Scalar {
  return cellOf({ rows, height: rows.length, below: EMPTY }, row, column)
}

/** With the rows below, unless these are many and hold nothing that counts. */
export function wholeRows({ rows, below }: Matrix): Rows {
  if (!below || (below.count > FEW_ROWS && below.cells.every(cell => !cell))) return rows
  // One error says as much as a million.
  const count = below.count > FEW_ROWS && below.cells.some(cell => cell instanceof Fail) ? 1 : below.count
  return [...rows, ...Array.from({ length: count }, () => below.cells)]
}

function listOf(value: Value, context: Surroundings): List {
  if (value instanceof Matrix) return { rows: value.rows, height: value.height, below: value.below?.cells ?? EMPTY }
  const rows = context.rows(value)
  return { rows, height: value instanceof Area ? value.endRow - value.startRow + 1 : rows.length, below: EMPTY }
}

function cellOf({ rows, height, below }: List, row: number, column: number): Scalar {
  if (row >= height && height > 1) return NA
  const cells = height === 1 ? rows[0]! : (rows[row] ?? below)
  const value = cells.length === 1 ? cells[0] : cells[column]
  return value === undefined ? NA : value
}
