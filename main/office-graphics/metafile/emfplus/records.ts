// The records of EMF+ by their numbers. What is not here has no effect that could be seen.

import type { Bytes } from '../bytes'
import { EMPTY_CLIP, NO_CLIP, combineClips, movedClip, type Clip, type ClipChange } from '../clip'
import { IDENTITY, fitted, moved, multiply, scaled, type Matrix } from '../matrix'
import { Path, ellipse, polygon, rectangle } from '../path'
import type { PlusBrush } from './brushes'
import { closedCurve, openCurve } from './curves'
import { drawImage } from './drawn-image'
import { boxAt, boxSize, colourOf, matrixAt, pointsAt } from './fields'
import type { RegionNode } from './objects'
import { fillPath, strokePath } from './painting'
import type { PlusContext } from './plus-context'
import { drawGlyphs, drawString } from './text'

/** The flags hold the number of an object in their lower byte, and what the fields look like in the higher one. */
type Handler = (dc: PlusContext, data: Bytes, flags: number) => unknown

const IS_COLOUR = 0x8000
/**
 * This bit and the next constant's are the same; the record's type decides whether it closes a
 * line or orders two matrices.
 */
const IS_CLOSED = 0x2000
const COMES_AFTER = 0x2000
const FULL_TURN = 2 * Math.PI

const SHAPE_RECORDS: Readonly<Record<number, Handler>> = {
  0x4009: clear,
  // The brush's number lies at 0, the count at 4 and the boxes from 8. Each fill is awaited before
  // the next begins, so boxes that overlap are painted in their order.
  0x400a: async (dc, data, flags) => {
    for (const box of boxesAt(data, 4, flags)) await fill(dc, data, flags, box)
  },
  0x400b: (dc, data, flags) => {
    for (const box of boxesAt(data, 0, flags)) stroke(dc, flags, box)
  },
  0x400c: (dc, data, flags) => fill(dc, data, flags, polygon(listAt(data, 4, flags))),
  0x400d: (dc, data, flags) => {
    const path = new Path().linesTo(listAt(data, 0, flags))
    stroke(dc, flags, (flags & IS_CLOSED) !== 0 ? path.close() : path)
  },
  0x400e: (dc, data, flags) => fill(dc, data, flags, ellipse(boxAt(data, 4, flags))),
  0x400f: (dc, data, flags) => stroke(dc, flags, ellipse(boxAt(data, 0, flags))),
  0x4010: (dc, data, flags) => fill(dc, data, flags, pieAt(data, 4, flags)),
  0x4011: (dc, data, flags) => stroke(dc, flags, pieAt(data, 0, flags)),
  0x4012: (dc, data, flags) => stroke(dc, flags, arcAt(data, 0, flags, new Path())),
  0x4013: (dc, data, flags) => {
    const region = dc.object('region', flags)
    if (region) paintRegion(dc, region.node, brushOf(dc, data.uint32(0), flags))
  },
  0x4014: (dc, data, flags) => fill(dc, data, flags, dc.object('path', flags)?.path ?? new Path()),
  // The flags already name the path here, so the pen's number comes from the data.
  0x4015: (dc, data, flags) => stroke(dc, data.uint32(0), dc.object('path', flags)?.path ?? new Path()),
  0x4016: (dc, data, flags) => fill(dc, data, flags, closedCurve(listAt(data, 8, flags), data.float32(4))),
  0x4017: (dc, data, flags) => stroke(dc, flags, closedCurve(listAt(data, 4, flags), data.float32(0))),
  0x4018: (dc, data, flags) => {
    const [first, segments] = [data.uint32(4), data.uint32(8)]
    stroke(dc, flags, openCurve(listAt(data, 12, flags), data.float32(0), first, segments))
  },
  // The first point is where the curves begin, and the others go to them three at a time.
  0x4019: (dc, data, flags) => {
    const [x = 0, y = 0, ...others] = listAt(data, 0, flags)
    stroke(dc, flags, new Path().moveTo(x, y).curvesTo(others))
  },
}

const PICTURE_RECORDS: Readonly<Record<number, Handler>> = {
  // Three corners stand for the target box: upper left, upper right and lower left. So this record
  // and the next, which brings its own points, share one way of drawing. The source box is read
  // with flags of 0, since the record's flags describe the target's fields alone.
  0x401a: (dc, data, flags) => {
    const { left, top, right, bottom } = boxAt(data, 24, flags)
    return drawImage(dc, dc.object('image', flags), boxAt(data, 8, 0), [left, top, right, top, left, bottom])
  },
  0x401b: (dc, data, flags) => drawImage(dc, dc.object('image', flags), boxAt(data, 8, 0), listAt(data, 24, flags)),
  0x401c: (dc, data, flags) => {
    const font = dc.object('font', flags)
    if (!font) return
    const [text, format] = [data.text(28, data.uint32(8)), dc.object('format', data.uint32(4))]
    drawString(dc, { text, font, format, brush: brushOf(dc, data.uint32(0), flags), box: boxAt(data, 12, 0) })
  },
  // Codes take two bytes each and are filled up to a multiple of four. Three codes fill 6 bytes,
  // so the points begin at 16 + 8 = 24, and a matrix would follow at 24 + 3 * 8 = 48.
  0x4036: (dc, data, flags) => {
    const font = dc.object('font', flags)
    if (!font) return
    const [options, hasMatrix, count] = data.list('uint32', 4, 3) as [number, number, number]
    const start = 16 + Math.ceil(count / 2) * 4
    const points = data.list('float32', start, count * 2)
    const codes = Array.from({ length: count }, (_, index) => data.uint16(16 + index * 2))
    const matrix = hasMatrix ? matrixAt(data, start + count * 8) : IDENTITY
    drawGlyphs(dc, { codes, options, font, points, matrix, brush: brushOf(dc, data.uint32(0), flags) })
  },
}

const STATE_RECORDS: Readonly<Record<number, Handler>> = {
  0x4025: (dc, data) => dc.save(data.uint32(0)),
  0x4026: (dc, data) => dc.restore(data.uint32(0)),
  0x4027: (dc, data) => dc.beginContainer(data.uint32(32), fitted(boxAt(data, 16, 0), boxAt(data, 0, 0))),
  0x4028: (dc, data) => dc.beginContainer(data.uint32(0)),
  // A container is saved under its number in the same map as plain states, so ending it is the
  // same restoring.
  0x4029: (dc, data) => dc.restore(data.uint32(0)),
  0x402a: (dc, data) => dc.change({ world: matrixAt(data, 0) }),
  0x402b: dc => dc.change({ world: IDENTITY }),
  0x402c: (dc, data, flags) => changeWorld(dc, flags, matrixAt(data, 0)),
  0x402d: (dc, data, flags) => changeWorld(dc, flags, moved(data.float32(0), data.float32(4))),
  0x402e: (dc, data, flags) => changeWorld(dc, flags, scaled(data.float32(0), data.float32(4))),
  // The angle comes in degrees. At 90 the matrix is 0, 1, -1, 0, which takes the point (1, 0) to
  // (0, 1).
  0x402f: (dc, data, flags) => {
    const angle = (data.float32(0) * Math.PI) / 180
    changeWorld(dc, flags, [Math.cos(angle), Math.sin(angle), -Math.sin(angle), Math.cos(angle), 0, 0])
  },
  // A scale of 0 would shrink the whole page to a point, so it counts as 1.
  0x4030: (dc, data, flags) => dc.change({ unit: flags & 255, unitScale: data.float32(0) || 1 }),
  0x4031: dc => dc.change({ clip: NO_CLIP }),
  0x4032: (dc, data, flags) => changeClip(dc, flags, shapeOf(dc, rectangle(boxAt(data, 0, 0)))),
  0x4033: (dc, _, flags) => {
    const object = dc.object('path', flags)
    if (object) changeClip(dc, flags, shapeOf(dc, object.path))
  },
  0x4034: (dc, _, flags) => {
    const region = dc.object('region', flags)
    if (region) changeClip(dc, flags, clipOf(dc, region.node))
  },
  // The clip is kept in pixels, so the distance must go through the matrix first. Its last two
  // numbers are left out because a distance has no origin: where the matrix doubles, a move by (5,
  // 3) becomes (10, 6).
  0x4035: (dc, data) => {
    const [a, b, c, d] = dc.matrix
    const [x, y] = [data.float32(0), data.float32(4)]
    dc.change({ clip: movedClip(dc.state.clip, a * x + c * y, b * x + d * y) })
  },
}

/**
 * The player looks up a record's type here and passes over numbers without an entry.
 */
export const PLUS_RECORDS: Readonly<Record<number, Handler>> = { ...SHAPE_RECORDS, ...PICTURE_RECORDS, ...STATE_RECORDS }

/** The number may be a colour in place of a brush's. */
function brushOf(dc: PlusContext, number: number, flags: number): PlusBrush {
  if ((flags & IS_COLOUR) !== 0) return { kind: 'brush', colour: colourOf(number) }
  // A number that names no brush gives black, so the shape is still painted.
  return dc.object('brush', number) ?? { kind: 'brush', colour: '#000000' }
}

/**
 * Holds only for records whose data begin with the brush's number.
 */
function fill(dc: PlusContext, data: Bytes, flags: number, path: Path): Promise<void> {
  return fillPath(dc, path, brushOf(dc, data.uint32(0), flags))
}

/**
 * Callers may pass all the flags as the number, because the lookup keeps just the lower byte.
 * Without a pen nothing is drawn.
 */
function stroke(dc: PlusContext, number: number, path: Path): void {
  const pen = dc.object('pen', number)
  if (pen) strokePath(dc, path, pen)
}

/** Points with their number before them. */
function listAt(data: Bytes, at: number, flags: number): number[] {
  return pointsAt(data, at + 4, data.uint32(at), flags).points
}

function boxesAt(data: Bytes, at: number, flags: number): Path[] {
  const size = boxSize(flags)
  // The count is limited to the boxes that the data have room for, so a wrong number cannot ask
  // for a huge list. With `at` 4, data of 40 bytes and boxes of 16, two are read at most.
  const count = Math.min(data.uint32(at), Math.floor((data.length - at - 4) / size))
  return Array.from({ length: count }, (_, index) => rectangle(boxAt(data, at + 4 + index * size, flags)))
}

/** Angles are in degrees, and those of rays to the outline. */
function arcAt(data: Bytes, at: number, flags: number, path: Path): Path {
  const box = boxAt(data, at + 8, flags)
  const [width, height] = [Math.abs(box.right - box.left) || 1, Math.abs(box.bottom - box.top) || 1]
  // Turns the angle of a ray into the angle that the ellipse is drawn by. In a box of 200 by 100,
  // a ray at 45 degrees meets the outline at about 63.4.
  const stretched = (degrees: number): number => {
    const angle = (degrees * Math.PI) / 180
    const within = Math.atan2(Math.sin(angle) * width, Math.cos(angle) * height)
    // atan2 answers within half a turn of zero, so whole turns are put back: 270 degrees come out
    // as -90, and one turn more makes 270 again. Without this a sweep of 360 degrees would shrink
    // to nothing.
    return within + Math.round((angle - within) / FULL_TURN) * FULL_TURN
  }
  const [start, sweep] = [data.float32(at), data.float32(at + 4)]
  // The sweep is the difference of two stretched angles, since the stretching depends on the
  // direction and not on the sweep alone.
  return path.arcTo(box, stretched(start), stretched(start + sweep) - stretched(start))
}

function pieAt(data: Bytes, at: number, flags: number): Path {
  const { left, top, right, bottom } = boxAt(data, at + 8, flags)
  return arcAt(data, at, flags, new Path().moveTo((left + right) / 2, (top + bottom) / 2)).close()
}

/**
 * Clearing comes first because a translucent colour would otherwise mix with what is already
 * there.
 */
function clear({ surface, state }: PlusContext, data: Bytes): void {
  const { width, height } = surface.canvas
  const context = surface.under(state.clip)
  context.clearRect(0, 0, width, height)
  context.fillStyle = colourOf(data.uint32(0))
  context.fillRect(0, 0, width, height)
}

/**
 * The first matrix given to multiply acts first. With a world that doubles, a move by 10 shifts
 * the drawing by 20 when it acts before the world, and by 10 when it comes after.
 */
function changeWorld(dc: PlusContext, flags: number, matrix: Matrix): void {
  const { world } = dc.state
  dc.change({ world: (flags & COMES_AFTER) !== 0 ? multiply(world, matrix) : multiply(matrix, world) })
}

/**
 * The position in this list is the number that records and joined regions use, so the order must
 * stay.
 */
const CHANGES: readonly ClipChange[] = ['replace', 'intersect', 'union', 'xor', 'exclude', 'complement']

function changeClip(dc: PlusContext, flags: number, clip: Clip): void {
  // Bits 8 to 11 choose the change: flags of 0x0200 give 2, a union. Numbers above 5 fall back to
  // intersecting.
  dc.change({ clip: combineClips(dc.state.clip, clip, CHANGES[(flags >> 8) & 15] ?? 'intersect') })
}

/**
 * The outline is turned into pixels at once, so later changes of the world or the page do not move
 * a clip that is already set.
 */
function shapeOf(dc: PlusContext, path: Path): Clip {
  return [{ path: path.mapped(dc.matrix), rule: 'evenodd' }]
}

/**
 * Goes down the tree of a region and joins the clips of both sides on the way back. A node that is
 * neither a path, joined nor everything counts as empty.
 */
function clipOf(dc: PlusContext, node: RegionNode): Clip {
  if (node.kind === 'path') return shapeOf(dc, node.path)
  if (node.kind !== 'joined') return node.kind === 'all' ? NO_CLIP : EMPTY_CLIP
  // A 0 would mean replacing, which makes no sense between two halves, so it is taken as
  // intersecting.
  return combineClips(clipOf(dc, node.left), clipOf(dc, node.right), CHANGES[node.how || 1]!)
}

/**
 * A region has no single outline to fill. It is added to the clip instead, and the whole canvas is
 * painted through both.
 */
function paintRegion(dc: PlusContext, node: RegionNode, { colour }: PlusBrush): void {
  const { surface, state } = dc
  const context = surface.under([...state.clip, ...clipOf(dc, node)])
  context.fillStyle = colour
  context.fillRect(0, 0, surface.canvas.width, surface.canvas.height)
}
