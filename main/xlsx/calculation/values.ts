// What formulas calculate with.

/** An error that a cell shows. There is one of each, so they are compared as they are; readers of arguments throw them. */
export class Fail extends Error {
  private constructor(readonly code: string) {
    super(code)
  }

  static readonly #known = new Map<string, Fail>()

  static of(code: string): Fail {
    const known = Fail.#known.get(code) ?? new Fail(code)
    Fail.#known.set(code, known)
    return known
  }
}

export const VALUE = Fail.of('#VALUE!')
export const NA = Fail.of('#N/A')
export const REF = Fail.of('#REF!')
export const DIV0 = Fail.of('#DIV/0!')
export const NUM = Fail.of('#NUM!')
export const NAME = Fail.of('#NAME?')
export const NULL = Fail.of('#NULL!')
export const SPILL = Fail.of('#SPILL!')
export const CALC = Fail.of('#CALC!')
export const CIRCLE = Fail.of('#CIRC!')
/** No program reads it, or it would take without end. */
export const UNREADABLE = Fail.of('#ERROR!')
export const TOO_LONG = Fail.of('#N/IMPL!')

/**
 * Thrown for what nobody here knows: functions of macros, cells of workbooks that are not there, facts about other programs. The formula
 * keeps the result that its file has.
 */
export class Unknown extends Error {
  /** `shown`: where there is no such result. */
  constructor(
    what: string,
    readonly shown = NAME,
  ) {
    super(what)
  }
}

/** What one cell holds. An empty cell is `null`. */
export type Scalar = number | string | boolean | null | Fail

/** Cells of one sheet, which is named by its place in the workbook. All count from 0, and the ends belong to it. */
export class Area {
  constructor(
    readonly sheet: number,
    readonly startRow: number,
    readonly startColumn: number,
    readonly endRow: number,
    readonly endColumn: number,
  ) {}

  get isCell(): boolean {
    return this.startRow === this.endRow && this.startColumn === this.endColumn
  }
}

/** Several areas in one: `(A1:A3,C1:C3)`. */
export class Areas {
  constructor(readonly areas: readonly Area[]) {}
}

/** Calculated values, row by row, all rows equally long. */
export class Matrix {
  /** `below`: rows that are all alike. Most of a whole column is empty. */
  constructor(
    readonly rows: Rows,
    readonly below?: { count: number; cells: readonly Scalar[] },
  ) {}

  get height(): number {
    return this.rows.length + (this.below?.count ?? 0)
  }
}

/** What `LAMBDA` makes. */
export class Lambda {
  constructor(
    readonly size: number,
    readonly call: (values: readonly Value[]) => Value,
  ) {}
}

export type Value = Scalar | Area | Areas | Matrix | Lambda

export type Rows = readonly (readonly Scalar[])[]
