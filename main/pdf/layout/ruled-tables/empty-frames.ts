// Rectangles that are drawn around nothing.

import { holdsCenterOf, rectHeight, rectUnionAll, rectWidth, type Rect } from '../measures'
import type { ExtractedChar, ShapeStroke } from '../records'
import { groupStrokes } from './stroke-groups'

const FRAME_MIN_W_PT = 40
const FRAME_MIN_H_PT = 12
const FRAME_EDGE_TOL_PT = 2

export interface EmptyFrame {
  box: Rect
  color: string
  widthPt: number
}

/** Takes the strokes of the frames out of the list. */
export function extractEmptyFrames(strokes: ShapeStroke[], chars: readonly ExtractedChar[], gridBoxes: readonly Rect[]): EmptyFrame[] {
  const frames = groupStrokes(strokes).filter(group => isFrame(group, chars, gridBoxes))
  const taken = new Set(frames.flat())
  const rest = strokes.filter(stroke => !taken.has(stroke))
  strokes.length = 0
  for (const stroke of rest) strokes.push(stroke)
  return frames.map(group => ({
    box: boxOf(group),
    color: group[0]!.color,
    widthPt: Math.max(...group.map(stroke => stroke.widthPt)),
  }))
}

function isFrame(group: readonly ShapeStroke[], chars: readonly ExtractedChar[], gridBoxes: readonly Rect[]): boolean {
  if (group.length !== 4 || group.filter(stroke => stroke.orientation === 'h').length !== 2) return false
  const box = boxOf(group)
  const reachesCorners = ({ orientation, box: side }: ShapeStroke) =>
    orientation === 'h'
      ? side.x0 <= box.x0 + FRAME_EDGE_TOL_PT && side.x1 >= box.x1 - FRAME_EDGE_TOL_PT
      : side.y0 <= box.y0 + FRAME_EDGE_TOL_PT && side.y1 >= box.y1 - FRAME_EDGE_TOL_PT
  return (
    rectWidth(box) >= FRAME_MIN_W_PT &&
    rectHeight(box) >= FRAME_MIN_H_PT &&
    group.every(reachesCorners) &&
    !gridBoxes.some(grid => holdsCenterOf(grid, box)) &&
    !chars.some(char => char.code > 32 && holdsCenterOf(box, char.box))
  )
}

function boxOf(group: readonly ShapeStroke[]): Rect {
  return rectUnionAll(group.map(stroke => stroke.box))
}
