// Brushes of EMF+. Every one has a colour, which stands for it where nothing better can be drawn.

import type { Bytes } from '../bytes'
import { IDENTITY, type Box, type Matrix } from '../matrix'
import { polygon, type Path } from '../path'
import { boxAt, colourOf, matrixAt } from './fields'
import { readImage, type PlusImage } from './images'
import { readPath } from './paths'

export interface PlusBrush {
  kind: 'brush'
  colour: string
  /** Lines of the colour, by the number of their pattern, on another colour. */
  hatch?: { pattern: number; back: string }
  /** From the left to the right side of a box. */
  linear?: Gradient & { box: Box }
  /** From the middle to the outline, and the reverse in its stops. */
  radial?: Gradient & { centre: readonly [x: number, y: number]; outline: Path }
  texture?: { image: PlusImage; matrix: Matrix }
}

export interface Gradient {
  stops: readonly Stop[]
  matrix: Matrix
}

export interface Stop {
  offset: number
  /** Alpha in the highest byte, then red, green and blue. */
  argb: number
}

const HAS_PATH = 0x1
const HAS_MATRIX = 0x2
const HAS_COLOURS = 0x4
const HAS_FACTORS = 0xc

const READERS: Readonly<Record<number, (data: Bytes) => PlusBrush | undefined>> = {
  0: data => ({ kind: 'brush', colour: colourOf(data.uint32(0)) }),
  1: data => ({
    kind: 'brush',
    colour: colourOf(data.uint32(4)),
    hatch: { pattern: data.uint32(0), back: colourOf(data.uint32(8)) },
  }),
  2: readTexture,
  3: readRadial,
  4: readLinear,
}

/** The bytes begin with the brush's type. */
export function readBrush(bytes: Bytes): PlusBrush | undefined {
  return READERS[bytes.uint32(0)]?.(bytes.part(4))
}

function readTexture(data: Bytes): PlusBrush | undefined {
  const hasMatrix = (data.uint32(0) & HAS_MATRIX) !== 0
  const image = readImage(data.part(hasMatrix ? 32 : 8))
  return image && { kind: 'brush', colour: '#808080', texture: { image, matrix: hasMatrix ? matrixAt(data, 8) : IDENTITY } }
}

function readLinear(data: Bytes): PlusBrush {
  const [start, end] = [data.uint32(24), data.uint32(28)]
  return { kind: 'brush', colour: colourOf(start), linear: { box: boxAt(data, 8, 0), ...readBlend(data, 40, start, end) } }
}

function readRadial(data: Bytes): PlusBrush {
  const [flags, middle, around] = [data.uint32(0), data.uint32(8), data.uint32(20)]
  const size = data.uint32(24 + around * 4)
  const at = 28 + around * 4
  const hasPath = (flags & HAS_PATH) !== 0
  const outline = hasPath ? readPath(data.part(at, size)) : polygon(data.list('float32', at, size * 2))
  // Offsets in the record count from the outline.
  const { stops, matrix } = readBlend(data, at + (hasPath ? size : size * 8), around > 0 ? data.uint32(24) : middle, middle)
  const fromMiddle = stops.map(({ offset, argb }) => ({ offset: 1 - offset, argb })).toReversed()
  const radial = { centre: [data.float32(12), data.float32(16)] as const, outline, stops: fromMiddle, matrix }
  return { kind: 'brush', colour: colourOf(middle), radial }
}

/** What may follow a gradient: a transform, then colours at places, or shares of the second colour at places. */
function readBlend(data: Bytes, start: number, from: number, to: number): Gradient {
  const flags = data.uint32(0)
  const hasMatrix = (flags & HAS_MATRIX) !== 0
  const matrix = hasMatrix ? matrixAt(data, start) : IDENTITY
  const at = start + (hasMatrix ? 24 : 0)
  let stops = [
    { offset: 0, argb: from },
    { offset: 1, argb: to },
  ]
  if ((flags & (HAS_COLOURS | HAS_FACTORS)) !== 0) {
    const count = data.uint32(at)
    const offsets = data.list('float32', at + 4, count)
    const values = at + 4 + count * 4
    const colours =
      (flags & HAS_COLOURS) !== 0
        ? data.list('uint32', values, count)
        : data.list('float32', values, count).map(share => mixed(from, to, share))
    stops = offsets.map((offset, index) => ({ offset: Math.min(1, Math.max(0, offset)) || 0, argb: colours[index]! }))
  }
  return { matrix, stops: stops.toSorted((a, b) => a.offset - b.offset) }
}

/** The colour at a place between the first stop and the last. */
export function colourAt(stops: readonly Stop[], offset: number): string {
  const next = Math.max(
    1,
    stops.findIndex(stop => stop.offset >= offset),
  )
  const [a, b] = [stops[next - 1]!, stops[next] ?? stops[0]!]
  return colourOf(mixed(a.argb, b.argb, (offset - a.offset) / (b.offset - a.offset || 1)))
}

function mixed(from: number, to: number, share: number): number {
  const part = Math.min(1, Math.max(0, share)) || 0
  return [24, 16, 8, 0].reduce((colour, shift) => {
    const [a, b] = [(from >>> shift) & 255, (to >>> shift) & 255]
    return (colour | (Math.round(a + (b - a) * part) << shift)) >>> 0
  }, 0)
}
