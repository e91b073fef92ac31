// Something for some cells of a sheet. A map never changes: `with` answers a new one that shares all untouched blocks with the old.

const BLOCK_ROWS = 128
const BLOCK_COLUMNS = 32
/** More columns than a sheet gets, new ones included. */
const COLUMNS = 2 ** 20

export interface PlacedValue<T> {
  row: number
  column: number
  value: T
}

export class CellMap<T> {
  static readonly EMPTY = new CellMap<never>(new Map())
  readonly #blocks: ReadonlyMap<number, ReadonlyMap<number, T>>

  private constructor(blocks: ReadonlyMap<number, ReadonlyMap<number, T>>) {
    this.#blocks = blocks
  }

  static of<T>(values: Iterable<PlacedValue<T>>): CellMap<T> {
    return new CellMap<T>(new Map()).with(values)
  }

  get isEmpty(): boolean {
    return this.#blocks.size === 0
  }

  get(row: number, column: number): T | undefined {
    return this.#blocks.get(blockOf(row, column))?.get(row * COLUMNS + column)
  }

  /** Undefined takes a cell out. */
  with(changes: Iterable<{ row: number; column: number; value: T | undefined }>): CellMap<T> {
    const blocks = new Map(this.#blocks)
    const copied = new Map<number, Map<number, T>>()
    for (const { row, column, value } of changes) {
      const key = blockOf(row, column)
      let block = copied.get(key)
      if (!block) {
        copied.set(key, (block = new Map(blocks.get(key))))
        blocks.set(key, block)
      }
      if (value === undefined) block.delete(row * COLUMNS + column)
      else block.set(row * COLUMNS + column, value)
    }
    for (const [key, block] of copied) if (block.size === 0) blocks.delete(key)
    return new CellMap(blocks)
  }

  /** What has been changed since an older map of the same sheet; blocks that both share are passed over. */
  *changesSince(older: CellMap<T>): Generator<PlacedValue<T | undefined> & { old: T | undefined }> {
    for (const key of new Set([...this.#blocks.keys(), ...older.#blocks.keys()])) {
      const [now, then] = [this.#blocks.get(key), older.#blocks.get(key)]
      if (now === then) continue
      for (const cell of new Set([...(now?.keys() ?? []), ...(then?.keys() ?? [])])) {
        const [value, old] = [now?.get(cell), then?.get(cell)]
        if (value !== old) yield { row: Math.floor(cell / COLUMNS), column: cell % COLUMNS, value, old }
      }
    }
  }

  *[Symbol.iterator](): Generator<PlacedValue<T>> {
    for (const block of this.#blocks.values()) {
      for (const [key, value] of block) yield { row: Math.floor(key / COLUMNS), column: key % COLUMNS, value }
    }
  }
}

function blockOf(row: number, column: number): number {
  return Math.floor(row / BLOCK_ROWS) * (COLUMNS / BLOCK_COLUMNS) + Math.floor(column / BLOCK_COLUMNS)
}
