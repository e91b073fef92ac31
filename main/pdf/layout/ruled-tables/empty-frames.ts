// Rectangles that are drawn around nothing.

import { holdsCenterOf, rectHeight, rectUnionAll, rectWidth, type Rect } from '../measures'
import type { ExtractedChar, PageFrame, ShapeStroke } from '../records'
import { groupStrokes } from './stroke-groups'

const FRAME_MIN_W_PT = 40
const FRAME_MIN_H_PT = 12
const FRAME_EDGE_TOL_PT = 2

/** Takes the strokes of the frames out of the list. */
export function extractEmptyFrames(strokes: ShapeStroke[], chars: readonly ExtractedChar[], gridBoxes: readonly Rect[]): PageFrame[] {
  return takeFrames(strokes, box => isEmptyFrame(box, chars, gridBoxes))
}

/** Four lines that meet in their corners. */
export function takeFrames(strokes: ShapeStroke[], isTaken: (box: Rect) => boolean): PageFrame[] {
  // The test for a closed rectangle runs first, so `isTaken` judges only boxes of four strokes
  // that meet.
  const frames = groupStrokes(strokes).filter(group => isClosed(group) && isTaken(boxOf(group)))
  // Matched by identity: a stroke leaves the list only if its group holds the very same object.
  const taken = new Set(frames.flat())
  const rest = strokes.filter(stroke => !taken.has(stroke))
  // Emptied and refilled in place, in the old order, because the caller sees the removal only
  // through this same array.
  strokes.length = 0
  for (const stroke of rest) strokes.push(stroke)
  return frames.map(group => ({
    box: boxOf(group),
    color: group[0]!.color,
    widthPt: Math.max(...group.map(stroke => stroke.widthPt)),
  }))
}

function isClosed(group: readonly ShapeStroke[]): boolean {
  if (group.length !== 4 || group.filter(stroke => stroke.orientation === 'h').length !== 2) return false
  const box = boxOf(group)
  // A thick line ends in the middle of the next.
  const tolerance = FRAME_EDGE_TOL_PT + Math.max(...group.map(stroke => stroke.widthPt)) / 2
  const reachesCorners = ({ orientation, box: side }: ShapeStroke) =>
    orientation === 'h'
      ? side.x0 <= box.x0 + tolerance && side.x1 >= box.x1 - tolerance
      : side.y0 <= box.y0 + tolerance && side.y1 >= box.y1 - tolerance
  return rectWidth(box) >= FRAME_MIN_W_PT && rectHeight(box) >= FRAME_MIN_H_PT && group.every(reachesCorners)
}

/**
 * A box centred in a grid keeps its strokes in the list; spaces and control characters, codes up
 * to 32, leave a frame empty.
 */
function isEmptyFrame(box: Rect, chars: readonly ExtractedChar[], gridBoxes: readonly Rect[]): boolean {
  return !gridBoxes.some(grid => holdsCenterOf(grid, box)) && !chars.some(char => char.code > 32 && holdsCenterOf(box, char.box))
}

function boxOf(group: readonly ShapeStroke[]): Rect {
  return rectUnionAll(group.map(stroke => stroke.box))
}
