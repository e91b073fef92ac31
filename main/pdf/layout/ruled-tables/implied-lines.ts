// Tables imply lines that they do not draw, and draw lines that part nothing.

import { groupedBy } from '../../../../common'
import { approxEq, holdsCenterOf, rectArea, rectHolds, rectWidth, type Rect } from '../measures'
import { isWhite } from '../backgrounds'
import type { ExtractedChar, ShapeFill } from '../records'
import { clusterPositions, coverage, virtualLine, type GridLine } from './grid-lines'
import { MIN_CELL_DIM, POS_TOL, type LatticeGrid } from './solve-grids'

/** A share of an edge column's width, under a line between rows. */
const GHOST_H_REACH_RATIO = 0.3
const GHOST_H_REACH_MIN_PT = 2
/** Ends of vertical lines that meet at one height. */
const JUNCTION_MIN_STROKES = 3
/** A share of a character on either side of a line that crosses it. */
const SPLIT_CROSS_SHARE = 0.3
/** Words nearer to each other run on. */
const COLUMN_FLOW_GAP_EMS = 0.4
const BASELINE_BAND_PT = 2
const SHADING_MIN_WIDTH_PT = 14
const SHADING_EDGE_MIN_FILLS = 2
/** A multiple of the table's area: larger fills lie behind it. */
export const FILL_MAX_AREA_RATIO = 1.5

export function isInked(char: ExtractedChar): boolean {
  return char.code > 32
}

/** Whether the line at `position` runs through the extent, and not just beside it. */
export function isCrossed(from: number, to: number, position: number): boolean {
  return position - from > SPLIT_CROSS_SHARE * (to - from) && to - position > SPLIT_CROSS_SHARE * (to - from)
}

/** Without the empty columns at its edges, which lines that reach too far have made. */
export function trimGhostEdgeColumns(grid: LatticeGrid, chars: readonly ExtractedChar[], fills: readonly ShapeFill[]): LatticeGrid {
  const inner = grid.hLines.slice(1, -1)
  if (inner.length < 2) return grid
  const text = chars.filter(isInked).map(char => char.box)
  const isGhost = (edge: GridLine, inside: GridLine) => isGhostColumn(grid, inner, edge, inside, text, fills)
  const vLines = [...grid.vLines]
  while (vLines.length > 3 && isGhost(vLines.at(-1)!, vLines.at(-2)!)) vLines.pop()
  while (vLines.length > 3 && isGhost(vLines[0]!, vLines[1]!)) vLines.shift()
  if (vLines.length === grid.vLines.length) return grid
  return { ...grid, box: { ...grid.box, x0: vLines[0]!.pos, x1: vLines.at(-1)!.pos }, vLines }
}

function isGhostColumn(
  { box }: LatticeGrid,
  innerRows: readonly GridLine[],
  edge: GridLine,
  inside: GridLine,
  text: readonly Rect[],
  fills: readonly ShapeFill[],
): boolean {
  const [x0, x1] = [Math.min(edge.pos, inside.pos), Math.max(edge.pos, inside.pos)]
  const column = { ...box, x0, x1 }
  const stopsAtRow = ({ lo, hi }: GridLine['segments'][number]) =>
    innerRows.some(row => approxEq(row.pos, lo, POS_TOL) || approxEq(row.pos, hi, POS_TOL))
  const isPiecewise = inside.segments.length >= 2 && inside.segments.some(stopsAtRow)
  const reach = Math.max(GHOST_H_REACH_MIN_PT, GHOST_H_REACH_RATIO * (x1 - x0))
  const isShaded = (fill: ShapeFill) =>
    !isWhite(fill.color) &&
    rectArea(fill.box) <= FILL_MAX_AREA_RATIO * rectArea(box) &&
    Math.min(fill.box.x1, x1) - Math.max(fill.box.x0, x0) >= (x1 - x0) / 2 &&
    Math.min(fill.box.y1, box.y1) - Math.max(fill.box.y0, box.y0) >= MIN_CELL_DIM
  return (
    x1 > x0 &&
    (edge.virtual || isPiecewise) &&
    !innerRows.some(row => row.virtual || coverage(row, x0, x1) >= reach) &&
    !text.some(char => holdsCenterOf(column, char)) &&
    !fills.some(isShaded)
  )
}

/** Where the lines between columns are drawn row by row, they end together between rows. Adds to the grid. */
export function augmentGridRowBoundaries(grid: LatticeGrid, chars: readonly ExtractedChar[]): void {
  const { box, vLines, hLines } = grid
  const ends = vLines.filter(line => !line.virtual).flatMap(line => line.segments.flatMap(({ lo, hi }) => [lo, hi]))
  const text = chars.filter(isInked)
  const added = clusterPositions(ends, end => end, POS_TOL)
    .filter(
      ({ pos, items }) =>
        items.length >= JUNCTION_MIN_STROKES &&
        isNewLine(pos, box.y0, box.y1, hLines) &&
        !text.some(char => isCrossed(char.box.y0, char.box.y1, pos)),
    )
    .map(({ pos }) => virtualLine(pos, box.x0, box.x1))
  grid.hLines = [...hLines, ...added].toSorted((a, b) => b.pos - a.pos)
}

/** Where only shaded cells show the columns, their edges line up. Adds to a grid with a single column. */
export function augmentGridColumnBoundaries(grid: LatticeGrid, chars: readonly ExtractedChar[], fills: readonly ShapeFill[]): void {
  const { box, vLines } = grid
  if (vLines.length !== 2) return
  const edges = shadedCells(box, fills).flatMap(({ x0, x1 }) => [x0, x1])
  const added = clusterPositions(edges, edge => edge, POS_TOL)
    .filter(
      ({ pos, items }) =>
        items.length >= SHADING_EDGE_MIN_FILLS && isNewLine(pos, box.x0, box.x1, vLines) && !runsAcross(chars.filter(isInked), pos),
    )
    .map(({ pos }) => virtualLine(pos, box.y0, box.y1))
  grid.vLines = [...vLines, ...added].toSorted((a, b) => a.pos - b.pos)
}

function isNewLine(position: number, low: number, high: number, lines: readonly GridLine[]): boolean {
  const isInside = position - low > MIN_CELL_DIM && high - position > MIN_CELL_DIM
  return isInside && !lines.some(line => Math.abs(line.pos - position) < MIN_CELL_DIM)
}

/** Some programs shade a cell in several pieces, with slivers at its edges. */
function shadedCells(box: Rect, fills: readonly ShapeFill[]): Rect[] {
  const inside = fills.filter(({ box: { x0, y0, x1, y1 } }) => rectHolds(box, x0, y0, POS_TOL) && rectHolds(box, x1, y1, POS_TOL))
  const isBody = (fill: ShapeFill) => rectWidth(fill.box) >= SHADING_MIN_WIDTH_PT
  const slivers = inside.filter(fill => !isBody(fill))
  return inside.filter(isBody).map(({ box: body, color }) => {
    const cell = { ...body }
    const isBeside = ({ box: sliver, color: other }: ShapeFill) =>
      other === color &&
      approxEq(sliver.y0, cell.y0, POS_TOL) &&
      approxEq(sliver.y1, cell.y1, POS_TOL) &&
      sliver.x0 <= cell.x1 + POS_TOL &&
      sliver.x1 >= cell.x0 - POS_TOL
    for (let width = 0; width !== rectWidth(cell);) {
      width = rectWidth(cell)
      for (const sliver of slivers.filter(isBeside)) {
        cell.x0 = Math.min(cell.x0, sliver.box.x0)
        cell.x1 = Math.max(cell.x1, sliver.box.x1)
      }
    }
    return cell
  })
}

/** Whether text runs on across the position. */
function runsAcross(text: readonly ExtractedChar[], position: number): boolean {
  if (text.some(char => isCrossed(char.box.x0, char.box.x1, position))) return true
  const lines = groupedBy(text, char => Math.round(char.originY / BASELINE_BAND_PT))
  return [...lines.values()].some(line => {
    const sorted = line.toSorted((a, b) => a.box.x0 - b.box.x0)
    return sorted.slice(1).some((char, index) => {
      const previous = sorted[index]!
      const isAround = previous.box.x1 <= position && char.box.x0 >= position
      return isAround && char.box.x0 - previous.box.x1 < COLUMN_FLOW_GAP_EMS * previous.fontSize
    })
  })
}
