// Frames that overlap look like a table, whose rows and columns nobody has meant.

import { approxEq, intersectArea, rectArea, rectCenterX, rectCenterY, type Rect } from '../measures'
import type { ShapeStroke } from '../records'
import { groupStrokes } from './stroke-groups'

const SAME_PT = 1
/** Shares of the smaller frame: more lies within the other one, less beside it. */
const OVERLAP = [0.05, 0.95] as const
/** A drawing of more is none of frames. */
const MOST_STROKES = 80

export function findOverlappingFrames(strokes: readonly ShapeStroke[], pageHeightPt: number): ShapeStroke[] {
  return groupStrokes(strokes).flatMap(group => {
    const frames = group.length > MOST_STROKES ? [] : framesOf(group, pageHeightPt)
    return frames.some((frame, index) => frames.some((other, at) => at < index && areCrossed(frame, other))) ? group : []
  })
}

/** Two upright lines of one height, and one at each of their ends; or none where the frame leaves the page. */
function framesOf(group: readonly ShapeStroke[], pageHeightPt: number): Rect[] {
  const horizontal = group.filter(stroke => stroke.orientation === 'h').map(stroke => stroke.box)
  const vertical = group.filter(stroke => stroke.orientation === 'v').map(stroke => stroke.box)
  return vertical.flatMap(left =>
    vertical.flatMap(right => {
      const frame = { x0: rectCenterX(left), x1: rectCenterX(right), y0: left.y0, y1: left.y1 }
      if (frame.x1 - frame.x0 <= SAME_PT || !approxEq(right.y0, frame.y0, SAME_PT) || !approxEq(right.y1, frame.y1, SAME_PT)) return []
      const isClosed = (y: number) =>
        horizontal.some(
          line => approxEq(rectCenterY(line), y, SAME_PT) && approxEq(line.x0, frame.x0, SAME_PT) && approxEq(line.x1, frame.x1, SAME_PT),
        )
      const [isClosedBelow, isClosedAbove] = [isClosed(frame.y0), isClosed(frame.y1)]
      const isWhole = (isClosedBelow || frame.y0 <= SAME_PT) && (isClosedAbove || frame.y1 >= pageHeightPt - SAME_PT)
      return isWhole && (isClosedBelow || isClosedAbove) ? frame : []
    }),
  )
}

function areCrossed(a: Rect, b: Rect): boolean {
  const share = intersectArea(a, b) / Math.min(rectArea(a), rectArea(b))
  return share > OVERLAP[0] && share < OVERLAP[1]
}
