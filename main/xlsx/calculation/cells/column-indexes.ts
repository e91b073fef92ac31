// Where each value of a column stands. Formulas that look for a value from the same row on share an index, however far down they look:
// beside each row of a list may stand how often its client was there before.

import type { Scalar } from '../values'

/** The same for all values that count as one. */
export type KeyOf = (value: Scalar) => Scalar

interface Index {
  keyOf: KeyOf
  startRow: number
  /** The last one that it knows. */
  endRow: number
  /** In rising order, counted from its first row. */
  places: Map<Scalar, number[]>
}

/** Shorter lists are gone through as quickly. */
const FEWEST_ROWS = 32
const MOST_INDEXES = 8

export class ColumnIndexes {
  readonly #values: readonly (Scalar | undefined)[]
  readonly #indexes: Index[] = []

  constructor(values: readonly (Scalar | undefined)[]) {
    this.#values = values
  }

  /** Undefined for the first who asks: going through the cells once takes less than an index. */
  places(key: Scalar, startRow: number, endRow: number, keyOf: KeyOf): readonly number[] | undefined {
    const last = Math.min(endRow, this.#values.length - 1)
    if (last - startRow < FEWEST_ROWS) return undefined
    const index = this.#indexes.find(one => one.startRow === startRow && one.keyOf === keyOf)
    if (!index) {
      this.#indexes.unshift({ keyOf, startRow, endRow: startRow - 1, places: new Map() })
      this.#indexes.length = Math.min(this.#indexes.length, MOST_INDEXES)
      return undefined
    }
    this.#grow(index, last)
    const found = index.places.get(key) ?? []
    return index.endRow === last ? found : found.slice(0, countUpTo(found, last - startRow))
  }

  change(row: number, before: Scalar | undefined, now: Scalar): void {
    for (const { keyOf, startRow, endRow, places } of this.#indexes) {
      if (row < startRow || row > endRow) continue
      const at = row - startRow
      const [old, fresh] = [places.get(keyOf(before ?? null)), places.get(keyOf(now))]
      old?.splice(countUpTo(old, at) - 1, 1)
      if (fresh) fresh.splice(countUpTo(fresh, at), 0, at)
      else if (now !== null) places.set(keyOf(now), [at])
    }
  }

  #grow(index: Index, last: number): void {
    const { keyOf, startRow, places } = index
    for (let row = index.endRow + 1; row <= last; row++) {
      const value = this.#values[row]
      if (value === undefined) continue
      const key = keyOf(value)
      const known = places.get(key)
      if (known) known.push(row - startRow)
      else places.set(key, [row - startRow])
    }
    index.endRow = Math.max(index.endRow, last)
  }
}

function countUpTo(places: readonly number[], last: number): number {
  let [low, high] = [0, places.length]
  while (low < high) {
    const middle = (low + high) >> 1
    if (places[middle]! <= last) low = middle + 1
    else high = middle
  }
  return low
}
