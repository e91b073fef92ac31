// Which columns a formula reads. Sheets and rows are not told apart: it may name too many, never too few.

import { LAST_COLUMN } from '../../../main/xlsx/contract'
import { lettersToColumn } from '../../../main/xlsx/package'

const TEXTS = /"(?:[^"]|"")*"/g
const REFERENCES = /(?<![\p{L}\p{N}_.\\])\$?([A-Z]{1,3})(?:\$?\d+)?(?:\s*:\s*\$?([A-Z]{1,3})(?:\$?\d+)?)?(?![\p{L}\p{N}_.(])/giu
/** Whole rows, ranges whose end is calculated, and functions that find their cells by themselves. */
const ANY_CELLS = /:|\b(?:INDIRECT|OFFSET)\b/i

/** Adds them to `columns`. False for a formula that may read any. */
export function addColumnsRead(formula: string, columns: Set<number>): boolean {
  const rest = formula.replace(TEXTS, '').replace(REFERENCES, (_, first: string, second = first) => {
    const [start, end] = [first, second].map(letters => lettersToColumn(letters.toUpperCase())).toSorted((a, b) => a - b)
    for (let column = start!; column <= Math.min(end!, LAST_COLUMN); column++) columns.add(column)
    return ''
  })
  return !ANY_CELLS.test(rest)
}
