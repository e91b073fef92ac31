// What lies under the pointer.

import type { SheetsEditor } from '../editor/sheets-editor'
import { lastRange } from '../model/selection'
import type { Place } from '../model/steps'
import type { Grid } from './grid'
import type { OutlineGroup } from './outline'
import { outlineGroupAt } from './paint-outline'
import { HANDLE_PX, fillHandleAt, type Frame } from './paint-overlays'

export type Hit =
  | { kind: 'corner' }
  /** `sized` is the one whose size a drag changes here. */
  | { kind: 'column' | 'row'; place: number; sized?: number }
  | { kind: 'outline'; lines: 'rows' | 'columns'; group: OutlineGroup }
  | { kind: 'fill-handle' | 'selection-edge' }
  /** The corner that stays, for a corner that is dragged. */
  | { kind: 'frame'; frame: Frame; fixed?: Place }
  | { kind: 'cell'; place: Place }

/** How near to a line a press means the line. */
const EDGE_PX = 4

/**
 * The first match wins: outline buttons, corner, headings, frames, then the selection, and the
 * cell for all the rest. `x` is a point on the canvas; `along` counts from the side where the
 * columns begin, so the heading tests also hold when mirrored.
 */
export function hitAt(
  grid: Pick<Grid, 'layout'>,
  editor: Pick<SheetsEditor, 'snapshot'>,
  frames: readonly Frame[],
  x: number,
  y: number,
): Hit {
  const { layout } = grid
  const along = layout.fromStart(x)
  const place = layout.placeAt(x, y)
  const outlined = along < layout.gutterWidth ? 'rows' : y < layout.gutterHeight ? 'columns' : undefined
  const group = outlined && outlineGroupAt(layout, outlined, x, y)
  // A gutter point without a group falls through: the gutters are part of the heading sizes, so it
  // still ends as a corner or a heading.
  if (outlined && group) return { kind: 'outline', lines: outlined, group }
  if (along < layout.headingWidth && y < layout.headingHeight) return { kind: 'corner' }
  if (y < layout.headingHeight) return headingHit(grid, 'column', place.column, x)
  if (along < layout.headingWidth) return headingHit(grid, 'row', place.row, y)

  for (const frame of frames) {
    if (!frame.hasHandles) continue
    const { startRow, endRow, startColumn, endColumn } = frame.area
    const box = layout.boxOf(frame.area)
    for (const [cornerX, column] of [
      [box.x, endColumn],
      [box.x + box.width - 1, startColumn],
    ] as const) {
      // The row across from the corner stays: a drag at the top keeps `endRow`.
      for (const [cornerY, row] of [
        [box.y, endRow],
        [box.y + box.height - 1, startRow],
      ] as const) {
        if (Math.abs(x - cornerX) <= HANDLE_PX && Math.abs(y - cornerY) <= HANDLE_PX)
          return { kind: 'frame', frame, fixed: { row, column } }
      }
    }
    // Corners have to be tried before this, because the edge runs through them too and a press
    // there would lose its `fixed`.
    if (isOnEdge(box, x, y)) return { kind: 'frame', frame }
  }

  const { selection } = editor.snapshot
  const range = lastRange(selection)
  // Any frame, even one without handles, turns off the handle and edge of the selection, and so do
  // several ranges.
  if (frames.length === 0 && selection.ranges.length === 1) {
    const handle = fillHandleAt({ layout }, range)
    if (Math.abs(x - handle.x) <= HANDLE_PX && Math.abs(y - handle.y) <= HANDLE_PX) return { kind: 'fill-handle' }
    if (isOnEdge(layout.boxOf(range), x, y)) return { kind: 'selection-edge' }
  }
  return { kind: 'cell', place }
}

export function cursorOf(hit: Hit): string {
  // `sized` may be 0 for the first line, so it is compared with undefined and not tested for
  // truth.
  if (hit.kind === 'column') return hit.sized !== undefined ? 'col-resize' : 'default'
  if (hit.kind === 'row') return hit.sized !== undefined ? 'row-resize' : 'default'
  if (hit.kind === 'outline' || hit.kind === 'corner') return 'default'
  if (hit.kind === 'fill-handle') return 'crosshair'
  if (hit.kind === 'frame') return hit.fixed ? 'nwse-resize' : 'move'
  return hit.kind === 'selection-edge' ? 'move' : 'cell'
}

/** A line belongs to the row or column before it, also when that is hidden: so it can be drawn out again. */
function headingHit({ layout }: Pick<Grid, 'layout'>, kind: 'column' | 'row', place: number, at: number): Hit {
  const { isMirrored, rows, columns } = layout.options
  const lines = kind === 'column' ? columns : rows
  const box = kind === 'column' ? layout.columnBox(place) : layout.rowBox(place)
  const [from, size] = 'x' in box ? [box.x, box.width] : [box.y, box.height]
  // Mirrored columns end at their left side, which is `box.x`; rows are not affected.
  const isFlipped = kind === 'column' && isMirrored
  // In a line of up to 8 pixels a press can be near both sides; the end is tested first, so the
  // line itself is sized.
  const isNearEnd = Math.abs(at - (isFlipped ? from : from + size)) <= EDGE_PX
  const isNearStart = Math.abs(at - (isFlipped ? from + size : from)) <= EDGE_PX
  if (isNearEnd) return { kind, place, sized: place + 1 < lines.count && lines.isHidden(place + 1) ? lastHidden(lines, place + 1) : place }
  // The line before may be hidden, and is then the one drawn out. Place 0 has none before it.
  if (isNearStart && place > 0) return { kind, place, sized: place - 1 }
  return { kind, place }
}

function lastHidden(
  lines: { count: number; isHidden: (place: number) => boolean; nextShown: (place: number) => number },
  place: number,
): number {
  // When nothing after is shown, `nextShown` falls back to a line before. With 7 to 9 of 10 lines
  // hidden it gives 6 for 7, and the maximum keeps the result at 7 instead of 5.
  return Math.max(place, lines.nextShown(place) - 1)
}

function isOnEdge({ x, y, width, height }: { x: number; y: number; width: number; height: number }, atX: number, atY: number): boolean {
  const isInside = atX >= x - EDGE_PX && atX <= x + width + EDGE_PX && atY >= y - EDGE_PX && atY <= y + height + EDGE_PX
  // The band reaches further out than in. For `x` 100 and `width` 60, presses from 96 to 102 and
  // from 157 to 164 count as the edge.
  const isDeep = atX > x + EDGE_PX / 2 && atX < x + width - 1 - EDGE_PX / 2 && atY > y + EDGE_PX / 2 && atY < y + height - 1 - EDGE_PX / 2
  return isInside && !isDeep
}
