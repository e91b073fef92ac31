// What lies over the cells: the selection, and frames around cells that a formula, a chart or the clipboard names.

import type { CellArea } from '../../../main/xlsx/contract'
import { overlaps } from '../../../main/xlsx/package'
import { cellArea, isSameArea, lastRange, type Selection } from '../model/selection'
import type { Box, Pane } from './layout'
import { withAlpha } from './palette'
import type { Scene } from './scene'

/**
 * Describes one frame to be drawn over the cells; the code around it paints such frames and the
 * selection, one pane at a time. Areas that don't touch the pane are skipped, and the others are
 * drawn at their full box while the pane's clip keeps the part that belongs there, so an area
 * across frozen panes is put together from several calls. Selection and frames share the same edge
 * drawing, which makes their lines fall on the same pixels.
 */
export interface Frame {
  area: CellArea
  /** One of the colours of references, from 0; without it, the accent. */
  color?: number
  isDashed?: boolean
  /** Corners to drag it by. */
  hasHandles?: boolean
  isFilled?: boolean
  /** Which of the references of a formula it stands for. */
  index?: number
}

export const HANDLE_PX = 7

export function paintSelection(scene: Scene, pane: Pane, { active, ranges }: Selection, hasFillHandle: boolean): void {
  const { context, layout, palette, book, sheet } = scene
  // A merged cell counts as a whole, so the thick frame goes around all of it.
  const activeArea = cellArea(active, book.feature(sheet, 'merges'))
  inPane(scene, pane, () => {
    for (const range of ranges) {
      if (!overlaps(range, pane.cells)) continue
      const box = layout.boxOf(range)
      // A range that is just the active cell gets no tint and no thin line, as the thick frame
      // below marks it.
      if (!isSameArea(range, activeArea)) {
        context.fillStyle = palette.tint
        // The hole is passed only on overlap; even-odd filling would tint one that lies outside
        // the range.
        fillAround(context, box, overlaps(activeArea, range) ? layout.boxOf(activeArea) : undefined)
        frame(context, box, palette.accent, 1)
      }
    }
    if (overlaps(activeArea, pane.cells)) frame(context, layout.boxOf(activeArea), palette.accent, 2)
    const last = lastRange({ active, ranges })
    // Leaves the callback alone; `inPane` still restores the canvas.
    if (!hasFillHandle || ranges.length > 1 || !overlaps(last, pane.cells)) return
    const { x, y } = fillHandleAt(scene, last)
    context.fillStyle = palette.surface
    // A rim of one pixel in the surface colour sets the handle off from the frame.
    context.fillRect(x - HANDLE_PX / 2 - 1, y - HANDLE_PX / 2 - 1, HANDLE_PX + 2, HANDLE_PX + 2)
    context.fillStyle = palette.accent
    context.fillRect(x - HANDLE_PX / 2, y - HANDLE_PX / 2, HANDLE_PX, HANDLE_PX)
  })
}

/** The middle of the square by which a selection is filled further. */
export function fillHandleAt({ layout }: Pick<Scene, 'layout'>, range: CellArea): { x: number; y: number } {
  const { x, y, width, height } = layout.boxOf(range)
  return { x: layout.options.isMirrored ? x : x + width - 1, y: y + height - 1 }
}

export function paintFrames(scene: Scene, pane: Pane, frames: readonly Frame[]): void {
  const { context, layout, palette } = scene
  inPane(scene, pane, () => {
    for (const { area, color, isDashed, hasHandles, isFilled } of frames) {
      if (!overlaps(area, pane.cells)) continue
      const box = layout.boxOf(area)
      // Colours start over when they run out: with five, number 5 is the first again.
      const ink = color === undefined ? palette.accent : palette.references[color % palette.references.length]!
      if (isFilled) {
        context.fillStyle = withAlpha(ink, 0.12)
        context.fillRect(box.x, box.y, box.width - 1, box.height - 1)
      }
      if (isDashed) context.setLineDash([5, 3])
      frame(context, box, ink, 2)
      // Otherwise the next frame in the list would be dashed too.
      context.setLineDash([])
      if (!hasHandles) continue
      context.fillStyle = ink
      for (const x of [box.x, box.x + box.width - 1]) {
        for (const y of [box.y, box.y + box.height - 1]) context.fillRect(x - HANDLE_PX / 2, y - HANDLE_PX / 2, HANDLE_PX, HANDLE_PX)
      }
    }
  })
}

/** Edges may reach over those of the pane by half their width. */
function inPane({ context }: Scene, { clip }: Pane, paint: () => void): void {
  // Clips add up, so without the restore a second pane would be cut to what it shares with the
  // first.
  context.save()
  context.beginPath()
  context.rect(clip.x - 1, clip.y - 1, clip.width + 1, clip.height + 1)
  context.clip()
  paint()
  context.restore()
}

function frame(context: CanvasRenderingContext2D, { x, y, width, height }: Box, color: string, thickness: number): void {
  context.strokeStyle = color
  context.lineWidth = thickness
  // For a box at 100 that is 50 wide, a thin line fills pixels 99 and 149, where the gridlines
  // are; a thick one spans 98 to 100 and 148 to 150.
  const inset = thickness === 2 ? 0 : 0.5
  context.strokeRect(x - 1 + inset, y - 1 + inset, width, height)
}

function fillAround(context: CanvasRenderingContext2D, box: Box, hole: Box | undefined): void {
  context.beginPath()
  context.rect(box.x, box.y, box.width - 1, box.height - 1)
  if (hole) context.rect(hole.x, hole.y, hole.width - 1, hole.height - 1)
  context.fill('evenodd')
}
