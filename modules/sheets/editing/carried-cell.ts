// What a copied cell holds, within the HTML that other programs get. They show "01/07/2026", which the next workbook may read as another
// day: its number, format and formula go along for workbooks of this program.

import { DAYS_TO_1904, number, optional, record, text, type Check } from '../../../common'
import { LONGEST_FORMULA, type CellArea, type CellScalar } from '../../../main/xlsx/contract'
import type { Cell } from '../book/book'
import { isDateFormat } from '../book/styles'
import { marksOf, namedCells, referenceText, withReferences } from '../formula/references'
import { containsArea, movedArea } from '../model/selection'

export interface CarriedCell {
  value: NonNullable<CellScalar>
  numberFormat?: string
  /** Without "=", as it reads where the first copied cell is A1. */
  formula?: string
}

const LONGEST_NUMBER_FORMAT = 255
const STRINGS = /"(?:[^"]|"")*"/g
/** The names of cells and tables: other words are followed by a bracket, or are a truth value. */
const NAMES = /\[|(?<![\p{L}\p{N}_.])(?!(?:TRUE|FALSE)\b)[\p{L}_][\p{L}\p{N}_.]*(?![\p{L}\p{N}_.(])/iu

const readFields = record<CarriedCell>({
  value: value => (typeof value === 'number' ? number(value) : typeof value === 'boolean' ? value : text(value)),
  numberFormat: optional(upTo(LONGEST_NUMBER_FORMAT)),
  formula: optional(upTo(LONGEST_FORMULA)),
})

/** `formula` is that of the cell. It stays behind when it reads more than what is copied: the other workbook has other cells there. */
export function carriedCell(
  { value, style }: Cell,
  formula: string | undefined,
  area: CellArea,
  date1904: boolean,
): CarriedCell | undefined {
  const { numberFormat } = style
  // Mere words read the same anywhere.
  if (value === null || (typeof value === 'string' && formula === undefined && !/\d|^['=]/.test(value))) return undefined
  const isMoved = date1904 && typeof value === 'number' && isDateFormat(numberFormat)
  return {
    value: isMoved ? value + DAYS_TO_1904 : value,
    ...(numberFormat && { numberFormat }),
    ...(formula !== undefined && readsOnly(formula, area) && { formula: shiftedFormula(formula, -area.startRow, -area.startColumn) }),
  }
}

/** Reads an attribute that any program may have written; undefined when it is not ours. */
export function readCarriedCell(json: string, date1904: boolean): CarriedCell | undefined {
  try {
    return countedFrom(readFields(JSON.parse(json)), date1904)
  } catch {
    return undefined
  }
}

/** Clipboards count days as nearly all workbooks do. */
export function countedFrom(cell: CarriedCell, date1904: boolean): CarriedCell {
  const { value, numberFormat } = cell
  return date1904 && typeof value === 'number' && isDateFormat(numberFormat) ? { ...cell, value: value - DAYS_TO_1904 } : cell
}

/** What is longer could not be saved. */
function upTo(length: number): Check<string> {
  return value => {
    const given = text(value)
    if (given === '' || given.length > length) throw new RangeError(`a text of ${length} characters at most was expected`)
    return given
  }
}

/** A formula that reads only cells which come along: these have moved by so many rows and columns. */
export function shiftedFormula(formula: string, down: number, across: number): string {
  return withReferences(formula, ({ area }, written) => referenceText(movedArea(area, down, across), undefined, marksOf(written)))
}

function readsOnly(formula: string, area: CellArea): boolean {
  const areCopied = namedCells(`=${formula}`).every(({ sheetName, area: read }) => sheetName === undefined && containsArea(area, read))
  return areCopied && !NAMES.test(withReferences(formula, () => '0').replace(STRINGS, '0'))
}
