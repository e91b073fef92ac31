// Functions and signs that want one value, and are given several: they have a result for each.

import { Area, Matrix, NA, type Rows, type Scalar, type Value } from '../values'

/** Calculated lists always mean each of their values, ranges only where several results have room. */
export function isMany(value: Value, { place }: { place: { isArray: boolean } }): boolean {
  return value instanceof Matrix || (place.isArray && value instanceof Area && !value.isCell)
}

/** `lists` holds the rows of those that are several, in the places of `values`. */
export function forEach(
  values: readonly Value[],
  lists: readonly (Rows | undefined)[],
  apply: (values: readonly Value[]) => Scalar,
): Matrix {
  let [height, width] = [0, 0]
  for (const rows of lists) {
    height = Math.max(height, rows?.length ?? 0)
    width = Math.max(width, rows?.[0]?.length ?? 0)
  }
  return new Matrix(
    Array.from({ length: height }, (_, row) =>
      Array.from({ length: width }, (__, column) =>
        apply(values.map((value, at) => (lists[at] ? valueIn(lists[at], row, column) : value))),
      ),
    ),
  )
}

/** The value of one row or column counts for all. */
export function valueIn(rows: Rows, row: number, column: number): Scalar {
  const cells = rows.length === 1 ? rows[0]! : rows[row]
  const value = cells?.length === 1 ? cells[0] : cells?.[column]
  return value === undefined ? NA : value
}
