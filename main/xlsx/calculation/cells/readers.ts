// Who reads a cell. Rows are the leaves of a tree, and an area stands in the few places that cover its rows, however many cells it has.

import type { CellArea } from '../../contract'
import type { Formula } from './formula'

/** As many as a sheet has: a power of 2. */
const ROWS = 2 ** 20
const COLUMNS = 2 ** 14
/** Wider areas stand in a list of their own instead of below each column. */
const MOST_COLUMNS = 8

type Tell = (reader: Formula) => void

export class Readers {
  readonly #cells = new Map<number, Formula | Set<Formula>>()
  readonly #narrow = new Map<number, Set<Formula>>()
  readonly #wide = new Map<number, Map<string, { startColumn: number; endColumn: number; readers: Set<Formula> }>>()
  /** A bit for each height of the tree at which something stands. */
  #heights = 0

  add({ startRow, startColumn, endRow, endColumn }: CellArea, reader: Formula): void {
    if (startRow === endRow && startColumn === endColumn) return this.addCell(startRow, startColumn, reader)
    let [low, high] = [startRow + ROWS, endRow + ROWS + 1]
    while (low < high) {
      if (low & 1) this.#put(low++, startColumn, endColumn, reader)
      if (high & 1) this.#put(--high, startColumn, endColumn, reader)
      low >>= 1
      high >>= 1
    }
  }

  addCell(row: number, column: number, reader: Formula): void {
    const key = row * COLUMNS + column
    const known = this.#cells.get(key)
    if (known === undefined) this.#cells.set(key, reader)
    else if (known instanceof Set) known.add(reader)
    else if (known !== reader) this.#cells.set(key, new Set([known, reader]))
  }

  each(row: number, column: number, tell: Tell): void {
    const readers = this.#cells.get(row * COLUMNS + column)
    if (readers instanceof Set) readers.forEach(tell)
    else if (readers) tell(readers)
    for (let part = row + ROWS; part >= 1; part >>= 1) {
      if ((this.#heights & heightOf(part)) === 0) continue
      this.#narrow.get(part * COLUMNS + column)?.forEach(tell)
      for (const wide of this.#wide.get(part)?.values() ?? [])
        if (column >= wide.startColumn && column <= wide.endColumn) wide.readers.forEach(tell)
    }
  }

  #put(part: number, startColumn: number, endColumn: number, reader: Formula): void {
    this.#heights |= heightOf(part)
    if (endColumn - startColumn < MOST_COLUMNS) {
      for (let column = startColumn; column <= endColumn; column++) found(this.#narrow, part * COLUMNS + column, newSet).add(reader)
      return
    }
    const wide = found(this.#wide, part, () => new Map())
    found(wide, `${startColumn}:${endColumn}`, () => ({ startColumn, endColumn, readers: new Set() })).readers.add(reader)
  }
}

function heightOf(part: number): number {
  return 1 << (31 - Math.clz32(part))
}

const newSet = (): Set<Formula> => new Set()

function found<Key, Value>(map: Map<Key, Value>, key: Key, make: () => Value): Value {
  let value = map.get(key)
  if (value === undefined) map.set(key, (value = make()))
  return value
}
