// Where an object lies: between two cells, with offsets into them.

import type { DrawingAnchor } from '../../../../main/xlsx/contract'
import type { Box, Layout } from '../../grid/layout'
import type { Drawing } from '../../model/features/drawings'

const EMU_PX = 9525
/** Between a new object and what is there. */
export const GAP_PX = 16

/** An object that reaches over the edge of frozen cells lies elsewhere in each `pane`, once the others have moved. */
export function boxOfAnchor(anchor: DrawingAnchor, layout: Layout, pane = layout.mainPane): Box {
  const { zoom, isMirrored, columns, rows } = layout.options
  const cell = (row: number, column: number): Box => {
    const place = { row: Math.min(row, rows.count - 1), column: Math.min(column, columns.count - 1) }
    return layout.boxOf({ startRow: place.row, endRow: place.row, startColumn: place.column, endColumn: place.column }, pane)
  }
  const [from, to] = [cell(anchor.fromRow, anchor.fromColumn), cell(anchor.toRow, anchor.toColumn)]
  const offset = (emu: number, size: number): number => {
    const px = (emu / EMU_PX) * zoom
    // The end of an object with a real end marker stays inside its cell.
    return anchor.explicitTo ? Math.min(px, size) : px
  }
  const across = [offset(anchor.fromColumnOffset, from.width), offset(anchor.toColumnOffset, to.width)] as const
  const [top, bottom] = [from.y + offset(anchor.fromRowOffset, from.height), to.y + offset(anchor.toRowOffset, to.height)]
  const [start, end] = isMirrored ? [to.x + to.width - across[1], from.x + from.width - across[0]] : [from.x + across[0], to.x + across[1]]
  return { x: start, y: top, width: Math.max(1, end - start), height: Math.max(1, bottom - top) }
}

/** The way back, after the object was moved on the screen. */
export function anchorOfBox({ x, y, width, height }: Box, layout: Layout, old?: DrawingAnchor, pane = layout.mainPane): DrawingAnchor {
  const { zoom, isMirrored } = layout.options
  const corner = (atX: number, atY: number) => {
    const { row, column } = layout.placeAt(atX, atY, pane)
    const cell = layout.boxOf({ startRow: row, endRow: row, startColumn: column, endColumn: column }, pane)
    const across = isMirrored ? cell.x + cell.width - atX : atX - cell.x
    const emu = (px: number): number => Math.max(0, Math.round((px / zoom) * EMU_PX))
    return { row, column, rowOffset: emu(atY - cell.y), columnOffset: emu(across) }
  }
  const [from, to] = isMirrored ? [corner(x + width, y), corner(x, y + height)] : [corner(x, y), corner(x + width, y + height)]
  return {
    ...old,
    fromRow: from.row,
    fromColumn: from.column,
    fromRowOffset: from.rowOffset,
    fromColumnOffset: from.columnOffset,
    toRow: to.row,
    toColumn: to.column,
    toRowOffset: to.rowOffset,
    toColumnOffset: to.columnOffset,
    explicitTo: true,
  }
}

/** Moved or sized to a box on the screen. A turned object keeps its proportions, since its anchor only holds the box around it. */
export function placedIn(drawing: Drawing, box: Box, layout: Layout, pane = layout.mainPane): Drawing {
  const { anchor, frameWidth, frameHeight } = drawing
  if (frameWidth === undefined || frameHeight === undefined) return { ...drawing, anchor: anchorOfBox(box, layout, anchor, pane) }
  const old = boxOfAnchor(anchor, layout, pane)
  const [across, down] = [box.width / old.width, box.height / old.height]
  const scale = Math.abs(across - 1) > Math.abs(down - 1) ? across : down
  const [width, height] = [old.width * scale, old.height * scale]
  // The corner that was not pulled stays.
  const x = scale !== 1 && box.x !== old.x ? box.x + box.width - width : box.x
  const y = scale !== 1 && box.y !== old.y ? box.y + box.height - height : box.y
  const frame = { frameWidth: Math.round(frameWidth * scale), frameHeight: Math.round(frameHeight * scale) }
  return { ...drawing, ...frame, anchor: anchorOfBox({ x, y, width, height }, layout, anchor, pane) }
}

/** On the screen, before it is turned. */
export function frameOf({ frameWidth, frameHeight }: Pick<Drawing, 'frameWidth' | 'frameHeight'>, box: Box, zoom: number) {
  return frameWidth !== undefined && frameHeight !== undefined
    ? { width: (frameWidth / EMU_PX) * zoom, height: (frameHeight / EMU_PX) * zoom }
    : { width: box.width, height: box.height }
}

/** Under those that it would cover. */
export function belowOthers(wished: Box, others: readonly Box[]): Box {
  let box = wished
  const covers = ({ x, y, width, height }: Box): boolean =>
    x < box.x + box.width && box.x < x + width && y < box.y + box.height && box.y < y + height
  for (let covered = others.find(covers); covered; covered = others.find(covers)) {
    box = { ...box, y: covered.y + covered.height + GAP_PX }
  }
  return box
}

export function isInSight({ y, height }: Pick<Box, 'y' | 'height'>, roomY: number): boolean {
  return y < roomY - height / 3
}
