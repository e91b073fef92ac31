// Arcs of a device context: part of an ellipse between two rays from its centre.

import { type Box } from '../matrix'
import { Path } from '../path'
import type { DeviceContext } from './device-context'

export interface ArcEnds {
  box: Box
  start: readonly [x: number, y: number]
  end: readonly [x: number, y: number]
}

const FULL_TURN = 2 * Math.PI

/** In logical coordinates, going on from where `path` ends. Rays in the same direction make a whole ellipse. */
export function addArc(dc: DeviceContext, { box, start, end }: ArcEnds, path = new Path()): Path {
  const angleOf = ([x, y]: readonly [number, number]): number =>
    Math.atan2(
      (y - (box.top + box.bottom) / 2) / (Math.abs(box.bottom - box.top) || 1),
      (x - (box.left + box.right) / 2) / (Math.abs(box.right - box.left) || 1),
    )
  const from = angleOf(start)
  const sweep = (angleOf(end) - from + 2 * FULL_TURN) % FULL_TURN
  // Against the clock as it is seen, also where the y axis points up.
  const [a, b, c, d] = dc.matrix
  const isForward = dc.state.isArcClockwise === a * d - b * c > 0
  return path.arcTo(box, from, isForward ? sweep || FULL_TURN : sweep - FULL_TURN)
}

export function pieOf(dc: DeviceContext, ends: ArcEnds): Path {
  const { left, top, right, bottom } = ends.box
  return addArc(dc, ends, new Path().moveTo((left + right) / 2, (top + bottom) / 2)).close()
}
