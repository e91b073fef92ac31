// Objects of EMF+: each is defined once and then named by a number. Everything begins with a version, which is of no interest.

import type { Bytes } from '../bytes'
import { DASHES } from '../gdi/objects'
import { rectangle, type Path } from '../path'
import { readBrush, type PlusBrush } from './brushes'
import { boxAt } from './fields'
import { readImage, type PlusImage } from './images'
import { readPath } from './paths'

/**
 * Turns the bytes of a defined object into a typed value, with `kind` telling the results apart.
 * readObject picks a reader by the type number, and an unknown type gives undefined. Most readers
 * take fields at fixed places, but pens and regions vary in length and are read with a position
 * that moves along. There the order of the reads is part of the format, and a read left out would
 * shift all that follow. Brushes, paths and images are left to their own modules.
 */
export interface PlusPen {
  kind: 'pen'
  brush: PlusBrush
  width: number
  /** The unit of the width; 0 is that of the drawing. */
  unit: number
  cap: CanvasLineCap
  join: CanvasLineJoin
  miterLimit: number
  /** In widths of the pen. */
  dashes: readonly number[]
  /**
   * In widths of the pen, like the dashes; strokePath multiplies both by the final width.
   */
  dashOffset: number
}

export interface PlusPath {
  kind: 'path'
  path: Path
}

export type RegionNode =
  | { kind: 'all' }
  | { kind: 'nothing' }
  | { kind: 'path'; path: Path }
  | { kind: 'joined'; how: number; left: RegionNode; right: RegionNode }

export interface PlusRegion {
  kind: 'region'
  node: RegionNode
}

export interface PlusFont {
  kind: 'font'
  family: string
  size: number
  unit: number
  isBold: boolean
  isItalic: boolean
  isUnderlined: boolean
  isStruck: boolean
}

export interface PlusFormat {
  kind: 'format'
  /** 0 where the text begins, 1 in the middle, 2 where it ends. */
  align: number
  lineAlign: number
  isOneLine: boolean
  /** In sizes of the font. */
  margin: number
}

export type PlusObject = PlusBrush | PlusPen | PlusPath | PlusRegion | PlusFont | PlusFormat | PlusImage

/** By the type that the record gives. The eighth tells how pictures are to be recoloured. */
const READERS: Readonly<Record<number, (bytes: Bytes) => PlusObject | undefined>> = {
  // Cuts off the version, as readBrush expects the type first.
  1: bytes => readBrush(bytes.part(4)),
  2: readPen,
  3: bytes => ({ kind: 'path', path: readPath(bytes) }),
  // The first node stands at byte 8, and the others are reached from it.
  4: bytes => ({ kind: 'region', node: readRegionNode({ bytes, at: 8 }, 0) }),
  5: readImage,
  6: readFont,
  7: readFormat,
}

export function readObject(type: number, bytes: Bytes): PlusObject | undefined {
  return READERS[type]?.(bytes)
}

const CAPS: readonly CanvasLineCap[] = ['butt', 'square', 'round']
const JOINS: readonly CanvasLineJoin[] = ['miter', 'bevel', 'round', 'miter']
const OWN_DASHES = 5

/** Fields follow each other in the order of their flags. */
function readPen(bytes: Bytes): PlusPen {
  const [flags, unit, width] = [bytes.uint32(8), bytes.uint32(12), bytes.float32(16)]
  let at = 20
  // Reads a field only if its flag is set, and only then moves `at`. With flags 0x22 the cap is
  // read at 20 and the style at 24, `at` ends at 28, and the brush is read from 32, past its
  // version.
  const field = <Value>(flag: number, none: Value, read: (at: number) => [value: Value, size: number]): Value => {
    if ((flags & flag) === 0) return none
    const [value, size] = read(at)
    at += size
    return value
  }
  const number = (flag: number, none: number): number => field(flag, none, at => [bytes.uint32(at), 4])
  const float = (flag: number, none: number): number => field(flag, none, at => [bytes.float32(at), 4])
  const floats = (flag: number): number[] =>
    field<number[]>(flag, [], at => [bytes.list('float32', at + 4, bytes.uint32(at)), 4 + bytes.uint32(at) * 4])
  // For fields that state their own size in bytes ahead of their data.
  const skipped = (flag: number): void => field(flag, undefined, at => [undefined, 4 + bytes.uint32(at)])

  // A transform of the pen is passed over and has no effect.
  field(0x1, undefined, () => [undefined, 24])
  const cap = number(0x2, 0)
  // Read for its length alone, as are the other calls whose result is dropped.
  number(0x4, 0)
  const join = number(0x8, 0)
  const miterLimit = float(0x10, 10)
  const style = number(0x20, 0)
  number(0x40, 0)
  const dashOffset = float(0x80, 0)
  // Read whatever the style is, to keep the position right, but used only with style 5.
  const ownDashes = floats(0x100)
  number(0x200, 0)
  floats(0x400)
  skipped(0x800)
  skipped(0x1000)
  return {
    kind: 'pen',
    brush: readBrush(bytes.part(at + 4)) ?? { kind: 'brush', colour: '#000000' },
    width: Number.isFinite(width) ? Math.abs(width) : 0,
    unit,
    cap: CAPS[cap] ?? 'butt',
    join: JOINS[join] ?? 'miter',
    miterLimit: Math.max(1, miterLimit),
    dashes: style === OWN_DASHES ? ownDashes : (DASHES[style] ?? []),
    dashOffset,
  }
}

function readFont(bytes: Bytes): PlusFont {
  // One bit for each trait, so 3 is bold and italic.
  const style = bytes.uint32(12)
  return {
    kind: 'font',
    family: bytes.text(24, bytes.uint32(20)) || 'sans-serif',
    size: bytes.float32(4) || 12,
    unit: bytes.uint32(8),
    isBold: (style & 1) !== 0,
    isItalic: (style & 2) !== 0,
    isUnderlined: (style & 4) !== 0,
    isStruck: (style & 8) !== 0,
  }
}

const NO_WRAP = 0x1000

function readFormat(bytes: Bytes): PlusFormat {
  return {
    kind: 'format',
    align: bytes.uint32(12),
    lineAlign: bytes.uint32(16),
    isOneLine: (bytes.uint32(4) & NO_WRAP) !== 0,
    margin: bytes.float32(36),
  }
}

const RECTANGLE = 0x10000000
const PATH = 0x10000001
const ALL = 0x10000003
const MOST_JOINED = 5
const MAX_DEPTH = 64

/** Reads on from `place.at`, which moves past the node. */
function readRegionNode(place: { bytes: Bytes; at: number }, depth: number): RegionNode {
  const { bytes } = place
  const type = bytes.uint32(place.at)
  place.at += 4
  // These types join two nodes, and the number itself is kept as the way of joining.
  if (type <= MOST_JOINED) {
    // Stops nested data from exhausting the stack; the error leaves readObject, so its caller has
    // to expect it.
    if (depth > MAX_DEPTH) throw new RangeError('regions inside regions')
    // The left node must be read first, since the right one begins where it ends. Two joined
    // rectangles take 4 + 20 + 20 = 44 bytes.
    const left = readRegionNode(place, depth + 1)
    return { kind: 'joined', how: type, left, right: readRegionNode(place, depth + 1) }
  }
  if (type === RECTANGLE) {
    const path = rectangle(boxAt(bytes, place.at, 0))
    place.at += 16
    return { kind: 'path', path }
  }
  if (type === PATH) {
    const size = bytes.uint32(place.at)
    const path = readPath(bytes.part(place.at + 4, size))
    // Moves on by the stated size, however much of it readPath used.
    place.at += 4 + size
    return { kind: 'path', path }
  }
  // Types not known here count as an empty area.
  return { kind: type === ALL ? 'all' : 'nothing' }
}
