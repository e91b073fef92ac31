// References to cells as attributes hold them: lists of cells, ranges, whole columns and whole rows.

import { LAST_COLUMN, LAST_ROW, type CellArea } from '../../../main/xlsx/contract'
import { lettersToColumn } from '../../../main/xlsx/package'

const CORNER = /^\$?([A-Z]{1,3})?\$?(\d{1,7})?$/i

/** What is no reference is left out. */
export function readAreas(references: string | undefined): CellArea[] {
  return (references ?? '').split(/\s+/).flatMap(reference => readArea(reference) ?? [])
}

/** Undefined for anything that is not on the sheet. Ends come in order. */
export function readArea(reference: string | undefined): CellArea | undefined {
  const [first = '', second = first, ...more] = (reference ?? '').split(':')
  const [start, end] = [CORNER.exec(first), CORNER.exec(second)]
  if (!first || !start || !end || more.length > 0) return undefined
  const rows = [rowOf(start[2], 0), rowOf(end[2], LAST_ROW)].toSorted((a, b) => a - b)
  const columns = [columnOf(start[1], 0), columnOf(end[1], LAST_COLUMN)].toSorted((a, b) => a - b)
  const area = { startRow: rows[0]!, startColumn: columns[0]!, endRow: rows[1]!, endColumn: columns[1]! }
  return area.startRow < 0 || area.endRow > LAST_ROW || area.endColumn > LAST_COLUMN ? undefined : area
}

function rowOf(digits: string | undefined, otherwise: number): number {
  return digits === undefined ? otherwise : Number(digits) - 1
}

function columnOf(letters: string | undefined, otherwise: number): number {
  return letters === undefined ? otherwise : lettersToColumn(letters.toUpperCase())
}
