// Results that spill: the first stands with its formula, the others in the cells beside and below it, as if they were constants.

import type { CellArea, CellScalar } from '../../contract'
import { ElementFinder, rawAttr } from '../../../office-graphics/markup'
import { parseA1Area } from '../references/a1'
import { CellChanges, type FormulaValue, type ValueRow } from './cell-changes'
import { changeCells } from './change-cells'
import { lastCellBefore } from './positions'

const ARRAY = ' t="array"'

/** What the results of one formula take. Its own cell is the first. */
export interface FilledArea {
  area: CellArea
  /** As many cells as there are results; otherwise the user has said which. */
  spills: boolean
}

/** By the formulas that have several results, in the order of the text. */
export function areasOfArrays(worksheetXml: string): FilledArea[] {
  const finder = new ElementFinder(worksheetXml)
  const areas: FilledArea[] = []
  for (let at = worksheetXml.indexOf(ARRAY); at >= 0; at = worksheetXml.indexOf(ARRAY, at + 1)) {
    const cell = finder.next('c', lastCellBefore(worksheetXml, at))
    const formula = cell && finder.next('f', cell.contentFrom, cell.contentTo)
    if (!formula || formula.contentFrom < at) continue
    const area = parseA1Area(rawAttr(worksheetXml.slice(formula.from, formula.contentFrom), 'ref') ?? '')
    if (area) areas.push({ area, spills: rawAttr(worksheetXml.slice(cell.from, cell.contentFrom), 'cm') !== undefined })
  }
  return areas
}

/**
 * Writes the results beside those of the formulas' own cells, and takes away those that are none any more. `before` is what they took
 * before the cells were changed; `isOwn` tells what was written into cells by itself.
 */
export function writeSpilledResults(
  worksheetXml: string,
  before: readonly FilledArea[],
  values: readonly FormulaValue[],
  isOwn: (row: number, column: number) => boolean,
): string {
  const several = values.filter(({ results }) => results)
  if (before.length + several.length === 0) return worksheetXml
  const cells = new Map<string, ValueRow>()
  const set = (row: number, column: number, value: CellScalar): void => void cells.set(`${row} ${column}`, { row, column, values: [value] })
  const now = new Map(areasOfArrays(worksheetXml).map(({ area }) => [`${area.startRow} ${area.startColumn}`, area]))
  for (const { area, spills } of before) {
    const still = now.get(`${area.startRow} ${area.startColumn}`)
    if (!spills) continue
    for (const [row, column] of placesIn(area)) if (!isIn(still, row, column) && !isOwn(row, column)) set(row, column, null)
  }
  for (const { row, column, results = [] } of several) {
    for (const [down, line] of results.entries()) {
      for (const [across, value] of line.entries()) if (down + across > 0) set(row + down, column + across, value)
    }
  }
  if (cells.size === 0) return worksheetXml
  return changeCells(worksheetXml, new CellChanges({ edits: [], fills: [], formulaValues: [], valueRows: [...cells.values()] }))
}

/** Takes away what stands in areas, for results whose formula is gone. */
export function withoutValues(worksheetXml: string, areas: readonly CellArea[]): string {
  const fills = areas.map(area => ({ ...area, sheetName: '', value: null }))
  return areas.length === 0 ? worksheetXml : changeCells(worksheetXml, new CellChanges({ edits: [], fills, formulaValues: [] }))
}

/** But for the first. */
function* placesIn({ startRow, endRow, startColumn, endColumn }: CellArea): Generator<[row: number, column: number]> {
  for (let row = startRow; row <= endRow; row++) {
    for (let column = startColumn; column <= endColumn; column++) if (row > startRow || column > startColumn) yield [row, column]
  }
}

function isIn(area: CellArea | undefined, row: number, column: number): boolean {
  return area !== undefined && row >= area.startRow && row <= area.endRow && column >= area.startColumn && column <= area.endColumn
}
