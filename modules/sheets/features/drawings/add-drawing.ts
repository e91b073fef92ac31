// New charts, pictures and shapes: where they come, and how they are changed afterwards.

import type { VisualObject } from '../../../../main/xlsx/contract'
import type { SheetsEditor } from '../../editor/sheets-editor'
import type { Grid } from '../../grid/grid'
import type { Box } from '../../grid/layout'
import { withFeature } from '../../model/edits/features'
import { areaOf, lastRange } from '../../model/selection'
import { GAP_PX, anchorOfBox, belowOthers, boxOfAnchor, isInSight } from './place'
import type { Drawing } from '../../model/features/drawings'

export type NewDrawing = Pick<VisualObject, 'kind'> & Partial<Drawing> & Pick<Drawing, 'added'>

/** Charts come beside their cells, all else into the active one, and nothing just over another. `size` counts at full zoom. */
export function addDrawing(editor: SheetsEditor, grid: Grid, drawing: NewDrawing, size: { width: number; height: number }): void {
  const { sheetId } = editor.snapshot
  const id = `new-${crypto.randomUUID()}`
  const others = drawingsOf(editor).map(other => boxOfAnchor(other.anchor, grid.layout))
  let box = drawing.kind === 'chart' ? belowOthers(freeBox(editor, grid, size), others) : boxAtCell(editor, grid, size)
  while (others.some(({ x, y }) => Math.hypot(x - box.x, y - box.y) < GAP_PX)) box = { ...box, x: box.x + GAP_PX, y: box.y + GAP_PX }
  const anchor = anchorOfBox(box, grid.layout)
  const isSeen = isInSight(box, grid.layout.options.height)
  editor.edit(workbook => withFeature(workbook, sheetId, 'drawings', [...drawingsOf(editor), { ...drawing, id, sheetId, anchor }]))
  editor.selectDrawing(id)
  if (isSeen) return
  grid.reveal({ row: anchor.toRow, column: anchor.fromColumn })
  grid.reveal({ row: anchor.fromRow, column: anchor.fromColumn })
}

/** Undefined takes it away. */
export function changeDrawing(editor: SheetsEditor, id: string, change: (drawing: Drawing) => Drawing | undefined): void {
  const { sheetId } = editor.snapshot
  const drawings = drawingsOf(editor)
  const old = drawings.find(drawing => drawing.id === id)
  const next = old && change(old)
  // No save could move or remove members of a group, and the pictures of embedded documents.
  const isFixed = old && old.drawingIndex === undefined && !old.added
  if (!old || (isFixed && next?.anchor !== old.anchor)) return
  const changed = drawings.flatMap(drawing => (drawing === old ? (next ?? []) : drawing))
  editor.edit(workbook => withFeature(workbook, sheetId, 'drawings', changed))
  if (next && next.id !== id) editor.selectDrawing(next.id)
}

export function selectedDrawing(editor: SheetsEditor): Drawing | undefined {
  const { drawing } = editor.snapshot
  return drawing === undefined ? undefined : drawingsOf(editor).find(({ id }) => id === drawing)
}

function drawingsOf({ book, sheet }: SheetsEditor): readonly Drawing[] {
  return book.feature(sheet, 'drawings')
}

function boxAtCell({ snapshot }: SheetsEditor, { layout }: Grid, size: { width: number; height: number }): Box {
  const { zoom, isMirrored } = layout.options
  const [width, height] = [size.width * zoom, size.height * zoom]
  const { active } = snapshot.selection
  const cell = layout.boxOf(areaOf(active, active))
  return { x: isMirrored ? cell.x + cell.width - width : cell.x, y: cell.y, width, height }
}

/** Beside all cells or below them, where there is room in sight; else beside the selected ones, or below these. */
function freeBox({ book, sheet, snapshot }: SheetsEditor, { layout }: Grid, { width, height }: { width: number; height: number }): Box {
  const { zoom, width: roomX, height: roomY, isMirrored } = layout.options
  const size = { width: width * zoom, height: height * zoom }
  const area = lastRange(snapshot.selection)
  const cells = layout.boxOf(area)
  const top = Math.min(
    Math.max(cells.y, layout.headingHeight + GAP_PX),
    Math.max(layout.headingHeight + GAP_PX, roomY - size.height - GAP_PX),
  )
  const { ranges } = snapshot.selection
  // Below a list it begins where the list does, so that both fit on a page.
  const start = isMirrored ? cells.x : Math.min(...ranges.map(range => layout.boxOf(range).x))
  const left = Math.min(Math.max(start, layout.headingWidth + GAP_PX), Math.max(layout.headingWidth + GAP_PX, roomX - size.width - GAP_PX))
  const beside = ({ x, width: taken }: Box): Box => ({ ...size, x: isMirrored ? x - GAP_PX - size.width : x + taken + GAP_PX, y: top })
  const below = ({ y, height: taken }: Box): Box => ({ ...size, x: left, y: y + taken + GAP_PX })
  const used = book.usedArea(sheet)
  const places = [
    beside(layout.boxOf({ ...area, endColumn: Math.max(area.endColumn, used.endColumn) })),
    below(layout.boxOf({ ...area, endRow: Math.max(area.endRow, used.endRow) })),
    beside(cells),
    below(cells),
  ]
  const isFree = (box: Box): boolean => box.x >= layout.headingWidth && box.x + size.width <= roomX && isInSight(box, roomY)
  return places.find(isFree) ?? { ...size, x: left, y: top }
}
