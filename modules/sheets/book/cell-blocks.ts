// The cells of the file, read block by block as they are wanted. Only so many blocks are kept: a page that has scrolled over a million
// rows takes no more memory than one that has just opened.

import {
  MAX_RANGE_CELLS,
  type CellArea,
  type CellRange,
  type CellScalar,
  type PackedCells,
  type StoredRun,
  type WorkbookRangeRequest,
} from '../../../main/xlsx/contract'

export interface CellRecord {
  column: number
  value: CellScalar
  styleIndex: number
  formula: string | undefined
  rich: readonly StoredRun[] | undefined
}

/** In the order of their columns. */
export interface StoredRow {
  row: number
  cells: readonly CellRecord[]
}

export interface CellBlocksOptions {
  sessionId: string
  read: (request: WorkbookRangeRequest) => Promise<Uint8Array>
  /** New cells can be shown. */
  arrived: () => void
  /** Whoever looks at empty cells wonders by now whether there are others. */
  lasting: (isLasting: boolean) => void
  failed: (error: unknown) => void
}

interface Block {
  sheetId: string
  row: number
  column: number
  lastUse: number
  /** Missing until it has been read. */
  cells?: ReadonlyMap<number, CellRecord>
}

const ROWS = 64
const COLUMNS = 32
const BLOCKS_ACROSS = 512
const MAX_BLOCKS = 800
const MAX_REQUESTS = 4
const RETRY_MS = 3_000
const LONG_MS = 300

export class CellBlocks {
  readonly #options: CellBlocksOptions
  readonly #sheets = new Map<string, Map<number, Block>>()
  #count = 0
  #wanted: Block[] = []
  #running = 0
  #patience: ReturnType<typeof setTimeout> | undefined
  /** Calls of `request`, by which blocks tell when they were last used. */
  #calls = 0

  constructor(options: CellBlocksOptions) {
    this.#options = options
  }

  get isReading(): boolean {
    return this.#running > 0
  }

  /** Undefined while it has not been read, null for an empty cell. Places count as in the file. */
  at(sheetId: string, row: number, column: number): CellRecord | null | undefined {
    const block = this.#find(sheetId, row, column) ?? this.#want(sheetId, row, column)
    block.lastUse = this.#calls
    return cellOf(block, row, column)
  }

  /** The same without asking for it. */
  peek(sheetId: string, row: number, column: number): CellRecord | null | undefined {
    const block = this.#find(sheetId, row, column)
    return block && cellOf(block, row, column)
  }

  /** Reads what was wanted since the last call: blocks that have been scrolled past meanwhile are not read. */
  request(): void {
    this.#calls++
    const wanted = this.#wanted
    this.#wanted = []
    for (const block of wanted) {
      if (this.#running < MAX_REQUESTS) void this.#read(block)
      else this.#forget(block)
    }
  }

  /** All cells of an area that hold something, many at a time, for commands that need more than is shown. Nothing of it is kept. */
  async *readArea(sheetId: string, { startRow, endRow, startColumn, endColumn }: CellArea): AsyncGenerator<readonly StoredRow[]> {
    const rows = Math.max(1, Math.floor(MAX_RANGE_CELLS / (endColumn - startColumn + 1)))
    for (let row = startRow; row <= endRow; row += rows) {
      const range = { startRow: row, endRow: Math.min(endRow, row + rows - 1), startColumn, endColumn }
      yield await this.#rowsIn(sheetId, range)
    }
  }

  async #rowsIn(sheetId: string, range: CellRange): Promise<StoredRow[]> {
    const { read, sessionId } = this.#options
    return unpackCells(await read({ sessionId, sheetId, range }), range)
  }

  #find(sheetId: string, row: number, column: number): Block | undefined {
    return this.#sheets.get(sheetId)?.get(keyOf(row, column))
  }

  #want(sheetId: string, row: number, column: number): Block {
    const block: Block = { sheetId, row: row - (row % ROWS), column: column - (column % COLUMNS), lastUse: this.#calls }
    const sheet = this.#sheets.get(sheetId) ?? new Map<number, Block>()
    this.#sheets.set(sheetId, sheet.set(keyOf(row, column), block))
    this.#count++
    this.#wanted.push(block)
    return block
  }

  #forget({ sheetId, row, column }: Block): void {
    if (this.#sheets.get(sheetId)?.delete(keyOf(row, column))) this.#count--
  }

  async #read(block: Block): Promise<void> {
    const { sheetId, row, column } = block
    const { arrived, failed, lasting } = this.#options
    this.#running++
    this.#patience ??= setTimeout(() => lasting(true), LONG_MS)
    try {
      const range = { startRow: row, endRow: row + ROWS - 1, startColumn: column, endColumn: column + COLUMNS - 1 }
      const cells = new Map<number, CellRecord>()
      for (const { row: at, cells: ofRow } of await this.#rowsIn(sheetId, range)) {
        for (const cell of ofRow) cells.set((at - row) * COLUMNS + cell.column - column, cell)
      }
      block.cells = cells
      this.#forgetOldest()
    } catch (error) {
      failed(error)
      // The block is wanted again at the next painting, which must not ask at once.
      setTimeout(() => {
        this.#forget(block)
        arrived()
      }, RETRY_MS)
    } finally {
      this.#running--
      if (this.#running === 0) {
        clearTimeout(this.#patience)
        this.#patience = undefined
        lasting(false)
      }
      arrived()
    }
  }

  #forgetOldest(): void {
    if (this.#count <= MAX_BLOCKS) return
    const known = [...this.#sheets.values()].flatMap(sheet => [...sheet.values()]).filter(({ cells }) => cells)
    for (const block of known.toSorted((a, b) => a.lastUse - b.lastUse).slice(0, MAX_BLOCKS / 4)) this.#forget(block)
  }
}

function unpackCells(bytes: Uint8Array, { startRow, startColumn, endColumn }: CellRange): StoredRow[] {
  const { rows, values, styles, more } = JSON.parse(new TextDecoder().decode(bytes)) as PackedCells
  const rest = new Map(more.map(one => [one.at, one]))
  const width = endColumn - startColumn + 1
  return rows.map((row, at) => {
    const cells: CellRecord[] = []
    for (let column = 0, place = at * width; column < width; column++, place++) {
      const [value, styleIndex, other] = [values[place]!, styles[place]!, rest.get(place)]
      if (value === null && styleIndex === 0 && !other) continue
      cells.push({ column: startColumn + column, value, styleIndex, formula: other?.formula, rich: other?.rich })
    }
    return { row: startRow + row, cells }
  })
}

function keyOf(row: number, column: number): number {
  return Math.floor(row / ROWS) * BLOCKS_ACROSS + Math.floor(column / COLUMNS)
}

function cellOf({ cells, row, column }: Block, atRow: number, atColumn: number): CellRecord | null | undefined {
  return cells && (cells.get((atRow - row) * COLUMNS + atColumn - column) ?? null)
}
