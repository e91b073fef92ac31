// Formulas as the engine stores them: "A1*$B$2" in C3 is "R[-2]C[-2]*R2C2", and so it is in every cell that it was filled down to.

import { LAST_COLUMN, LAST_ROW } from '../../../main/xlsx/contract'
import { lettersToColumn } from '../../../main/xlsx/package'

const PIECE = /"(?:[^"]|"")*"|'(?:[^']|'')*'|[[#]|[\p{L}\p{N}_.$\\?]+(?:[(!]|:\$?(?:[A-Z]{1,3}|\d+)(?![\p{L}\p{N}_.$\\?(!]))?/giu
const CELL = /^(\$?)([A-Z]{1,3})(\$?)([1-9]\d{0,6})$/i
const COLUMN = /^(\$?)([A-Z]{1,3})$/i
const ROW = /^(\$?)([1-9]\d{0,6})$/

/** Undefined for a formula with references that are none of this workbook's cells. */
export function toRelativeFormula(formula: string, row: number, column: number): string | undefined {
  let isKnown = true
  const rowText = (mark: string, digits: string): string => (mark ? `R${digits}` : `R[${Number(digits) - 1 - row}]`)
  const columnText = (mark: string, at: number): string => (mark ? `C${at + 1}` : `C[${at - column}]`)
  const text = formula.replace(PIECE, piece => {
    // Other workbooks, and results that spilled.
    if (piece === '[' || piece === '#') isKnown = false
    const cell = CELL.exec(piece)
    if (cell) {
      const at = lettersToColumn(cell[2]!.toUpperCase())
      return at > LAST_COLUMN || Number(cell[4]) > LAST_ROW + 1 ? piece : rowText(cell[3]!, cell[4]!) + columnText(cell[1]!, at)
    }
    const colon = piece.indexOf(':')
    if (colon < 0) return piece
    const ends = [piece.slice(0, colon), piece.slice(colon + 1)]
    const columns = ends.map(end => COLUMN.exec(end))
    if (columns[0] && columns[1]) {
      const [first, last] = columns.map(found => columnText(found![1]!, lettersToColumn(found![2]!.toUpperCase())))
      return `R1${first}:R${LAST_ROW + 1}${last}`
    }
    const rows = ends.map(end => ROW.exec(end))
    if (!rows[0] || !rows[1]) return piece
    const [first, last] = rows.map(found => rowText(found![1]!, found![2]!))
    return `${first}C1:${last}C${LAST_COLUMN + 1}`
  })
  return isKnown ? text : undefined
}
