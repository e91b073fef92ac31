// Tables: rows grow to their text, and cells get their places.

import { present } from '../../../../common'
import type { TextMetrics } from '../../../fonts/text-metrics'
import { EMU_PER_PX } from '../../../office-graphics/geometry'
import type { CellBorders, TableCell, TableElement } from '../../../pptx/model'
import { tableRowGridCols } from '../../../pptx/reader'
import type { RenderTableCell, TableNode } from '../channels'
import { resolveFill, resolveStroke } from '../paints'
import { emuToPx } from '../placing'
import type { RenderBox, Viewport } from '../placing/channels'
import { layoutText } from '../text'
import type { TextLayout } from '../text/channels'
import type { RenderContext } from './render-context'

const SIZE_TOLERANCE = 0.5

type LayoutContext = Omit<RenderContext, 'vp'> & { vp: Pick<Viewport, 'scale'> }

/** A cell that is drawn, on the grid. */
interface GridCell {
  cell: TableCell
  row: number
  /** The cell's place in the row's list, and its first and last edge in the grid. */
  index: number
  from: number
  to: number
}

export function buildTable(table: TableElement, placed: RenderBox, context: RenderContext): TableNode {
  const { vp, media } = context
  const { gridX, gridY, cells, layouts } = laidOut(table, placed, context)
  const [width, height] = [gridX.at(-1)!, gridY.at(-1)!]

  const renderCell = ({ cell, row, index, from, to }: GridCell): RenderTableCell => {
    const { gridSpan = 1, rowSpan = 1 } = cell
    const [y, bottom] = [gridY[row]!, gridY[Math.min(row + rowSpan, gridY.length - 1)]!]
    const [w, h] = [gridX[to]! - gridX[from]!, bottom - y]
    return present<RenderTableCell>({
      x: table.rtl ? width - gridX[to]! : gridX[from]!,
      y,
      w,
      h,
      row,
      col: index,
      gridSpan: gridSpan > 1 ? gridSpan : undefined,
      rowSpan: rowSpan > 1 ? rowSpan : undefined,
      fill: resolveFill(cell.fill, vp, media),
      borders: cell.borders && bordersOf(cell.borders, table.rtl === true, vp),
      text: layouts.of(cell, w, h),
    })
  }
  return present<TableNode>({
    id: `r_${table.id}`,
    type: 'table',
    box: fitted(placed, width, height),
    sourceId: table.id,
    cells: cells.map(renderCell),
    bgFill: table.bgFill && resolveFill(table.bgFill, vp, media),
    gridX,
    gridY,
    rtl: table.rtl,
    styleFlags: table.styleFlags,
  })
}

/** In EMU: its rows, as high as their texts need them. */
export function tableHeight(table: TableElement, metrics: TextMetrics): number {
  const { cx, cy } = table.transform.offset
  const { gridY } = laidOut(table, { w: emuToPx(cx), h: emuToPx(cy) }, { vp: { scale: 1 }, metrics })
  return Math.round(gridY.at(-1)! * EMU_PER_PX)
}

function laidOut(table: TableElement, placed: Pick<RenderBox, 'w' | 'h'>, context: LayoutContext) {
  const { scale } = context.vp
  const { cx, cy } = table.transform.offset
  // A group may show its tables larger or smaller than they are stored.
  const [stretchX, stretchY] = [stretch(placed.w, emuToPx(cx, scale)), stretch(placed.h, emuToPx(cy, scale))]
  const gridX = edges(table.colWidths.map(width => emuToPx(width, scale) * stretchX))
  const cells = drawnCells(table, gridX.length - 1)
  const heights = table.rowHeights.map(height => emuToPx(height, scale) * stretchY)
  const layouts = new TextLayouts(context)
  // What a cell over several rows lacks, the last of them gets, as in other programs.
  for (const { cell, row, from, to } of cells.toSorted((one, other) => lastRow(one) - lastRow(other) || other.row - one.row)) {
    if (!cell.text?.paragraphs.length) continue
    const last = Math.min(lastRow({ cell, row }), heights.length - 1)
    const height = heights.slice(row, last + 1).reduce((sum, one) => sum + one, 0)
    const text = layouts.of(cell, gridX[to]! - gridX[from]!, height)!
    heights[last]! += Math.max(0, (text.inkBottom ?? text.contentHeight) + text.insets.t + text.insets.b - height)
  }
  return { gridX, gridY: edges(heights), cells, layouts }
}

function lastRow({ cell, row }: Pick<GridCell, 'cell' | 'row'>): number {
  return row + (cell.rowSpan ?? 1) - 1
}

function stretch(shown: number, stored: number): number {
  return stored > 0 ? shown / stored : 1
}

function edges(sizes: readonly number[]): number[] {
  const found = [0]
  for (const size of sizes) found.push(found.at(-1)! + size)
  return found
}

/** Without those that a merged one covers, and those beyond the last column, which no program shows. */
function drawnCells({ rows, rowHeights }: TableElement, columns: number): GridCell[] {
  return rows.slice(0, rowHeights.length).flatMap((cells, row) => {
    const first = tableRowGridCols(cells)
    return cells.flatMap((cell, index): GridCell | [] => {
      const from = first[index]!
      return cell.merged || from >= columns ? [] : { cell, row, index, from, to: Math.min(from + (cell.gridSpan ?? 1), columns) }
    })
  })
}

/** A table is as wide as its columns; its rows may need more room than its frame gives, but never less. */
function fitted(box: RenderBox, width: number, height: number): RenderBox {
  const w = Math.abs(width - box.w) > SIZE_TOLERANCE ? width : box.w
  const h = height - box.h > SIZE_TOLERANCE ? height : box.h
  return { ...box, w, h, centerX: box.x + w / 2, centerY: box.y + h / 2 }
}

function bordersOf(borders: CellBorders, isMirrored: boolean, vp: Viewport): RenderTableCell['borders'] {
  const [left, right] = isMirrored ? [borders.r, borders.l] : [borders.l, borders.r]
  const resolved = present({
    l: resolveStroke(left, vp),
    r: resolveStroke(right, vp),
    t: resolveStroke(borders.t, vp),
    b: resolveStroke(borders.b, vp),
  })
  return Object.keys(resolved).length > 0 ? resolved : undefined
}

/** Most rows do not grow, so that the layout which measured a cell serves to draw it too. */
class TextLayouts {
  readonly #measured = new Map<TableCell, { w: number; h: number; layout: TextLayout }>()

  constructor(private readonly context: LayoutContext) {}

  of(cell: TableCell, w: number, h: number): TextLayout | undefined {
    const { text: body } = cell
    if (!body || body.paragraphs.length === 0) return undefined
    const known = this.#measured.get(cell)
    if (known?.w === w && known.h === h) return known.layout
    const { metrics, media, vp } = this.context
    const layout = layoutText({ body, boxWidthPx: w, boxHeightPx: h, metrics, media, vp, trimEdgeSpacing: true })
    this.#measured.set(cell, { w, h, layout })
    return layout
  }
}
