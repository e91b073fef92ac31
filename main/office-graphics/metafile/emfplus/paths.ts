// Outlines of EMF+: points, and a byte for each that tells what it is.

import type { Bytes } from '../bytes'
import { Path } from '../path'
import { pointsAt } from './fields'

const CURVE = 3
const CLOSES = 0x80
const RUNS = 0x1000

export function readPath(bytes: Bytes): Path {
  const [count, flags] = [bytes.uint32(4), bytes.uint32(8)]
  const { points, end } = pointsAt(bytes, 12, count, flags)
  const types = (flags & RUNS) !== 0 ? typesInRuns(bytes, end, count) : bytes.list('uint8', end, count)
  const path = new Path()
  for (let at = 0; at < count; at++) {
    const type = types[at]! & 15
    if (type === 0) path.moveTo(points[at * 2]!, points[at * 2 + 1]!)
    else if (type === CURVE) {
      path.curvesTo(points.slice(at * 2, at * 2 + 6))
      at += 2
    } else path.lineTo(points[at * 2]!, points[at * 2 + 1]!)
    if (types[at]! & CLOSES) path.close()
  }
  return path
}

/** Two bytes for each run of points: how many there are, and their type. */
function typesInRuns(bytes: Bytes, start: number, count: number): number[] {
  const types: number[] = []
  for (let at = start; types.length < count; at += 2) {
    for (let left = Math.max(1, bytes.uint8(at) & 63); left > 0; left--) types.push(bytes.uint8(at + 1))
  }
  return types
}
