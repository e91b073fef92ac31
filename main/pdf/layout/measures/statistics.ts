import type { Rect } from './rect'

/** The mean of the middle two for an even count; 0 for an empty list. */
export function median(values: readonly number[]): number {
  if (values.length === 0) return 0
  const sorted = Float64Array.from(values).sort()
  const middle = sorted.length >> 1
  return sorted.length % 2 === 1 ? sorted[middle]! : (sorted[middle - 1]! + sorted[middle]!) / 2
}

/** A value that occurs: for an even count the upper of the middle two; 0 for an empty list. */
export function upperMedian(values: readonly number[]): number {
  return Float64Array.from(values).sort()[values.length >> 1] ?? 0
}

const COVERAGE_GRID = 48

/** The share of a page that boxes touch, measured in the cells of a coarse grid. */
export function coverageRatio(boxes: readonly Rect[], widthPt: number, heightPt: number): number {
  if (widthPt <= 0 || heightPt <= 0) return 0
  const cells = new Uint8Array(COVERAGE_GRID * COVERAGE_GRID)
  for (const box of boxes) {
    // The first cell is only held above 0 and the last below the end, so that a box outside the page touches none.
    const [left, right] = cellRange(box.x0, box.x1, widthPt)
    const [bottom, top] = cellRange(box.y0, box.y1, heightPt)
    for (let row = bottom; row <= top && left <= right; row++) cells.fill(1, row * COVERAGE_GRID + left, row * COVERAGE_GRID + right + 1)
  }
  return cells.reduce((sum, cell) => sum + cell, 0) / cells.length
}

function cellRange(from: number, to: number, length: number): [first: number, last: number] {
  const cell = length / COVERAGE_GRID
  return [Math.max(0, Math.floor(from / cell)), Math.min(COVERAGE_GRID - 1, Math.ceil(to / cell) - 1)]
}
