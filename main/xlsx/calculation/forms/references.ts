// Functions that answer cells, not what these hold.

import { LAST_COLUMN, LAST_ROW } from '../../contract'
import { NOTHING } from '../formulas'
import { forEach, isMany, single, toNumber, toText, toTruth } from '../functions'
import type { Form, Scope } from '../scope'
import { Area, Areas, Fail, Matrix, REF, VALUE, type Scalar, type Value } from '../values'

const R1C1 = /^(?:(.*)!)?R(?:(\d+)|\[(-?\d+)\])?C(?:(\d+)|\[(-?\d+)\])?$/is

/** Undefined when it would not lie on the sheet. */
export function areaOf(sheet: number, startRow: number, startColumn: number, endRow: number, endColumn: number): Area | undefined {
  const isInside = startRow >= 0 && startColumn >= 0 && endRow <= LAST_ROW && endColumn <= LAST_COLUMN
  return isInside ? new Area(sheet, startRow, startColumn, endRow, endColumn) : undefined
}

/** The whole number of an argument; what is left out counts as `otherwise`. */
function wholeNumber(value: Value, otherwise: number, scope: Scope): number {
  const given = single(value, scope)
  return given === null ? otherwise : Math.floor(toNumber(given, scope.writing) + 1e-9)
}

function index(cells: Value, row: number, column: number): Value {
  if (row < 0 || column < 0) return VALUE
  if (cells instanceof Area) {
    const { sheet, startRow, startColumn, endRow, endColumn } = cells
    const [top, bottom] = row ? [startRow + row - 1, startRow + row - 1] : [startRow, endRow]
    const [left, right] = column ? [startColumn + column - 1, startColumn + column - 1] : [startColumn, endColumn]
    return bottom > endRow || right > endColumn ? REF : new Area(sheet, top, left, bottom, right)
  }
  const { rows } = cells as Matrix
  const chosen = row ? rows.slice(row - 1, row) : rows
  const found = column ? chosen.map(line => line.slice(column - 1, column)) : chosen
  if (!found[0]?.length) return REF
  return found.length === 1 && found[0].length === 1 ? found[0][0]! : new Matrix(found)
}

export const REFERENCES: Record<string, Form> = {
  INDEX: ([list = NOTHING, rowNumber = NOTHING, columnNumber, areaNumber = NOTHING], scope) => {
    const value = scope.run(list)
    if (value instanceof Fail) return value
    const all = value instanceof Areas ? value.areas : [value]
    const chosen = all[wholeNumber(scope.run(areaNumber), 1, scope) - 1]
    if (chosen === undefined) return REF
    const cells = chosen instanceof Area || chosen instanceof Matrix ? chosen : new Matrix(scope.rows(chosen))
    const isRow = cells instanceof Area ? cells.startRow === cells.endRow : cells.rows.length === 1
    const find = (row: Value, column: Value): Value => {
      const [at, across] = [wholeNumber(row, 0, scope), wholeNumber(column, 0, scope)]
      // In a single row the first number counts along it.
      return isRow && columnNumber === undefined ? index(cells, 1, at) : index(cells, at, across)
    }
    const numbers = [scope.run(rowNumber), scope.run(columnNumber ?? NOTHING)]
    if (!numbers.some(number => isMany(number, scope))) return find(numbers[0]!, numbers[1]!)
    return forEach(numbers, scope, ([row, column]) => single(find(row!, column!), scope.inArrays))
  },
  OFFSET: ([start = NOTHING, ...given], scope) => {
    const from = scope.run(start)
    if (from instanceof Fail) return from
    if (!(from instanceof Area)) return VALUE
    const { sheet, startRow, startColumn, endRow, endColumn } = from
    const sizes = [0, 0, endRow - startRow + 1, endColumn - startColumn + 1]
    const [down, right, height, width] = sizes.map((size, at) => wholeNumber(scope.run(given[at] ?? NOTHING), size, scope)) as [
      number,
      number,
      number,
      number,
    ]
    if (height === 0 || width === 0) return REF
    // A negative size reaches up and to the left.
    const [row, column] = [startRow + down, startColumn + right]
    const [top, left] = [Math.min(row, row + height + 1), Math.min(column, column + width + 1)]
    return areaOf(sheet, top, left, top + Math.abs(height) - 1, left + Math.abs(width) - 1) ?? REF
  },
  INDIRECT: ([address = NOTHING, isA1], scope) => {
    const given = scope.run(address)
    const isUsual = isA1 === undefined || toTruth(single(scope.run(isA1), scope), scope.writing)
    const find = (text: Scalar): Value => {
      if (text instanceof Fail) return text
      const written = toText(text, scope.writing)
      const node = scope.read(isUsual ? written : (usualAddress(written, scope) ?? ''))
      const found = node && scope.run(node)
      return found instanceof Area || found instanceof Areas ? found : REF
    }
    if (!isMany(given, scope)) return find(single(given, scope))
    return forEach([given], scope, ([text]) => single(find(text as Scalar), scope.inArrays))
  },
}

/** "R2C[1]" as other formulas write it. */
function usualAddress(text: string, { place }: Scope): string | undefined {
  const [address, sheet, row, rowsDown, column, columnsRight] = R1C1.exec(text) ?? []
  if (address === undefined) return undefined
  const at = (fixed: string | undefined, moved: string | undefined, own: number): number => Number(fixed ?? own + 1 + Number(moved ?? 0))
  const cell = `INDEX(${sheet === undefined ? '' : `${sheet}!`}$1:$1048576,${at(row, rowsDown, place.row)},${at(column, columnsRight, place.column)})`
  return cell
}
