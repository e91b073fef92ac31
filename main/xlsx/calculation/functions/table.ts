// Cells or values that a function looks through, line by line.

import { Area, Fail, Matrix, REF, VALUE, type Rows, type Scalar, type Value } from '../values'
import type { Context, Kind } from './row'

type KeyOf = (value: Scalar) => Scalar

/** A row or column. */
export class Line {
  readonly #read: () => readonly Scalar[]
  /** What reads a column, which need not be read as a whole. */
  readonly #context: Context | undefined
  readonly #area: Area | undefined
  #cells: readonly Scalar[] | undefined

  constructor(read: () => readonly Scalar[], context?: Context, area?: Area) {
    this.#read = read
    this.#context = context
    this.#area = area
  }

  /** From the first to the last that is filled. */
  get cells(): readonly Scalar[] {
    return (this.#cells ??= this.#read())
  }

  /** Where a value stands, if that is known without going through the cells. */
  placesOf(key: Scalar, keyOf: KeyOf): readonly number[] | undefined {
    return this.#area && this.#context?.placesOf(key, this.#area, keyOf)
  }

  cellsAt(places: readonly number[]): readonly Scalar[] {
    return (this.#area && this.#context?.cellsAt(places, this.#area)) ?? places.map(place => this.cells[place] ?? null)
  }
}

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
    if (!(this.#value instanceof Area)) return new Line(() => this.rows.map(cells => cells[at] ?? null))
    const { sheet, startRow, startColumn, endRow } = this.#value
    const area = new Area(sheet, startRow, startColumn + at, endRow, startColumn + at)
    return new Line(() => this.#context.line(area), this.#context, area)
  }

  row(at: number): Line {
    if (!(this.#value instanceof Area)) return new Line(() => this.rows[at] ?? [])
    const { sheet, startRow, startColumn, endColumn } = this.#value
    return new Line(() => this.#context.line(new Area(sheet, startRow + at, startColumn, startRow + at, endColumn)))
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
  isOfValues: true,
  read(value, context) {
    if (value instanceof Fail) throw value
    return new Table(value, context)
  },
}

/** Cells that must be in the workbook. */
export const cellTable: Kind<Table> = {
  isSingle: false,
  isOfValues: true,
  read(value, context) {
    if (value instanceof Fail) throw value
    if (!(value instanceof Area)) throw VALUE
    return new Table(value, context)
  },
}
