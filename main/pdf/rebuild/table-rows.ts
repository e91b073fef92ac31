// Where the cells of a table stand in its grid.

import type { IrTable, IrTableCell } from '../layout'

/** For each cell of a row, the column of the grid at which it begins. */
export function columnStarts(row: readonly IrTableCell[]): number[] {
  let column = 0
  return row.map(({ gridSpan }) => {
    const start = column
    column += Math.max(1, gridSpan)
    return start
  })
}

/** The cell of a row that begins at this column of the grid. */
export function cellAt(row: readonly IrTableCell[], column: number): IrTableCell | undefined {
  return row[columnStarts(row).indexOf(column)]
}

/** How many rows the cell covers that begins there. */
export function rowSpanOf({ rows }: IrTable, row: number, column: number): number {
  const isContinued = (below: readonly IrTableCell[]) => cellAt(below, column)?.vMerge === 'continue'
  const end = rows.findIndex((below, index) => index > row && !isContinued(below))
  return (end < 0 ? rows.length : end) - row
}

/** At least a point each. */
export function rowHeightsPt({ rows, box }: IrTable): number[] {
  const tops = rows.map((row, index) => (row.find(({ vMerge }) => vMerge !== 'continue') ?? row[0])?.box.y1 ?? box.y1 - index)
  return tops.map((top, index) => Math.max(1, top - (tops[index + 1] ?? box.y0)))
}
