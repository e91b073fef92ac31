// Callouts whose text is joined to its subject by a line of one to three parts.

import type { Drawing } from './drawing'
import { PathB } from './path-builder'
import { share } from './shape-frame'

/** How far down and how far to the right each point of the line lies, in 100,000ths of the box. */
const LINES = [
  [18_750, -8333, 112_500, -38_333],
  [18_750, -8333, 18_750, -16_667, 112_500, -46_667],
  [18_750, -8333, 18_750, -16_667, 100_000, -16_667, 112_963, -8333],
]

export const LINE_CALLOUTS: Record<string, Drawing> = Object.fromEntries(
  LINES.flatMap((usual, at): [string, Drawing][] => [
    [`callout${at + 1}`, callout(usual, false, false)],
    [`accentCallout${at + 1}`, callout(usual, true, false)],
    [`borderCallout${at + 1}`, callout(usual, false, true)],
    [`accentBorderCallout${at + 1}`, callout(usual, true, true)],
  ]),
)

/** The accent is a bar beside the text. */
function callout(usual: readonly number[], hasAccent: boolean, hasBorder: boolean): Drawing {
  return ({ w, h, adjust }) => {
    const handles = usual.map((value, at) => share({ adjust }, `adj${at + 1}`, value))
    const points = handles.flatMap((y, at) => (at % 2 === 0 ? [handles[at + 1]! * w, y * h] : []))
    const strokePath = new PathB().lines(...points)
    if (hasAccent) strokePath.lines(points[0]!, 0, points[0]!, h)
    const box = new PathB().polygon(0, 0, w, 0, w, h, 0, h)
    return hasBorder ? { path: box, strokePath } : { fillPath: box, strokePath }
  }
}
