// Defined names that the engine cannot hold, because they stand for more than fixed cells: their meaning takes their place in formulas.

import { LAST_COLUMN, LAST_ROW } from '../../../../main/xlsx/contract'
import { formulaWords, parseFormula, unquoteSheetName, writeFormula } from '../../../../main/xlsx/package'

export interface CalculationName {
  name: string
  /** Without a sheet it counts in the whole workbook. */
  sheet?: string
  formula: string
}

/** Names may use names. One that uses itself ends here, and so does a tree of them that grows with every level. */
const MAX_DEPTH = 20
const MAX_USES = 1000
const MAX_LENGTH = 32_768
const FIXED = /^(?:'(?:[^']|'')+'|[^'!()[\]{}"]+)!\$[A-Z]{1,3}\$\d+(?::\$[A-Z]{1,3}\$\d+)?$/

export function isFixedReference(formula: string): boolean {
  return FIXED.test(formula)
}

export function withoutNames(
  formula: string,
  names: readonly CalculationName[],
  sheet: string,
  row: number,
  column: number,
  depth = 0,
  uses = { count: 0 },
): string {
  if (names.length === 0 || depth > MAX_DEPTH || uses.count > MAX_USES) return formula
  let out = ''
  let copiedTo = 0
  let qualifier: { name: string; from: number; to: number } | undefined
  for (const { from, to, kind } of formulaWords(formula)) {
    if (kind === 'sheet') qualifier = { name: unquoteSheetName(formula.slice(from, to - 1)), from, to }
    if (kind !== 'word' || formula[to] === '(') continue
    const isQualified = qualifier?.to === from
    const found = findName(names, formula.slice(from, to), isQualified ? qualifier!.name : sheet)
    if (!found) continue
    uses.count++
    const meaning = withoutNames(relativeTo(found.formula, row, column), names, found.sheet ?? sheet, row, column, depth + 1, uses)
    out += `${formula.slice(copiedTo, isQualified ? qualifier!.from : from)}(${meaning})`
    copiedTo = to
    if (out.length > MAX_LENGTH) return formula
  }
  return out + formula.slice(copiedTo)
}

function findName(names: readonly CalculationName[], text: string, sheet: string): CalculationName | undefined {
  const same = names.filter(({ name }) => name.toLowerCase() === text.toLowerCase())
  return same.find(name => name.sheet === sheet) ?? same.find(name => name.sheet === undefined)
}

/** Names count from the first cell of the sheet, and around its edges. */
function relativeTo(formula: string, row: number, column: number): string {
  const { text, references } = parseFormula(formula)
  return writeFormula({
    text,
    references: references.map(reference => ({
      ...reference,
      isMoved: true,
      corners: reference.corners.map(corner => ({
        ...corner,
        row: corner.row === undefined || corner.rowMark ? corner.row : (corner.row + row) % (LAST_ROW + 1),
        column: corner.column === undefined || corner.columnMark ? corner.column : (corner.column + column) % (LAST_COLUMN + 1),
      })),
    })),
  })
}
