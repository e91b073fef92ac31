// What many records and objects of EMF+ hold alike.

import type { Bytes } from '../bytes'
import type { Box, Matrix } from '../matrix'

/** Coordinates are short integers in place of floats. */
const SHORT = 0x4000
/** Each point is counted from the one before it. */
const RELATIVE = 0x800

/** All numbers of the points in one list, and where the record goes on. */
export function pointsAt(bytes: Bytes, at: number, count: number, flags: number): { points: number[]; end: number } {
  if ((flags & RELATIVE) !== 0) return relativePointsAt(bytes, at, count)
  return (flags & SHORT) !== 0
    ? { points: bytes.list('int16', at, count * 2), end: at + count * 4 }
    : { points: bytes.list('float32', at, count * 2), end: at + count * 8 }
}

/** Numbers of seven bits in one byte, or of fifteen in two, the higher byte first. */
function relativePointsAt(bytes: Bytes, start: number, count: number): { points: number[]; end: number } {
  const points: number[] = []
  let [at, x, y] = [start, 0, 0]
  const next = (): number => {
    const first = bytes.uint8(at++)
    if ((first & 0x80) === 0) return (first << 25) >> 25
    return (((first << 8) | bytes.uint8(at++)) << 17) >> 17
  }
  for (let index = 0; index < count; index++) {
    x += next()
    y += next()
    points.push(x, y)
  }
  return { points, end: at }
}

export function boxAt(bytes: Bytes, at: number, flags: number): Box {
  const [x, y, width, height] = bytes.list((flags & SHORT) !== 0 ? 'int16' : 'float32', at, 4) as [number, number, number, number]
  return { left: x, top: y, right: x + width, bottom: y + height }
}

export function boxSize(flags: number): number {
  return (flags & SHORT) !== 0 ? 8 : 16
}

export function matrixAt(bytes: Bytes, at: number): Matrix {
  return bytes.list('float32', at, 6) as unknown as Matrix
}

/** Alpha in the highest byte, then red, green and blue. */
export function colourOf(argb: number): string {
  return `rgba(${(argb >>> 16) & 255}, ${(argb >>> 8) & 255}, ${argb & 255}, ${((argb >>> 24) / 255).toFixed(3)})`
}
