// A function is a row of a table: what it takes, and what it makes of that.
//
//   LEFT: row([text, optional(number, 1)], ([whole, count]) => whole.slice(0, count)),
//   SUMIFS: row([area, rest(area, criterion)], ([sums, conditions], context) => …),
//
// Arguments arrive as their kinds read them. A kind throws the error that the function then gives. Who gives a range or a list to a kind
// that wants one value gets a result for each of them, where the formula may have several.

import type { ValueWriting } from '../../number-format'
import type { Sum } from '../sum'
import { CALC, Fail, Matrix, Area, Areas, VALUE, type Rows, type Scalar, type Value } from '../values'
import { forEach, isMany } from './each'

/** Where a formula stands. */
export interface Place {
  sheet: number
  row: number
  column: number
  /** Whether it may have several results; older formulas want the one cell of a range that is in their own row or column. */
  isArray: boolean
}

/** What a function may ask for besides its arguments. */
export interface Context {
  readonly place: Place
  /** How the user writes numbers and dates, within texts too. */
  readonly writing: ValueWriting
  readonly workbook: WorkbookFacts
  /**
   * Cells of areas up to the last filled row and column of their sheet; of any other value what it holds. A long area is the same record
   * until one of its cells changes, so what a function finds out about it may be kept beside it, in a WeakMap.
   */
  rows(value: Value): Rows
  /** The filled cells of a value, one after the other: for totals, which look at a great many. */
  filled(value: Value): readonly Scalar[]
  /** One row or column up to its last filled cell. Of a long one the same record until one of its cells changes. */
  line(area: Area): readonly Scalar[]
  /**
   * Where a value stands in a column, counted from the first row of the area. `keyOf` tells what counts as the same. Undefined where going
   * through the cells is as quick.
   */
  placesOf(key: Scalar, area: Area, keyOf: (value: Scalar) => Scalar): readonly number[] | undefined
  /** Some cells of a column, by their places in the area. */
  cellsAt(places: readonly number[], area: Area): readonly Scalar[]
  /** What the numbers of one column come to. */
  sumOf(area: Area): Sum
  cell(sheet: number, row: number, column: number): Scalar
  /** Where formulas stand. Whoever asks reads the cells, too. */
  formulasIn(area: Area): Iterable<{ row: number; column: number; text: string }>
  /** What is written in a cell, with its "=". */
  formula(sheet: number, row: number, column: number): string | undefined
  /** Rows that a filter has hidden, or those that somebody hid by hand too. */
  hiddenRows(sheet: number, by: 'filter' | 'anybody'): ReadonlySet<number>
  /** The present moment in days, as the workbook counts them. */
  now(): number
}

export interface WorkbookFacts {
  sheets: readonly string[]
  folder: string
  name: string
  /** The number format of the user's own money, in which "0" stands for the number. */
  money: string
}

export interface Kind<Read> {
  /** Wants one value, and is called for each of several. */
  isSingle: boolean
  /** The function wants nothing of several cells but their values: where they are makes no difference. */
  isOfValues?: true
  read: (value: Value, context: Context) => Read
  /** What stands for a missing argument; one that is there without a value, as in `ROUND(A1,)`, is read as an empty cell. */
  missing?: { value: Read }
  /** Takes all arguments from here on, so many at a time. */
  rest?: readonly Kind<unknown>[]
}

type Given<Kinds extends readonly Kind<unknown>[]> = { -readonly [At in keyof Kinds]: Kinds[At] extends Kind<infer Read> ? Read : never }

export interface FunctionRow {
  kinds: readonly Kind<unknown>[]
  apply: (given: never, context: Context) => Value
  /** The function's arguments are calculated as in array formulas, wherever it stands. */
  takesArrays?: true
  /** Changes by itself. */
  isVolatile?: true
}

export function row<const Kinds extends readonly Kind<unknown>[]>(
  kinds: Kinds,
  apply: (given: Given<Kinds>, context: Context) => Value,
  marks: Pick<FunctionRow, 'takesArrays' | 'isVolatile'> = {},
): FunctionRow {
  return { kinds, apply: apply as FunctionRow['apply'], ...marks }
}

export function optional<Read>(kind: Kind<Read>): Kind<Read | undefined>
export function optional<Read, Otherwise>(kind: Kind<Read>, otherwise: Otherwise): Kind<Read | Otherwise>
export function optional(kind: Kind<unknown>, otherwise?: unknown): Kind<unknown> {
  return { ...kind, missing: { value: otherwise } }
}

/** The same, where an argument without a value counts as missing too: `ADDRESS(1,1,,,"Rent")`. */
export function omittable<Read>(kind: Kind<Read>): Kind<Read | undefined>
export function omittable<Read, Otherwise>(kind: Kind<Read>, otherwise: Otherwise): Kind<Read | Otherwise>
export function omittable(kind: Kind<unknown>, otherwise?: unknown): Kind<unknown> {
  return optional({ ...kind, read: (value, context) => (value === null ? otherwise : kind.read(value, context)) }, otherwise)
}

/** One kind gives a list of what it reads, several give a list of their groups. */
export function rest<Read>(kind: Kind<Read>): Kind<Read[]>
export function rest<const Kinds extends readonly [Kind<unknown>, Kind<unknown>, ...Kind<unknown>[]]>(...kinds: Kinds): Kind<Given<Kinds>[]>
export function rest(...kinds: Kind<unknown>[]): Kind<unknown[]> {
  return { isSingle: false, read: () => [], rest: kinds }
}

/** Whether it comes to the same wherever these values stand. */
export function readsValuesAlone({ kinds }: Pick<FunctionRow, 'kinds'>): boolean {
  return kinds.every(({ isSingle, isOfValues, rest: others }) => isSingle || isOfValues || (others && readsValuesAlone({ kinds: others })))
}

/** Calls a function with values; nothing stands for an argument that is left out at the end. */
export function call(row: FunctionRow, values: readonly Value[], context: Context): Value {
  const kinds = kindsFor(row, values.length)
  if (!kinds) return VALUE
  if (!values.some((value, at) => kinds[at]!.isSingle && isMany(value, context))) return applied(row, kinds, values, context)
  const isEach = (value: Value, at: number): boolean => kinds[at]!.isSingle && isMany(value, context)
  return forEach(values, context, one => single(applied(row, kinds, one, context), context), isEach)
}

/** The one value that is meant: of a range that in the formula's own row or column. */
export function single(value: Value, context: Pick<Context, 'place' | 'cell'>): Scalar {
  if (value === null || typeof value !== 'object' || value instanceof Fail) return value
  if (value instanceof Matrix) return value.rows[0]?.[0] ?? null
  if (!(value instanceof Area)) return value instanceof Areas ? VALUE : CALC
  const { sheet, startRow, startColumn, endRow, endColumn, isCell } = value
  const { place } = context
  if (isCell || place.isArray) return context.cell(sheet, startRow, startColumn)
  if (startColumn === endColumn && place.row >= startRow && place.row <= endRow) return context.cell(sheet, place.row, startColumn)
  if (startRow === endRow && place.column >= startColumn && place.column <= endColumn) return context.cell(sheet, startRow, place.column)
  return VALUE
}

/** A kind for each argument; undefined where they are too few or too many. */
function kindsFor({ kinds }: FunctionRow, count: number): readonly Kind<unknown>[] | undefined {
  const last = kinds.at(-1)?.rest
  if (!last) return count <= kinds.length && kinds.slice(count).every(({ missing }) => missing) ? kinds : undefined
  const first = kinds.slice(0, -1)
  if (count < first.length) return first.slice(count).every(({ missing }) => missing) ? first : undefined
  if ((count - first.length) % last.length !== 0) return undefined
  return [...first, ...Array.from({ length: count - first.length }, (_, at) => last[at % last.length]!)]
}

function applied({ kinds, apply }: FunctionRow, each: readonly Kind<unknown>[], values: readonly Value[], context: Context): Value {
  try {
    const read = each.map((kind, at) => (at < values.length ? kind.read(values[at]!, context) : kind.missing?.value))
    const group = kinds.at(-1)?.rest?.length
    if (group === undefined) return finite(apply(read as never, context))
    const first = kinds.length - 1
    const others = read.slice(first)
    const groups =
      group === 1 ? others : Array.from({ length: others.length / group }, (_, at) => others.slice(at * group, (at + 1) * group))
    return finite(
      apply([...read.slice(0, first), ...Array.from({ length: first - Math.min(first, read.length) }), groups] as never, context),
    )
  } catch (error) {
    if (error instanceof Fail) return error
    throw error
  }
}

function finite(value: Value): Value {
  return typeof value === 'number' && !Number.isFinite(value) ? Fail.of('#NUM!') : value
}
