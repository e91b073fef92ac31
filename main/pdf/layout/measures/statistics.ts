import type { Rect } from './rect'

export function sum(values: readonly number[]): number {
  return values.reduce((total, value) => total + value, 0)
}

/** The mean of the middle two for an even count; 0 for an empty list. */
export function median(values: readonly number[]): number {
  const usual = majorityOf(values)
  if (usual !== undefined) return usual
  const sorted = new Float64Array(values).sort()
  const middle = sorted.length >> 1
  return sorted.length % 2 === 1 ? sorted[middle]! : (sorted[middle - 1]! + sorted[middle]!) / 2
}

/** A value that occurs: for an even count the upper of the middle two; 0 for an empty list. */
export function upperMedian(values: readonly number[]): number {
  return majorityOf(values) ?? new Float64Array(values).sort()[values.length >> 1]!
}

/** What more than half of the values are, which makes it their median; 0 for none at all. Most lines have one baseline, and most pages one font size. */
function majorityOf(values: readonly number[]): number | undefined {
  if (values.length === 0) return 0
  let candidate = 0
  let votes = 0
  for (const value of values) {
    if (votes === 0) candidate = value
    votes += value === candidate ? 1 : -1
  }
  if (votes === 0) return undefined
  let count = 0
  for (const value of values) if (value === candidate) count++
  return 2 * count > values.length ? candidate : undefined
}

const COVERAGE_GRID = 48

/** The share of a page that boxes touch, measured in the cells of a coarse grid. */
export function coverageRatio(boxes: readonly Rect[], widthPt: number, heightPt: number): number {
  if (widthPt <= 0 || heightPt <= 0) return 0
  const cells = new Uint8Array(COVERAGE_GRID * COVERAGE_GRID)
  const width = widthPt / COVERAGE_GRID
  const height = heightPt / COVERAGE_GRID
  for (const { x0, y0, x1, y1 } of boxes) {
    // The first cell is only held above 0 and the last below the end, so that a box outside the page touches none.
    const right = Math.min(COVERAGE_GRID - 1, Math.ceil(x1 / width) - 1)
    const top = Math.min(COVERAGE_GRID - 1, Math.ceil(y1 / height) - 1)
    for (let row = Math.max(0, Math.floor(y0 / height)); row <= top; row++) {
      for (let column = Math.max(0, Math.floor(x0 / width)); column <= right; column++) cells[row * COVERAGE_GRID + column] = 1
    }
  }
  return cells.reduce((sum, cell) => sum + cell, 0) / cells.length
}
