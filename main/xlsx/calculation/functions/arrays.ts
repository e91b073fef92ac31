// Functions that make lists of cells and of other lists: parts of them, in another order, one beside the other; and where cells stand.

import { LAST_ROW } from '../../contract'
import { columnToLetters } from '../../package'
import { Area, Areas, CALC, Fail, Matrix, NA, NUM, VALUE, type Rows, type Scalar, type Value } from '../values'
import { anything, area, cells, number, numberRows, rows, text, toTruth, truth, whatever, whole, within } from './kinds'
import { compareValues, keyOf } from './order'
import { omittable, optional, rest, row, type Context, type FunctionRow, type Kind } from './row'
import { sum } from './summaries'
import { table } from './table'

/** Most of what a single formula may make. */
const MOST_CELLS = 2 ** 24
/** Numbers that are multiplied: seconds. */
const MOST_PRODUCTS = 2 ** 28

/**
 * A result without cells becomes an error value, since a `Matrix` here has at least one cell.
 * Functions that may leave nothing over, such as TAKE with 0, rely on this.
 */
function matrix(found: Rows): Value {
  return found.length === 0 || found[0]!.length === 0 ? CALC : new Matrix(found)
}

/** Missing cells are filled. */
function filled(found: Rows, filling: Scalar = NA): Rows {
  // The 0 matters for an empty list, where `Math.max()` alone would be -Infinity.
  const width = Math.max(0, ...found.map(line => line.length))
  return found.map(line =>
    line.length === width ? line : Array.from({ length: width }, (_, at) => (at < line.length ? line[at]! : filling)),
  )
}

/**
 * The first line sets how many lines come out, so longer lines below it would lose cells. HSTACK
 * and VSTACK therefore go through `filled`.
 */
function transposed(found: Rows): Rows {
  return (found[0] ?? []).map((_, column) => found.map(line => line[column] ?? null))
}

/**
 * The size is checked before any cell is made. 4096 by 4096 is exactly the limit and still
 * allowed; a height or width of 0 ends as CALC in `matrix`.
 */
export function generated(height: number, width: number, make: (row: number, column: number) => Scalar): Value {
  if (height * width > MOST_CELLS) return NUM
  return matrix(Array.from({ length: height }, (_, at) => Array.from({ length: width }, (__, column) => make(at, column))))
}

/** ROW and COLUMN: of the formula itself, or of cells, and then of each where several results have room. */
function placeOf(
  own: (context: Context) => number,
  ends: (given: Area, context: Context) => [number, number],
  isRow: boolean,
): FunctionRow {
  return row([optional(area)], ([given], context) => {
    if (!given) return own(context) + 1
    const [first, last] = ends(given, context)
    // Where only one value has room, the first row or column is the answer, counted from 1.
    if (first === last || !context.place.isArray) return first + 1
    const numbers = Array.from({ length: last - first + 1 }, (_, at) => first + at + 1)
    if (!isRow) return new Matrix([numbers])
    // The first empty row stands for all below it: that is the one which formulas look for.
    const below = given.endRow > last ? { count: given.endRow - last, cells: [last + 2] } : undefined
    return new Matrix(
      numbers.map(one => [one]),
      below,
    )
  })
}

/** The rows that others see of whole columns. */
function rowsOf({ sheet, startRow, startColumn, endRow, endColumn }: Area, context: Context): [number, number] {
  // Only whole columns in an array formula are cut to the rows that `context.rows` gives. Other
  // areas keep their written ends, even where they are empty.
  if (startRow > 0 || endRow < LAST_ROW || !context.place.isArray) return [startRow, endRow]
  // At least one row is left, so columns without any rows still answer with row 0.
  return [0, Math.max(1, context.rows(new Area(sheet, startRow, startColumn, endRow, endColumn)).length) - 1]
}

/** Errors come behind all values, and empty cells last, whatever the order. */
function orderOf(a: Scalar, b: Scalar, order: number): number {
  const [x, y] = [a, b].map(cell => (cell === null ? 2 : cell instanceof Fail ? 1 : 0)) as [number, number]
  // `order` turns only the comparison of two values, so -1 does not bring errors or empty cells to
  // the front. Two errors, or two empty cells, count as equal and leave the decision to the next
  // key.
  return x !== y ? x - y : x > 0 ? 0 : compareValues(a, b) * order
}

const direction: Kind<readonly number[]> = {
  isSingle: false,
  read(value, context) {
    const found = cells.read(value, context).map(Number)
    // Whatever is not 1 or -1 is refused, also a text that gives NaN and an empty cell that gives
    // 0.
    if (found.some(one => Math.abs(one) !== 1)) throw VALUE
    return found
  },
}

/**
 * Sorts places instead of lines, because the keys look up their cells by the original place. SORT
 * takes its keys from the lines themselves, SORTBY from other lists.
 */
function sortedRows(found: Rows, keys: readonly ((at: number) => Scalar)[], orders: readonly number[]): Rows {
  const places = found.map((_, at) => at)
  places.sort((a, b) => {
    for (const [at, key] of keys.entries()) {
      // If there are fewer orders than keys, the last one holds for the rest: three keys with 1
      // and -1 are sorted by 1, -1, -1.
      const order = orderOf(key(a), key(b), orders[at] ?? orders.at(-1) ?? 1)
      if (order !== 0) return order
    }
    // Equal lines keep their former sequence, also when sorted downward.
    return a - b
  })
  return places.map(at => found[at]!)
}

function unique(found: Rows, isOnce: boolean): Rows {
  // The type is part of the key, so the number 1 and the text "1" stay different.
  const keys = found.map(line => line.map(cell => `${typeof cell} ${String(keyOf(cell))}`).join('\n'))
  /** Where each stands first, and how often it is there. */
  const known = new Map<string, { first: number; count: number }>()
  for (const [at, key] of keys.entries()) known.set(key, { first: known.get(key)?.first ?? at, count: (known.get(key)?.count ?? 0) + 1 })
  return found.filter((_, at) => {
    // Of 3, 5, 3 the first 3 and the 5 are kept; with `isOnce` only the 5, as 3 is there twice.
    const { first, count } = known.get(keys[at]!)!
    return first === at && (!isOnce || count === 1)
  })
}

/** So many from the beginning, or from the end if below 0. */
function taken<One>(all: readonly One[], count: number | undefined): readonly One[] {
  // Of 1, 2, 3 a count of 2 takes 1, 2 and -2 takes 2, 3. A count beyond the length takes all, and
  // 0 takes none.
  return count === undefined ? all : count < 0 ? all.slice(count) : all.slice(0, count)
}

/**
 * The counterpart of `taken`: of 1, 2, 3 a count of 2 leaves 3, and -2 leaves 1.
 */
function dropped<One>(all: readonly One[], count: number | undefined): readonly One[] {
  return count === undefined ? all : count < 0 ? all.slice(0, count) : all.slice(count)
}

/**
 * Places count from 1, or from the end if below 0: 2 is the second line, -1 the last. The same
 * line may be chosen repeatedly. A 0, a text or a place beyond the lines throws VALUE.
 */
function chosen(found: Rows, places: readonly (readonly Scalar[])[]): Rows {
  return places.flat().map(place => {
    const line = typeof place === 'number' && place !== 0 ? found.at(place > 0 ? Math.trunc(place) - 1 : Math.trunc(place)) : undefined
    if (!line) throw VALUE
    return line
  })
}

/** What TOCOL and TOROW leave out: empty cells (1), errors (2) or both (3). */
function inOneLine(found: Rows, leftOut: number, isByColumn: boolean): Scalar[] {
  return (isByColumn ? transposed(found) : found)
    .flat()
    .filter(cell => !(cell === null && leftOut % 2 === 1) && !(cell instanceof Fail && leftOut >= 2))
}

/** In lines of so many. */
function wrapped(found: Rows, count: number, filling: Scalar): Rows {
  const line = found.flat()
  // Fewer cells than `count` make one shorter line without filling: 3 cells in lines of 5 stay 3
  // wide. But 7 cells in lines of 3 make three lines, the last with one cell and two fillings.
  const width = Math.min(count, line.length)
  return Array.from({ length: Math.ceil(line.length / width) }, (_, at) =>
    Array.from({ length: width }, (__, place) => (at * width + place < line.length ? line[at * width + place]! : filling)),
  )
}

/** Nobody looks at the clock while matrices are multiplied. */
function refuseEndless(products: number): void {
  // Throws a real error instead of answering with an error value of the sheet. A square of 645
  // still passes with 268,336,125 products; one of 646 does not.
  if (products > MOST_PRODUCTS) throw new RangeError('these matrices are too large')
}

/** Solves by the largest number of each column; `right` takes the same steps. Answers the determinant. */
function eliminated(left: number[][], right: number[][]): number {
  // Changes both arguments in place, so callers pass copies of what they still need. `right` needs
  // as many lines as `left`, but they may be empty if only the determinant is wanted, as for
  // MDETERM.
  refuseEndless(left.length ** 3)
  let determinant = 1
  for (let at = 0; at < left.length; at++) {
    // Dividing by the largest number keeps rounding errors small. `below` counts from `at` on,
    // because the lines above are done and must not be swapped again.
    const best = left.slice(at).reduce((most, line, below) => (Math.abs(line[at]!) > Math.abs(left[most]![at]!) ? at + below : most), at)
    // No line is left with a number in this column, so there is no inverse. `right` is then only
    // half worked out and must not be used.
    if (left[best]![at] === 0) return 0
    if (best !== at) {
      for (const side of [left, right]) [side[at], side[best]] = [side[best]!, side[at]!]
      // Each swap of two lines turns the sign of the determinant.
      determinant = -determinant
    }
    const size = left[at]![at]!
    // The determinant is the product of these numbers and the swaps. For 2, 1 over 4, 3 the lines
    // are swapped (-1), then 4 and -0.5 follow: -1 * 4 * -0.5 = 2.
    determinant *= size
    for (const side of [left, right]) side[at] = side[at]!.map(one => one / size)
    // Lines above are cleared as well as those below, so `left` ends as the identity and `right`
    // needs no second pass.
    for (let other = 0; other < left.length; other++) {
      // Read before the lines are replaced, since the step below makes this very number 0.
      const factor = left[other]![at]!
      if (other === at || factor === 0) continue
      for (const side of [left, right]) side[other] = side[other]!.map((one, column) => one - factor * side[at]![column]!)
    }
  }
  return determinant
}

/** Undefined where there is none. */
export function inverse(square: readonly (readonly number[])[]): number[][] | undefined {
  // Begins as the identity. The steps that turn the square into the identity turn this into the
  // inverse.
  const result = square.map((_, at) => square.map((__, column) => Number(at === column)))
  return eliminated(
    square.map(line => [...line]),
    result,
  ) === 0
    ? undefined
    : result
}

export function multiplied(a: readonly (readonly number[])[], b: readonly (readonly number[])[]): number[][] {
  // One product for each line of `a`, line of `b` and column of `b`. The width of `a` must equal
  // the height of `b`, which MMULT checks before it calls.
  refuseEndless(a.length * b.length * (b[0]?.length ?? 0))
  return a.map(line => (b[0] ?? []).map((_, column) => sum(line.map((one, at) => one * b[at]![column]!))))
}

/**
 * Looks only at the first line, so it expects lines of equal length. An empty list is not square.
 */
const isSquare = (found: readonly (readonly number[])[]): boolean => found.length === found[0]?.length

const size = omittable(within(whole, 1, Infinity, VALUE), 1)
/**
 * Has no default: undefined reaches `taken` and `dropped`, which then leave that side whole.
 */
const count = omittable(whole)
const takesArrays = { takesArrays: true } as const

export const ARRAYS = {
  ROW: placeOf(({ place }) => place.row, rowsOf, true),
  COLUMN: placeOf(
    ({ place }) => place.column,
    ({ startColumn, endColumn }) => [startColumn, endColumn],
    false,
  ),
  ROWS: row([whatever], ([value], context) => (value instanceof Area ? value.endRow - value.startRow + 1 : context.rows(value).length)),
  COLUMNS: row([whatever], ([value], context) =>
    value instanceof Area ? value.endColumn - value.startColumn + 1 : (context.rows(value)[0]?.length ?? 0),
  ),
  AREAS: row([whatever], ([value]) => (value instanceof Areas ? value.areas.length : value instanceof Area ? 1 : VALUE)),
  /** From 1, "$A$1", to 4, "A1". */
  ADDRESS: row(
    [
      within(whole, 1, LAST_ROW + 1, VALUE),
      within(whole, 1, 16_384, VALUE),
      omittable(within(whole, 1, 4, VALUE), 1),
      omittable(truth, true),
      omittable(text),
    ],
    ([line, column, kind, isUsual, sheet]) => {
      // 1 fixes both, 2 only the row, 3 only the column and 4 neither: `$A$1`, `A$1`, `$A1`, `A1`.
      const [isRowFixed, isColumnFixed] = [kind <= 2, kind % 2 === 1]
      const place = isUsual
        ? `${isColumnFixed ? '$' : ''}${columnToLetters(column - 1)}${isRowFixed ? '$' : ''}${line}`
        : `R${isRowFixed ? line : `[${line}]`}C${isColumnFixed ? column : `[${column}]`}`
      if (sheet === undefined) return place
      // A name with a blank or another special sign is put in apostrophes, and those inside it are
      // doubled.
      return `${/^[\p{L}_[][\p{L}\p{N}_.[\]]*$/u.test(sheet) || sheet === '' ? sheet : `'${sheet.replaceAll("'", "''")}'`}!${place}`
    },
  ),

  TRANSPOSE: row([rows], ([found]) => matrix(transposed(found)), takesArrays),
  SEQUENCE: row([size, size, omittable(number, 1), omittable(number, 1)], ([height, width, first, step]) =>
    generated(height, width, (at, column) => first + (at * width + column) * step),
  ),
  FILTER: row([table, rows, omittable(whatever, CALC)], ([list, wanted, otherwise], { writing }) => {
    // The empty cells of a whole column may be wanted, too.
    const missing = Math.min(wanted.length, list.height) - list.rows.length
    // `list.rows` may be shorter than `list.height`. Empty rows are added only as far as `wanted`
    // reaches, so that both lengths can match below.
    const found = missing > 0 ? [...list.rows, ...Array.from({ length: missing }, () => Array<Scalar>(list.width).fill(null))] : list.rows
    const isKept = wanted.flat().map(cell => toTruth(cell, writing))
    if (wanted.length > 1 && wanted[0]!.length > 1) return VALUE
    // One row of `wanted` filters columns. A single truth value for a list of one row is the
    // exception: it keeps or drops that row as a whole.
    const isByColumn = wanted.length === 1 && (found.length !== 1 || isKept.length > 1)
    if (isKept.length !== (isByColumn ? found[0]?.length : found.length)) return VALUE
    const result = isByColumn ? found.map(line => line.filter((_, at) => isKept[at])) : found.filter((_, at) => isKept[at])
    // `otherwise` is used only when nothing is kept.
    return result.length === 0 || result[0]!.length === 0 ? otherwise : new Matrix(result)
  }),
  SORT: row([rows, omittable(cells, [1]), omittable(direction, [1]), omittable(truth, false)], ([found, by, orders, isByColumn]) => {
    const lines = isByColumn ? transposed(found) : found
    // Columns are given from 1 and used from 0.
    const columns = by.map(one => Math.trunc(Number(one)) - 1)
    // Put as a negation so that NaN, which fails every comparison, is refused too.
    if (columns.some(column => !(column >= 0 && column < (lines[0]?.length ?? 0)))) return VALUE
    const result = sortedRows(
      lines,
      columns.map(column => (at: number) => lines[at]![column]!),
      orders,
    )
    return matrix(isByColumn ? transposed(result) : result)
  }),
  /** Each list may be followed by its order. */
  SORTBY: row([rows, rest(rows)], ([found, given]) => {
    // Even places hold the lists and odd ones their orders.
    const [lists, orders] = [0, 1].map(side => given.filter((_, at) => at % 2 === side).map(list => list.flat())) as [
      Scalar[][],
      Scalar[][],
    ]
    // A first list that is one row high sorts the columns, provided there is more than one row to
    // sort.
    const isByColumn = given[0]?.length === 1 && found.length > 1
    const lines = isByColumn ? transposed(found) : found
    if (lists.length === 0 || lists.some(list => list.length !== lines.length)) return VALUE
    // Of each order only the first cell counts, and anything but -1 sorts upward.
    const result = sortedRows(
      lines,
      lists.map(list => (at: number) => list[at]!),
      lists.map((_, at) => (orders[at]?.[0] === -1 ? -1 : 1)),
    )
    return matrix(isByColumn ? transposed(result) : result)
  }),
  UNIQUE: row([rows, omittable(truth, false), omittable(truth, false)], ([found, isByColumn, isOnce]) =>
    matrix(isByColumn ? transposed(unique(transposed(found), isOnce)) : unique(found, isOnce)),
  ),
  TAKE: row([rows, count, count], ([found, height, width]) => matrix(taken(found, height).map(line => taken(line, width)))),
  DROP: row([rows, count, count], ([found, height, width]) => matrix(dropped(found, height).map(line => dropped(line, width)))),
  EXPAND: row([rows, count, count, optional(anything, NA)], ([found, height = found.length, width = found[0]!.length, filling]) =>
    height < found.length || width < found[0]!.length
      ? VALUE
      : generated(height, width, (at, column) => (at < found.length && column < found[0]!.length ? found[at]![column]! : filling)),
  ),
  CHOOSEROWS: row([rows, cells, rest(cells)], ([found, first, more]) => matrix(chosen(found, [first, ...more]))),
  CHOOSECOLS: row([rows, cells, rest(cells)], ([found, first, more]) => matrix(transposed(chosen(transposed(found), [first, ...more])))),
  VSTACK: row([rest(rows)], ([all]) => matrix(filled(all.flat()))),
  HSTACK: row([rest(rows)], ([all]) => matrix(transposed(filled(all.flatMap(transposed))))),
  TOCOL: row([rows, omittable(whole, 0), omittable(truth, false)], ([found, leftOut, isByColumn]) =>
    matrix(inOneLine(found, leftOut, isByColumn).map(cell => [cell])),
  ),
  TOROW: row([rows, omittable(whole, 0), omittable(truth, false)], ([found, leftOut, isByColumn]) =>
    matrix([inOneLine(found, leftOut, isByColumn)]),
  ),
  WRAPROWS: row([rows, within(whole, 1), optional(anything, NA)], ([found, width, filling]) => matrix(wrapped(found, width, filling))),
  WRAPCOLS: row([rows, within(whole, 1), optional(anything, NA)], ([found, height, filling]) =>
    matrix(transposed(wrapped(found, height, filling))),
  ),

  MUNIT: row([within(whole, 1, Infinity, VALUE)], ([length]) => generated(length, length, (at, column) => Number(at === column))),
  MDETERM: row(
    [numberRows],
    ([square]) =>
      isSquare(square)
        ? eliminated(
            square.map(line => [...line]),
            square.map(() => []),
          )
        : VALUE,
    takesArrays,
  ),
  MINVERSE: row(
    [numberRows],
    ([square]) => {
      if (!isSquare(square)) return VALUE
      const found = inverse(square)
      return found ? new Matrix(found) : NUM
    },
    takesArrays,
  ),
  MMULT: row([numberRows, numberRows], ([a, b]) => (a[0]?.length === b.length ? new Matrix(multiplied(a, b)) : VALUE), takesArrays),
}
