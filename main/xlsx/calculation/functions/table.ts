// Cells or values that a function looks through, line by line.

import { Area, Fail, Matrix, REF, VALUE, type Rows, type Scalar, type Value } from '../values'
import type { Context, Kind } from './row'

/** From the first cell of a row or column to the last that is filled. Of a long one the same record, until one of its cells changes. */
export type Line = readonly Scalar[]

export class Table {
  readonly height: number
  readonly width: number
  readonly #value: Exclude<Value, Fail>
  readonly #context: Context
  #rows: Rows | undefined

  constructor(value: Exclude<Value, Fail>, context: Context) {
    this.#value = value
    this.#context = context
    const isArea = value instanceof Area
    this.height = isArea ? value.endRow - value.startRow + 1 : value instanceof Matrix ? value.height : context.rows(value).length
    const [first] = value instanceof Matrix ? value.rows : isArea ? [] : context.rows(value)
    this.width = isArea ? value.endColumn - value.startColumn + 1 : (first?.length ?? 0)
  }

  get rows(): Rows {
    return (this.#rows ??= this.#context.rows(this.#value))
  }

  column(at: number): Line {
    if (!(this.#value instanceof Area)) return this.rows.map(cells => cells[at] ?? null)
    const { sheet, startRow, startColumn, endRow } = this.#value
    return this.#context.line(new Area(sheet, startRow, startColumn + at, endRow, startColumn + at))
  }

  row(at: number): Line {
    if (!(this.#value instanceof Area)) return this.rows[at] ?? []
    const { sheet, startRow, startColumn, endColumn } = this.#value
    return this.#context.line(new Area(sheet, startRow + at, startColumn, startRow + at, endColumn))
  }

  /** The longer side of a single row or column; of others one column after the other. */
  line(at: number): Line {
    return this.height === 1 ? this.row(0) : this.column(at)
  }

  get lineCount(): number {
    return this.height === 1 ? 1 : this.width
  }

  get lineLength(): number {
    return this.height === 1 ? this.width : this.height
  }

  cell(row: number, column: number): Scalar {
    if (row >= this.height || column >= this.width) return REF
    if (!(this.#value instanceof Area)) return this.rows[row]?.[column] ?? null
    return this.#context.cell(this.#value.sheet, this.#value.startRow + row, this.#value.startColumn + column)
  }

  hasSizeOf({ height, width }: Table): boolean {
    return this.height === height && this.width === width
  }
}

export const table: Kind<Table> = {
  isSingle: false,
  read(value, context) {
    if (value instanceof Fail) throw value
    return new Table(value, context)
  },
}

/** Cells that must be in the workbook. */
export const cellTable: Kind<Table> = {
  isSingle: false,
  read(value, context) {
    if (value instanceof Fail) throw value
    if (!(value instanceof Area)) throw VALUE
    return new Table(value, context)
  },
}
