// Cell addresses. Rows and columns count from 0 everywhere in the code, in the text of parts from 1 and from A.

import type { CellArea } from '../../contract'
import { LAST_COLUMN, LAST_ROW } from '../../contract'

const knownLetters: string[] = []
const ADDRESS = /^\$?([A-Z]{1,3})\$?(\d{1,7})$/

/** Without "$". */
export function toA1Address(row: number, column: number): string {
  if (!Number.isInteger(row) || !Number.isInteger(column) || row < 0 || column < 0) {
    throw new Error(`Invalid cell coordinates: ${row},${column}`)
  }
  return columnToLetters(column) + String(row + 1)
}

export function columnToLetters(column: number): string {
  return (knownLetters[column] ??= writeLetters(column))
}

export function lettersToColumn(letters: string): number {
  let column = 0
  for (let at = 0; at < letters.length; at++) column = column * 26 + letters.charCodeAt(at) - 64
  return column - 1
}

/** Undefined for anything that is no cell of a sheet. */
export function parseA1(address: string): { row: number; column: number } | undefined {
  const found = ADDRESS.exec(address)
  if (!found) return undefined
  const row = Number(found[2]) - 1
  const column = lettersToColumn(found[1]!)
  return row >= 0 && row <= LAST_ROW && column <= LAST_COLUMN ? { row, column } : undefined
}

/** One address, or two joined by ":". */
export function parseA1Area(reference: string): CellArea | undefined {
  const [first, second = first, ...more] = reference.split(':')
  const start = parseA1(first!)
  const end = parseA1(second!)
  if (!start || !end || more.length > 0) return undefined
  return { startRow: start.row, startColumn: start.column, endRow: end.row, endColumn: end.column }
}

/** Always two addresses, also for a single cell. */
export function toRef(area: CellArea): string {
  return `${toA1Address(area.startRow, area.startColumn)}:${toA1Address(area.endRow, area.endColumn)}`
}

/** As rules list their cells: ranges joined by spaces, a single cell by its one address. */
export function toSqref(areas: readonly CellArea[]): string {
  const text = (area: CellArea): string => {
    const [first, last] = toRef(area).split(':')
    return first === last ? first! : `${first}:${last}`
  }
  return areas.map(text).join(' ')
}

function writeLetters(column: number): string {
  let letters = ''
  // Digits A to Z without a zero: Z is followed by AA.
  for (let left = column + 1; left > 0; left = Math.floor((left - 1) / 26)) letters = String.fromCharCode(65 + ((left - 1) % 26)) + letters
  return letters
}
