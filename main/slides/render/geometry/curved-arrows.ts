// Arrows that curl back like a ribbon. Other programs begin with the one that points to the right, and so do we.

import type { Drawing } from './drawing'
import { PathB } from './path-builder'
import { frac, held, share, shapeFrame, type ShapeFrame } from './shape-frame'

export const CURVED_ARROWS: Record<string, Drawing> = {
  curvedRightArrow: frame => curl(frame, new PathB()),
  curvedLeftArrow: frame => curl(frame, new PathB((x, y) => [frame.w - x, y])),
  curvedDownArrow: frame => curl(turned(frame), new PathB((x, y) => [y, x])),
  curvedUpArrow: frame => curl(turned(frame), new PathB((x, y) => [y, frame.h - x])),
}

function turned({ w, h, adjust }: ShapeFrame): ShapeFrame {
  return shapeFrame(h, w, adjust)
}

/** The far part runs from the upper right to the left edge, the near one from there to the head at the lower right. */
function curl(frame: ShapeFrame, path: PathB): PathB {
  const { w, h, ss, adjust } = frame
  const headWidth = held(ss * share({ adjust }, 'adj2', 50_000), 0, h / 2)
  const thick = Math.min(ss * frac(frame, 'adj1', 25_000), headWidth)
  const headLength = Math.min(ss * frac(frame, 'adj3', 25_000), w)
  const ry = h / 2 - (thick + headWidth) / 4
  const neckX = w - headLength
  const neckDeg = (Math.acos(-headLength / w) * 180) / Math.PI
  const neckY = ry + ry * Math.sin((neckDeg * Math.PI) / 180)
  const wing = (headWidth - thick) / 2
  return path
    .arc(w, ry, w, ry, 270, -90, 'M')
    .L(0, ry + thick)
    .arc(w, ry + thick, w, ry, 180, 90)
    .Z()
    .arc(w, ry, w, ry, 180, neckDeg - 180, 'M')
    .L(neckX, neckY - wing)
    .L(w, h - headWidth / 2)
    .L(neckX, neckY + thick + wing)
    .L(neckX, neckY + thick)
    .arc(w, ry + thick, w, ry, neckDeg, 180 - neckDeg)
    .Z()
}
