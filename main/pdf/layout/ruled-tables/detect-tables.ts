// Grids become tables, and the characters inside them the text of their cells.

import { holdsCenterOf, rectArea, rectCenterX, rectCenterY, rectHeight, rectUnionAll, rectWidth, type Rect } from '../measures'
import type { ExtractedChar, IrTable, IrTableCell, IrTextBlock, PageShapes, ShapeFill } from '../records'
import { analyzeChars, groupIntoBlocks } from '../text'
import { augmentGridColumnBoundaries, augmentGridRowBoundaries, isInked, trimGhostEdgeColumns } from './implied-lines'
import { cellFill, detectCellVAlign, latticeBorderColor, withOneVAlign } from './cell-looks'
import { listedRows } from './listed-cells'
import { layoutCells, type GridCell } from './merged-cells'
import { columnCount, rowCount, solvePageGrids, type LatticeGrid } from './solve-grids'
import { splitRunByColumns } from './split-cells'

/** A share of the page's width and height: a border around the page. */
const PAGE_FRAME_COVER = 0.96
/** A box around a few words is no table. */
const BOX_MAX_PAGE_SHARE = 0.55
const BOX_MIN_H_PT = 38
const BOX_MIN_CHARS = 4
/** What word processors leave free beside the text of a cell, at least. */
const PADDING_PT = 5.4
const PADDING_MAX_PT = 18

/** Tables come from the top. The shapes stay as they are. */
export function detectTables(
  shapes: PageShapes,
  chars: ExtractedChar[],
  pageHeightPt: number,
  pageWidthPt: number,
): { tables: IrTable[]; remainingChars: ExtractedChar[] } {
  const candidates = solvePageGrids(shapes)
    .map(grid => (grid.lowRank ? grid : trimGhostEdgeColumns(grid, chars, shapes.fills)))
    .filter(({ box }) => rectWidth(box) < PAGE_FRAME_COVER * pageWidthPt || rectHeight(box) < PAGE_FRAME_COVER * pageHeightPt)
  const grids = candidates.filter(grid => !grid.lowRank || isTextBox(grid, candidates, chars, pageHeightPt, pageWidthPt))
  const { held, remainingChars } = routeChars(grids, chars)
  const tables = grids.map(grid => {
    const own = held.get(grid)!
    addImpliedLines(grid, own, shapes.fills)
    return buildTable(grid, own, shapes)
  })
  return { tables: tables.toSorted((a, b) => b.box.y1 - a.box.y1), remainingChars }
}

function isTextBox(
  grid: LatticeGrid,
  others: readonly LatticeGrid[],
  chars: readonly ExtractedChar[],
  pageHeightPt: number,
  pageWidthPt: number,
): boolean {
  const { box } = grid
  return (
    !isFrame(grid, pageHeightPt, pageWidthPt) &&
    !others.some(other => other.box !== box && holdsCenterOf(box, other.box)) &&
    chars.filter(char => isInked(char) && holdsCenterOf(box, char.box)).length >= BOX_MIN_CHARS
  )
}

/** Around a notice or a page: whatever stands in it, it is no table. */
export function isFrame(grid: LatticeGrid, pageHeightPt: number, pageWidthPt: number): boolean {
  const height = rectHeight(grid.box)
  // Lines between several cells leave no doubt.
  const isBox = Math.max(rowCount(grid), columnCount(grid)) === 1
  return (
    grid.lowRank === true &&
    (height > BOX_MAX_PAGE_SHARE * pageHeightPt || (isBox && (pageWidthPt > pageHeightPt || height < BOX_MIN_H_PT)))
  )
}

/** Each character goes to the smallest grid around it. */
function routeChars(
  grids: readonly LatticeGrid[],
  chars: readonly ExtractedChar[],
): { held: Map<LatticeGrid, ExtractedChar[]>; remainingChars: ExtractedChar[] } {
  const smallestFirst = grids.toSorted((a, b) => rectArea(a.box) - rectArea(b.box))
  const held = new Map(grids.map(grid => [grid, [] as ExtractedChar[]]))
  const remainingChars = chars.filter(char => {
    const grid = smallestFirst.find(({ box }) => holdsCenterOf(box, char.box))
    if (grid) held.get(grid)!.push(char)
    return !grid
  })
  return { held, remainingChars }
}

function addImpliedLines(grid: LatticeGrid, chars: readonly ExtractedChar[], fills: readonly ShapeFill[]): void {
  if (!grid.lowRank) augmentGridRowBoundaries(grid, chars)
  augmentGridColumnBoundaries(grid, chars, fills)
  // With its columns a box may turn out to be a table like others.
  if (grid.lowRank && Math.min(rowCount(grid), columnCount(grid)) >= 2) augmentGridRowBoundaries(grid, chars)
}

function buildTable(grid: LatticeGrid, chars: readonly ExtractedChar[], { fills, strokes }: PageShapes): IrTable {
  const cells = layoutCells(grid)
  const texts = new Map<GridCell, ExtractedChar[]>()
  for (const char of chars) {
    const cell = cells[rowOf(grid, rectCenterY(char.box))]![columnOf(grid, rectCenterX(char.box))]!
    const text = texts.get(cell)
    if (text) text.push(char)
    else texts.set(cell, [char])
  }
  const borderColor = latticeBorderColor(grid.box, strokes)
  const paddingPt = paddingOf(grid, texts)
  return {
    kind: 'table',
    box: grid.box,
    colWidthsPt: grid.vLines.slice(1).map((line, index) => line.pos - grid.vLines[index]!.pos),
    rows: cells
      .flatMap((places, row) =>
        listedRows(
          places.flatMap((cell, column) =>
            cell.column === column ? buildCells(grid, cell, row, texts.get(cell) ?? [], fills, paddingPt) : [],
          ),
        ),
      )
      .map(withOneVAlign),
    ...(borderColor && { borderColor }),
  }
}

/** On the right as much stays free as on the left, where text begins at it. */
function paddingOf(grid: LatticeGrid, texts: ReadonlyMap<GridCell, readonly ExtractedChar[]>): number {
  const starts = Array.from(texts, ([cell, text]) => Math.min(...text.map(({ box }) => box.x0)) - grid.vLines[cell.column]!.pos)
  return Math.min(Math.max(PADDING_PT, Math.min(...starts)), PADDING_MAX_PT)
}

/** A position on a line belongs to the row above it. */
function rowOf({ hLines }: LatticeGrid, y: number): number {
  const below = hLines.findIndex((line, index) => index > 0 && line.pos <= y)
  return (below < 0 ? hLines.length - 1 : below) - 1
}

/** A position on a line belongs to the column left of it. */
function columnOf({ vLines }: LatticeGrid, x: number): number {
  const right = vLines.findIndex((line, index) => index > 0 && line.pos >= x)
  return (right < 0 ? vLines.length - 1 : right) - 1
}

/** One cell, or several when its text stands in columns that only lack their lines. */
function buildCells(
  grid: LatticeGrid,
  cell: GridCell,
  row: number,
  text: ExtractedChar[],
  fills: readonly ShapeFill[],
  paddingPt: number,
): IrTableCell[] {
  const { rowSpan, colSpan, column } = cell
  const box = boxOfCell(grid, cell)
  if (row > cell.row) return [{ box, gridSpan: colSpan, blocks: [], vMerge: 'continue' }]
  const xs = grid.vLines.slice(column, column + colSpan + 1).map(line => line.pos)
  const pieces = rowSpan === 1 && colSpan > 1 ? splitRunByColumns(xs, text) : undefined
  const fillCell = (place: Rect, own: readonly ExtractedChar[]) =>
    filledCell(place, own, { fills, tableArea: rectArea(grid.box), paddingPt })
  if (!pieces) return [{ ...fillCell(box, text), gridSpan: colSpan, ...(rowSpan > 1 && { vMerge: 'restart' }) }]
  return pieces.map((piece, index) => ({
    ...fillCell({ ...box, x0: xs[index]!, x1: xs[index + 1]! }, piece),
    softEdges: { ...(index > 0 && { left: true }), ...(index < pieces.length - 1 && { right: true }) },
  }))
}

interface TableLook {
  fills: readonly ShapeFill[]
  tableArea: number
  paddingPt: number
}

function filledCell(box: Rect, text: readonly ExtractedChar[], { fills, tableArea, paddingPt }: TableLook): IrTableCell {
  const vAlign = detectCellVAlign(box, text)
  const fill = cellFill(box, fills, tableArea)
  return { box, gridSpan: 1, blocks: textBlocksOf(text, box.x1 - paddingPt), ...(vAlign && { vAlign }), ...(fill && { fill }) }
}

/** Whether a line ended early is told by the room in its cell. */
function textBlocksOf(text: readonly ExtractedChar[], right: number): IrTextBlock[] {
  if (text.length === 0) return []
  const lines = analyzeChars(text)
  const { x0, x1 } = rectUnionAll(lines.map(line => line.box))
  return groupIntoBlocks(lines, { bodyLeft: x0, bodyRight: Math.max(x1, right) })
}

function boxOfCell({ hLines, vLines }: LatticeGrid, { row, column, rowSpan, colSpan }: GridCell): Rect {
  return {
    x0: vLines[column]!.pos,
    y0: hLines[row + rowSpan]!.pos,
    x1: vLines[column + colSpan]!.pos,
    y1: hLines[row]!.pos,
  }
}
