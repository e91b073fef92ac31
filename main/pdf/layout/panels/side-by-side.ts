// Ruled tables that stand next to each other are one table in several frames.

import { rectHeight, rectUnionAll } from '../measures'
import type { IrTable, IrTableCell } from '../records'
import { rowBoundaries } from './row-boundaries'

const MAX_GAP_PT = 16
const MAX_OVERLAP_PT = 0.5
const MIN_OVERLAP_SHARE = 0.5
const MIN_PANEL_ROWS = 2
/** Lines nearer to each other are one. */
const SNAP_PT = 1

/** A merged table takes the place of its leftmost panel. */
export function mergeSideBySidePanels(tables: IrTable[]): { tables: IrTable[]; notes: string[] } {
  // Holds an entry for each panel of a merged group: the merged table for the leftmost, an empty
  // list for the others, which flatMap then drops. Tables without an entry, such as those with a
  // confidence or from a group that did not fit, pass through in their old place.
  const replaced = new Map<IrTable, IrTable[]>()
  const notes: string[] = []
  for (const group of groupPanels(tables.filter(table => table.confidence === undefined))) {
    const merged = mergeGroup(group)
    if (!merged) continue
    for (const [index, panel] of group.entries()) replaced.set(panel, index === 0 ? [merged] : [])
    notes.push(`${group.length} side-by-side panels merged into one grid`)
  }
  return { tables: tables.flatMap(table => replaced.get(table) ?? table), notes }
}

/** Groups of two and more, from left to right. */
function groupPanels(tables: readonly IrTable[]): IrTable[][] {
  const groups: IrTable[][] = []
  // Sorting by the left edge lets each table be compared with the last panel of a group alone. The
  // sorted list is a copy, so the order of the page's tables stays as it was.
  for (const table of tables.toSorted((a, b) => a.box.x0 - b.box.x0)) {
    const group = groups.find(panels => isNextPanel(panels.at(-1)!, table))
    if (group) group.push(table)
    else groups.push([table])
  }
  return groups.filter(group => group.length > 1)
}

function isNextPanel({ box: left }: IrTable, { box: right }: IrTable): boolean {
  const gap = right.x0 - left.x1
  // Negative when one table lies wholly above the other, which then fails the test. With heights
  // of 200 and 100, at least 50 pt must be shared.
  const shared = Math.min(left.y1, right.y1) - Math.max(left.y0, right.y0)
  return (
    gap > -MAX_OVERLAP_PT && gap <= MAX_GAP_PT && shared >= MIN_OVERLAP_SHARE * Math.max(1, Math.min(rectHeight(left), rectHeight(right)))
  )
}

/** Where a cell of a panel lies on the common grid; ends are excluded. */
interface PlacedCell {
  cell: IrTableCell
  top: number
  bottom: number
  left: number
  right: number
}

/** Nothing when the panels do not fit together. */
function mergeGroup(panels: readonly IrTable[]): IrTable | undefined {
  const rowEdges = panels.map(rowBoundaries)
  if (panels.some(({ rows }) => rows.length < MIN_PANEL_ROWS) || rowEdges.includes(undefined)) return undefined
  // The edges need no sorting, as panels come from left to right. Edges 50, 150, 250 and then
  // 250.6, 350 become 50, 150, 250, 350. A panel that begins at 260 instead keeps that edge, and
  // the strip from 250 to 260 becomes a column of its own. An edge slightly left of the last one
  // has a negative distance and is dropped too.
  const xs = distinct(panels.flatMap(columnBoundaries), (last, x) => x - last)
  // Rows of different panels interleave, so these edges do need sorting, from the top down as y
  // grows upwards.
  const ys = distinct(
    rowEdges.flatMap(edges => edges!).toSorted((a, b) => b - a),
    (last, y) => last - y,
  )
  if (xs.length < 3 || ys.length < 3) return undefined
  const grid = gridOf(panels, xs, ys)
  const rows = grid && rowsOf(grid, xs, ys)
  // A row of nothing but pieces of merged cells has no height of its own.
  if (!rows || rows.some(row => row.every(cell => cell.vMerge))) return undefined
  const borderColor = panels.find(panel => panel.borderColor)?.borderColor
  return {
    kind: 'table',
    box: rectUnionAll(panels.map(panel => panel.box)),
    colWidthsPt: xs.slice(1).map((x, index) => x - xs[index]!),
    rows,
    ...(borderColor && { borderColor }),
  }
}

function columnBoundaries({ box, colWidthsPt }: IrTable): number[] {
  return colWidthsPt.reduce((edges, width) => [...edges, edges.at(-1)! + width], [box.x0])
}

/**
 * Measures from the last edge that was kept, not from the last one seen, so close edges cannot
 * chain together: 100, 100.8, 101.6 leaves 100 and 101.6.
 */
function distinct(edges: readonly number[], distance: (last: number, next: number) => number): number[] {
  return edges.reduce<number[]>((kept, edge) => (kept.length > 0 && distance(kept.at(-1)!, edge) <= SNAP_PT ? kept : [...kept, edge]), [])
}

/** The cell at each place of the common grid; nothing when cells overlap or leave their panel. */
function gridOf(panels: readonly IrTable[], xs: readonly number[], ys: readonly number[]): (PlacedCell | undefined)[][] | undefined {
  const grid = ys.slice(1).map(() => Array<PlacedCell | undefined>(xs.length - 1).fill(undefined))
  for (const { box, rows } of panels) {
    // The columns that this panel may fill; a cell that snaps to a place outside them makes the
    // whole merge fail.
    const [bandLeft, bandRight] = [nearest(xs, box.x0), nearest(xs, box.x1)]
    for (const cell of rows.flat().filter(({ vMerge }) => vMerge !== 'continue')) {
      const [left, right] = [nearest(xs, cell.box.x0), nearest(xs, cell.box.x1)]
      const [top, bottom] = [nearest(ys, cell.box.y1), nearest(ys, cell.box.y0)]
      if (right <= left || bottom <= top || left < bandLeft || right > bandRight) return undefined
      // The slice copies only the list of rows; the rows themselves are shared with the grid, so
      // the fill below writes into it.
      for (const places of grid.slice(top, bottom)) {
        if (places.slice(left, right).some(Boolean)) return undefined
        places.fill({ cell, top, bottom, left, right }, left, right)
      }
    }
  }
  return grid
}

function nearest(edges: readonly number[], position: number): number {
  return edges.reduce((best, edge, index) => (Math.abs(edge - position) < Math.abs(edges[best]! - position) ? index : best), 0)
}

function rowsOf(grid: readonly (PlacedCell | undefined)[][], xs: readonly number[], ys: readonly number[]): IrTableCell[][] {
  return grid.map((places, row) => {
    const cells: IrTableCell[] = []
    // Each step covers a whole cell or a whole run of free places. With a cell over places 0 and
    // 1, nothing at 2 and another cell from 3 on, the column goes from 0 to 2 to 3.
    for (let column = 0; column < places.length;) {
      const placed = places[column]
      const free = places.findIndex((place, index) => index > column && place !== undefined)
      const end = placed ? placed.right : free < 0 ? places.length : free
      const filler = { x0: xs[column]!, y0: ys[row + 1]!, x1: xs[end]!, y1: ys[row]! }
      cells.push(placed ? cellIn(placed, row) : fillerCell(filler, end - column))
      column = end
    }
    return cells
  })
}

/**
 * A cell that was one row high in its own panel may cover two rows here, beside a panel with lower
 * rows. So the old vMerge is dropped and set anew from the span on the common grid. The pieces
 * below the first row carry no blocks but keep the box of the full cell, and rowSpanOf recognises
 * continued cells by just these edges.
 */
function cellIn({ cell, top, bottom, left, right }: PlacedCell, row: number): IrTableCell {
  const gridSpan = right - left
  if (row > top) return { box: cell.box, gridSpan, blocks: [], vMerge: 'continue' }
  const { vMerge: _, ...rest } = cell
  return { ...rest, gridSpan, ...(bottom - top > 1 && { vMerge: 'restart' }) }
}

/** Between panels and beside shorter ones. */
function fillerCell(box: IrTableCell['box'], gridSpan: number): IrTableCell {
  return { box, gridSpan, blocks: [], softEdges: { left: true, right: true, top: true, bottom: true } }
}
