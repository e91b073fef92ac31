// Where the rows of a table lie: its cells only tell where they themselves do.

import type { IrTable, IrTableCell } from '../records'

const SAME_EDGE_PT = 0.1

/** From the top, one more than there are rows. Nothing when the cells contradict each other. */
export function rowBoundaries({ rows, box }: IrTable): number[] | undefined {
  if (rows.length === 0) return undefined
  const edges: (number | undefined)[] = [box.y1, ...rows.slice(1).map(() => undefined), box.y0]
  for (const [index, row] of rows.entries()) {
    for (const cell of row.filter(({ vMerge }) => vMerge !== 'continue')) {
      edges[index] ??= cell.box.y1
      edges[index + rowSpanOf(cell, rows.slice(index + 1))] ??= cell.box.y0
    }
  }
  const known = edges.map((edge, index) => edge ?? interpolated(edges, index))
  return known.slice(1).every((edge, index) => known[index]! - edge > SAME_EDGE_PT) ? known : undefined
}

function rowSpanOf({ box }: IrTableCell, below: readonly (readonly IrTableCell[])[]): number {
  const isContinued = (row: readonly IrTableCell[]) =>
    row.some(
      cell => cell.vMerge === 'continue' && Math.abs(cell.box.y0 - box.y0) < SAME_EDGE_PT && Math.abs(cell.box.x0 - box.x0) < SAME_EDGE_PT,
    )
  const end = below.findIndex(row => !isContinued(row))
  return 1 + (end < 0 ? below.length : end)
}

function interpolated(edges: readonly (number | undefined)[], index: number): number {
  const before = edges.findLastIndex((edge, place) => place < index && edge !== undefined)
  const after = edges.findIndex((edge, place) => place > index && edge !== undefined)
  return edges[before]! + ((edges[after]! - edges[before]!) * (index - before)) / (after - before)
}
