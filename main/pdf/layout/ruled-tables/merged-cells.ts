// Neighbouring places of a grid without a border between them are one cell.

import { borderPresent } from './grid-lines'
import { columnCount, rowCount, type LatticeGrid } from './solve-grids'

export interface GridCell {
  /** The cell's first row and column. */
  row: number
  column: number
  rowSpan: number
  colSpan: number
}

/** For each place of the grid, row by row, the cell that covers it. */
export function layoutCells(grid: LatticeGrid): GridCell[][] {
  const { hLines, vLines } = grid
  const rows = rowCount(grid)
  const columns = columnCount(grid)
  const cells: GridCell[][] = Array.from({ length: rows }, () => Array<GridCell>(columns))
  const hasVertical = (index: number, row: number) => borderPresent(vLines[index]!, hLines[row + 1]!.pos, hLines[row]!.pos)
  for (let row = 0; row < rows; row++) {
    for (let column = 0; column < columns; column++) {
      if (cells[row]![column]) continue
      let end = column + 1
      while (end < columns && !cells[row]![end] && !hasVertical(end, row)) end++
      const isOpenBelow = (below: number) =>
        !borderPresent(hLines[below]!, vLines[column]!.pos, vLines[end]!.pos) &&
        Array.from({ length: end - column }, (_, index) => column + index).every(
          place => !cells[below]![place] && (place === column || !hasVertical(place, below)),
        )
      let bottom = row + 1
      while (bottom < rows && isOpenBelow(bottom)) bottom++
      const cell = { row, column, rowSpan: bottom - row, colSpan: end - column }
      for (let covered = row; covered < bottom; covered++) cells[covered]!.fill(cell, column, end)
    }
  }
  return cells
}
