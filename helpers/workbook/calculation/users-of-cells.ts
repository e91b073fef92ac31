// The formulas that use certain cells, or others that do. Where those cells are not known to be right, neither are these.

import { groupedBy } from '../../../common'
import { LAST_COLUMN, LAST_ROW, type CellArea } from '../../../main/xlsx/contract'
import { overlaps, parseFormula } from '../../../main/xlsx/package'
import { cellAt, keyOf } from './places'

interface PlacedFormula {
  sheet: number
  row: number
  column: number
  formula?: string
}

interface Place {
  sheet: number
  area: CellArea
}

/** By the keys of their cells, without `cells` themselves. `sheets` are the names in the order of the workbook. */
export function usersOf(cells: ReadonlySet<string>, formulas: Iterable<PlacedFormula>, sheets: readonly string[]): Set<string> {
  const users = new Set<string>()
  const numbers = new Map(sheets.map((name, sheet) => [name.toLowerCase(), sheet]))
  let found = Array.from(cells, (key): Place => {
    const [sheet = 0, row = 0, column = 0] = key.split(',').map(Number)
    return { sheet, area: cellAt(row, column) }
  })
  let left = Array.from(formulas, ({ formula = '', ...place }) => ({ ...place, uses: placesIn(formula, place.sheet, numbers) }))
  while (found.length > 0) {
    const bySheet = groupedBy(found, ({ sheet }) => sheet)
    const isFound = ({ sheet, area }: Place): boolean => bySheet.get(sheet)?.some(one => overlaps(one.area, area)) ?? false
    const next = left.filter(({ uses }) => uses.some(isFound))
    const isNext = new Set(next)
    left = left.filter(one => !isNext.has(one))
    found = next.map(({ sheet, row, column }) => ({ sheet, area: cellAt(row, column) }))
    for (const { sheet, row, column } of next) if (!cells.has(keyOf(sheet, row, column))) users.add(keyOf(sheet, row, column))
  }
  return users
}

function placesIn(formula: string, own: number, numbers: ReadonlyMap<string, number>): Place[] {
  return parseFormula(formula).references.flatMap(({ sheet: name, corners: [start, end = start] }) => {
    const sheet = name === undefined ? own : numbers.get(name.toLowerCase())
    if (sheet === undefined) return []
    const rows = [start?.row ?? 0, end?.row ?? LAST_ROW]
    const columns = [start?.column ?? 0, end?.column ?? LAST_COLUMN]
    const area = {
      startRow: Math.min(...rows),
      endRow: Math.max(...rows),
      startColumn: Math.min(...columns),
      endColumn: Math.max(...columns),
    }
    return { sheet, area }
  })
}
