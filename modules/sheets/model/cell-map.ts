// Something for some cells of a sheet. A map never changes: `with` answers a new one that shares all untouched blocks with the old.

const BLOCK_ROWS = 128
const BLOCK_COLUMNS = 32
/** More than a sheet gets, with its new columns. */
const BLOCKS_ACROSS = 2 ** 15

export interface PlacedValue<T> {
  row: number
  column: number
  value: T
}

export class CellMap<T> {
  static readonly EMPTY = new CellMap<never>(new Map())
  /** By `blockOf`, and in each by `cellOf`: small numbers are found in half the time. */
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
    return this.#blocks.get(blockOf(row, column))?.get(cellOf(row, column))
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
      if (value === undefined) block.delete(cellOf(row, column))
      else block.set(cellOf(row, column), value)
    }
    for (const [key, block] of copied) if (block.size === 0) blocks.delete(key)
    return new CellMap(blocks)
  }

  /** What has been changed since an older map of the same sheet; blocks that both share are passed over. */
  *changesSince(older: CellMap<T>): Generator<PlacedValue<T | undefined> & { old: T | undefined }> {
    if (this === older) return
    for (const key of new Set([...this.#blocks.keys(), ...older.#blocks.keys()])) {
      const [now, then] = [this.#blocks.get(key), older.#blocks.get(key)]
      if (now === then) continue
      for (const cell of new Set([...(now?.keys() ?? []), ...(then?.keys() ?? [])])) {
        const [value, old] = [now?.get(cell), then?.get(cell)]
        if (value !== old) yield { row: rowOf(key, cell), column: columnOf(key, cell), value, old }
      }
    }
  }

  *[Symbol.iterator](): Generator<PlacedValue<T>> {
    for (const [key, block] of this.#blocks) {
      for (const [cell, value] of block) yield { row: rowOf(key, cell), column: columnOf(key, cell), value }
    }
  }
}

function blockOf(row: number, column: number): number {
  return Math.floor(row / BLOCK_ROWS) * BLOCKS_ACROSS + Math.floor(column / BLOCK_COLUMNS)
}

function cellOf(row: number, column: number): number {
  return (row % BLOCK_ROWS) * BLOCK_COLUMNS + (column % BLOCK_COLUMNS)
}

function rowOf(block: number, cell: number): number {
  return Math.floor(block / BLOCKS_ACROSS) * BLOCK_ROWS + Math.floor(cell / BLOCK_COLUMNS)
}

function columnOf(block: number, cell: number): number {
  return (block % BLOCKS_ACROSS) * BLOCK_COLUMNS + (cell % BLOCK_COLUMNS)
}
