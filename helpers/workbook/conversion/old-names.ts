// Sheets had 256 columns and 65,536 rows, so "TAX2010" was no cell and people called amounts so. In today's larger sheets it is one, and
// formulas would read that empty cell. Such names get an underscore, as other programs give them.

import { LAST_COLUMN } from '../../../main/xlsx/contract'
import { formulaWords, lettersToColumn } from '../../../main/xlsx/package'

const [OLD_COLUMNS, OLD_ROWS] = [256, 65_536]
const LIKE_CELL = /^([A-Z]{1,3})([1-9]\d{0,6})$/i

export function newName(name: string): string {
  const [, letters = '', digits] = LIKE_CELL.exec(name) ?? []
  const column = lettersToColumn(letters.toUpperCase())
  return letters && column <= LAST_COLUMN && (column >= OLD_COLUMNS || Number(digits) > OLD_ROWS) ? `_${name}` : name
}

export function withNewNames(formula: string): string {
  let out = ''
  let copiedTo = 0
  for (const { from, to, kind } of formulaWords(formula)) {
    if (kind !== 'word' || formula[to] === '(') continue
    out += formula.slice(copiedTo, from) + newName(formula.slice(from, to))
    copiedTo = to
  }
  return out + formula.slice(copiedTo)
}
