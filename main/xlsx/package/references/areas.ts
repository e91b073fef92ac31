// Rectangles of cells.

import type { CellArea } from '../../contract'

export function overlaps(one: CellArea, other: CellArea): boolean {
  return (
    one.startRow <= other.endRow && other.startRow <= one.endRow && one.startColumn <= other.endColumn && other.startColumn <= one.endColumn
  )
}

export function commonPart(one: CellArea, other: CellArea): CellArea | undefined {
  if (!overlaps(one, other)) return undefined
  return {
    startRow: Math.max(one.startRow, other.startRow),
    startColumn: Math.max(one.startColumn, other.startColumn),
    endRow: Math.min(one.endRow, other.endRow),
    endColumn: Math.min(one.endColumn, other.endColumn),
  }
}

/** The smallest one that holds all of these. */
export function areaAround(areas: readonly CellArea[]): CellArea {
  return {
    startRow: Math.min(...areas.map(({ startRow }) => startRow)),
    startColumn: Math.min(...areas.map(({ startColumn }) => startColumn)),
    endRow: Math.max(...areas.map(({ endRow }) => endRow)),
    endColumn: Math.max(...areas.map(({ endColumn }) => endColumn)),
  }
}

/** What is left of `area` above, beside and below the other one. */
export function partsOutside(area: CellArea, other: CellArea): CellArea[] {
  const common = commonPart(area, other)
  if (!common) return [area]
  const { startRow, endRow } = common
  const parts = [
    { ...area, endRow: other.startRow - 1 },
    { ...area, startRow, endRow, endColumn: other.startColumn - 1 },
    { ...area, startRow, endRow, startColumn: other.endColumn + 1 },
    { ...area, startRow: other.endRow + 1 },
  ]
  return parts.filter(part => part.startRow <= part.endRow && part.startColumn <= part.endColumn)
}
