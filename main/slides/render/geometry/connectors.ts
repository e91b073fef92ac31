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

/** A smooth line through all points: two control points and the end for each part. */
export function connectorBezier(points: readonly number[]): number[] {
  const last = points.length / 2 - 1
  if (last < 2) return []
  const curves: number[] = []
  for (let to = 1; to <= last; to++) {
    const at = (index: number, axis: number): number => points[2 * held(index, 0, last) + axis]!
    for (const axis of [0, 1]) curves.push(at(to - 1, axis) + (at(to, axis) - at(to - 2, axis)) / 6)
    for (const axis of [0, 1]) curves.push(at(to, axis) - (at(to + 1, axis) - at(to - 1, axis)) / 6)
    curves.push(at(to, 0), at(to, 1))
  }
  return curves
}

/** The number in the name counts the parts. */
function bentConnectorPts(preset: string, w: number, h: number, adjust?: AdjustValues): number[] {
  const parts = Number(preset.at(-1))
  const bend = (side: number, name: string, usual: number): number => held(side * share({ adjust }, name, usual), -REACH_PX, REACH_PX)
  if (parts <= 2) return [0, 0, w, 0, w, h]
  const x1 = bend(w, 'adj1', parts < 5 ? 50_000 : 33_300)
  if (parts === 3) return [0, 0, x1, 0, x1, h, w, h]
  const y = bend(h, 'adj2', 50_000)
  if (parts === 4) return [0, 0, x1, 0, x1, y, w, y, w, h]
  const x2 = bend(w, 'adj3', 66_700)
  return [0, 0, x1, 0, x1, y, x2, y, x2, h, w, h]
}
