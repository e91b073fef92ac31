// Connectors and lines: open, and mirrored as their element is.

import type { AdjustValues } from '../../../pptx/model'
import { held, share } from './shape-frame'

const CONNECTOR = /^(?:line|straightConnector\d?|(?:bent|curved)Connector\d)$/
const BENT = /^(?:bent|curved)/
/** Between shapes that stand one above the other a line has hardly any width, and bends far outside of it. No slide is larger. */
const REACH_PX = 5000

export function isConnectorPreset(preset: string | undefined): preset is string {
  return preset !== undefined && CONNECTOR.test(preset)
}

export function isCurvedPreset(preset: string): boolean {
  return preset.startsWith('curved')
}

/** x and y in turn, from the start to the end. */
export function connectorPoints(preset: string, w: number, h: number, flipH: boolean, flipV: boolean, adjust?: AdjustValues): number[] {
  const points = BENT.test(preset) ? bentConnectorPts(preset, w, h, adjust) : [0, 0, w, h]
  return points.map((value, at) => (at % 2 === 0 ? (flipH ? w - value : value) : flipV ? h - value : value))
}

/**
 * The line with its corners rounded: it meets the parts between them in their middles. Two control points and the end for each corner.
 */
export function connectorBezier(points: readonly number[]): number[] {
  const last = points.length / 2 - 1
  const middle = (a: Point, b: Point): Point => [(a[0] + b[0]) / 2, (a[1] + b[1]) / 2]
  const at = (index: number): Point => [points[2 * index]!, points[2 * index + 1]!]
  const curves: number[] = []
  let from = at(0)
  for (let corner = 1; corner < last; corner++) {
    const to = corner + 1 === last ? at(last) : middle(at(corner), at(corner + 1))
    curves.push(...middle(from, at(corner)), ...middle(at(corner), to), ...to)
    from = to
  }
  return curves
}

type Point = readonly [x: number, y: number]

/** The number in the name counts the parts. */
function bentConnectorPts(preset: string, w: number, h: number, adjust?: AdjustValues): number[] {
  const parts = Number(preset.at(-1))
  const bend = (side: number, name: string): number => held(side * share({ adjust }, name, 50_000), -REACH_PX, REACH_PX)
  if (parts <= 2) return [0, 0, w, 0, w, h]
  const x1 = bend(w, 'adj1')
  if (parts === 3) return [0, 0, x1, 0, x1, h, w, h]
  const y = bend(h, 'adj2')
  if (parts === 4) return [0, 0, x1, 0, x1, y, w, y, w, h]
  const x2 = bend(w, 'adj3')
  return [0, 0, x1, 0, x1, y, x2, y, x2, h, w, h]
}
