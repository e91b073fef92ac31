// Lines that cross become grids of rows and columns.

import { approxEq, overlapRatio, rectCenterX, rectCenterY, rectHeight, rectUnionAll, rectWidth, touches, type Rect } from '../measures'
import { isWhite } from '../backgrounds'
import type { PageShapes, ShapeFill, ShapeStroke } from '../records'
import { clusterPositions, coverage, virtualLine, type GridLine } from './grid-lines'
import { CONNECT_TOL, groupStrokes } from './stroke-groups'

export const POS_TOL = 2
/** Lines nearer to each other are one. */
export const MIN_CELL_DIM = 3
const MIN_TABLE_W = 24
const MIN_TABLE_H = 16
/** A share of all lines, had they been drawn in full. */
const GRID_COVER_MIN = 0.25
const BOX_EDGE_COVER_MIN = 0.85
/** Forms hold drawings more often than tables. */
const FORM_GRID_MIN_ROWS = 3
const FORM_GRID_MIN_COLS = 3
const BAND_MAX_H_PT = 42
const BAND_EDGE_WIDTH_PT = 0.5

export interface LatticeGrid {
  box: Rect
  /** From left to right. */
  vLines: GridLine[]
  /** From the top. */
  hLines: GridLine[]
  /** A closed box with fewer than two rows or columns. */
  lowRank?: true
}

/** Where a table shades its rows and draws only the lines between columns, the edges of the shading stand for the others. */
export function solvePageGrids({ strokes, fills }: PageShapes): LatticeGrid[] {
  const grids = solveLatticeGrids(strokes)
  const uncovered = fills.filter(fill => grids.every(grid => overlapRatio(fill.box, grid.box) < 0.5))
  const edges = bandEdgeStrokes(uncovered, strokes)
  return edges.length > 0 ? solveLatticeGrids([...strokes, ...edges]) : grids
}

function solveLatticeGrids(strokes: readonly ShapeStroke[]): LatticeGrid[] {
  const onPage = groupStrokes(strokes.filter(stroke => !stroke.fromForm)).flatMap(group => solveGrid(group) ?? [])
  const inForms = groupStrokes(strokes.filter(stroke => stroke.fromForm)).flatMap(group => solveGrid(group) ?? [])
  return [...onPage, ...inForms.filter(grid => rowCount(grid) >= FORM_GRID_MIN_ROWS && columnCount(grid) >= FORM_GRID_MIN_COLS)]
}

export function rowCount({ hLines }: LatticeGrid): number {
  return hLines.length - 1
}

export function columnCount({ vLines }: LatticeGrid): number {
  return vLines.length - 1
}

function solveGrid(group: readonly ShapeStroke[]): LatticeGrid | undefined {
  const horizontal = group.filter(stroke => stroke.orientation === 'h')
  const vertical = group.filter(stroke => stroke.orientation === 'v')
  const box = rectUnionAll(group.map(stroke => stroke.box))
  const isTooSmall = rectWidth(box) < MIN_TABLE_W || rectHeight(box) < MIN_TABLE_H
  if (horizontal.length === 0 || vertical.length === 0 || isTooSmall) return undefined
  const { x0, y0, x1, y1 } = box
  const rising = linesOf(horizontal, rectCenterY, ({ x0: lo, x1: hi }) => ({ lo, hi }), [y0, y1], [x0, x1])
  const vLines = linesOf(vertical, rectCenterX, ({ y0: lo, y1: hi }) => ({ lo, hi }), [x0, x1], [y0, y1])
  const grid: LatticeGrid = { box, hLines: rising.toReversed(), vLines }
  if (Math.min(rowCount(grid), columnCount(grid)) < 1 || !isDense(grid)) return undefined
  if (Math.min(rowCount(grid), columnCount(grid)) >= 2) return grid
  return isClosedBox(grid) ? { ...grid, lowRank: true } : undefined
}

/** In ascending order, with the outer edges when they are not drawn. `across` and `along` are the extents of the grid. */
function linesOf(
  strokes: readonly ShapeStroke[],
  positionOf: (box: Rect) => number,
  extentOf: (box: Rect) => { lo: number; hi: number },
  across: readonly [number, number],
  along: readonly [number, number],
): GridLine[] {
  const drawn = clusterPositions(strokes, stroke => positionOf(stroke.box), POS_TOL).map(({ pos, items }): GridLine => ({
    pos,
    segments: items.map(stroke => extentOf(stroke.box)),
    virtual: false,
  }))
  const missing = across.filter(edge => !drawn.some(line => approxEq(line.pos, edge, MIN_CELL_DIM)))
  const lines: GridLine[] = []
  for (const line of [...drawn, ...missing.map(edge => virtualLine(edge, ...along))].toSorted((a, b) => a.pos - b.pos)) {
    const last = lines.at(-1)
    if (last && line.pos - last.pos < MIN_CELL_DIM) {
      last.segments = [...last.segments, ...line.segments]
      last.virtual &&= line.virtual
    } else lines.push(line)
  }
  return lines
}

/** Few scattered lines are no table. */
function isDense({ box: { x0, y0, x1, y1 }, hLines, vLines }: LatticeGrid): boolean {
  const drawn = (lines: readonly GridLine[], lo: number, hi: number) =>
    lines.reduce((sum, line) => sum + (line.virtual ? 0 : coverage(line, lo, hi)), 0)
  const total = hLines.length * (x1 - x0) + vLines.length * (y1 - y0)
  return drawn(hLines, x0, x1) + drawn(vLines, y0, y1) >= GRID_COVER_MIN * total
}

function isClosedBox({ box: { x0, y0, x1, y1 }, hLines, vLines }: LatticeGrid): boolean {
  const isDrawn = (line: GridLine, lo: number, hi: number) => !line.virtual && coverage(line, lo, hi) >= BOX_EDGE_COVER_MIN * (hi - lo)
  return (
    [hLines[0]!, hLines.at(-1)!].every(line => isDrawn(line, x0, x1)) && [vLines[0]!, vLines.at(-1)!].every(line => isDrawn(line, y0, y1))
  )
}

function bandEdgeStrokes(fills: readonly ShapeFill[], strokes: readonly ShapeStroke[]): ShapeStroke[] {
  const vertical = strokes.filter(stroke => stroke.orientation === 'v' && !stroke.fromForm)
  if (vertical.length < 2) return []
  const isBand = ({ box, color }: ShapeFill) =>
    !isWhite(color) &&
    rectHeight(box) <= BAND_MAX_H_PT &&
    rectWidth(box) >= 2 * MIN_TABLE_W &&
    rectWidth(box) >= 2 * rectHeight(box) &&
    vertical.filter(stroke => touches(box, stroke.box, CONNECT_TOL)).length >= 2
  return fills.filter(isBand).flatMap(edgesOf)
}

function edgesOf({ box: { x0, y0, x1, y1 }, color }: ShapeFill): ShapeStroke[] {
  const half = BAND_EDGE_WIDTH_PT / 2
  const edge = (orientation: 'h' | 'v', box: Rect): ShapeStroke => ({ box, orientation, widthPt: BAND_EDGE_WIDTH_PT, color })
  return [
    edge('h', { x0, y0: y0 - half, x1, y1: y0 + half }),
    edge('h', { x0, y0: y1 - half, x1, y1: y1 + half }),
    edge('v', { x0: x0 - half, y0, x1: x0 + half, y1 }),
    edge('v', { x0: x1 - half, y0, x1: x1 + half, y1 }),
  ]
}
