// The records of an EMF by their numbers. What is not here has no effect that could be seen.

import type { Bytes } from '../bytes'
import { addArc, pieOf, type ArcEnds } from '../gdi/arcs'
import type { DeviceContext } from '../gdi/device-context'
import { readColour } from '../gdi/objects'
import { drawOn, drawShape, paintPath, setPixel, type Parts } from '../gdi/painting'
import { IDENTITY, multiply, type Matrix } from '../matrix'
import { Path, ellipse, polygon, rectangle, roundedRectangle } from '../path'
import { BITMAP_RECORDS } from './bitmap-records'
import { boxAt, pairAt, type Handler } from './fields'
import { OBJECT_RECORDS } from './object-records'
import { REGION_RECORDS } from './region-records'
import { TEXT_RECORDS } from './text-records'

/**
 * Maps the number of each record to a handler that reads fields at fixed offsets and acts on the
 * device context. Some handlers draw shapes, some build and paint a path, and others only change
 * the state that later drawing uses, so records have to be played in their order. The tables are
 * merged into one, which the player looks up by record type. A handler that reads past the end of
 * its record throws a RangeError, and the player then goes on with the next record.
 */
type PointKind = 'int16' | 'int32'

const SHAPE_RECORDS: Record<number, Handler> = {
  ...polyRecords('int32', { beziers: 2, polygon: 3, lines: 4, beziersTo: 5, linesTo: 6, manyLines: 7, polygons: 8, mixed: 56 }),
  ...polyRecords('int16', { beziers: 85, polygon: 86, lines: 87, beziersTo: 88, linesTo: 89, manyLines: 90, polygons: 91, mixed: 92 }),
  15: (dc, record) => setPixel(dc, pairAt(record, 8), readColour(record, 16)),
  27: (dc, record) => (dc.state.position = pairAt(record, 8)),
  41: (dc, record) => drawAngleArc(dc, record),
  42: (dc, record) => drawShape(dc, ellipse(boxAt(record, 8)), 'both'),
  43: (dc, record) => drawShape(dc, rectangle(boxAt(record, 8)), 'both'),
  44: (dc, record) => drawShape(dc, roundedRectangle(boxAt(record, 8), ...pairAt(record, 24)), 'both'),
  45: (dc, record) => drawShape(dc, addArc(dc, arcAt(record)), 'stroke'),
  // Closing joins the two ends of the arc with a straight line, so there is an area to fill.
  // Record 45 leaves the arc open and only strokes it.
  46: (dc, record) => drawShape(dc, addArc(dc, arcAt(record)).close(), 'both'),
  47: (dc, record) => drawShape(dc, pieOf(dc, arcAt(record)), 'both'),
  54: (dc, record) => drawOn(dc, path => path.lineTo(...pairAt(record, 8))),
  55: (dc, record) => drawOn(dc, path => addArc(dc, arcAt(record), path)),
}

const PATH_RECORDS: Record<number, Handler> = {
  // A path that was still open is dropped here, and a new one starts empty.
  59: dc => (dc.openPath = new Path()),
  // The finished path moves to where the painting records look for it. The right side is evaluated
  // first, so the path is not lost by clearing openPath. If none was open, an earlier finished
  // path is gone too.
  60: dc => ([dc.path, dc.openPath] = [dc.openPath, undefined]),
  61: dc => dc.openPath?.close(),
  62: dc => paintLastPath(dc, 'fill'),
  63: dc => paintLastPath(dc, 'both'),
  64: dc => paintLastPath(dc, 'stroke'),
  68: dc => ([dc.path, dc.openPath] = [undefined, undefined]),
}

const STATE_RECORDS: Record<number, Handler> = {
  9: ({ state }, record) => (state.windowExtent = pairAt(record, 8)),
  10: ({ state }, record) => (state.windowOrigin = pairAt(record, 8)),
  11: ({ state }, record) => (state.viewportExtent = pairAt(record, 8)),
  12: ({ state }, record) => (state.viewportOrigin = pairAt(record, 8)),
  17: ({ state }, record) => (state.mapMode = record.uint32(8)),
  18: ({ state }, record) => (state.isOpaque = record.uint32(8) === 2),
  19: ({ state }, record) => (state.fillRule = record.uint32(8) === 2 ? 'nonzero' : 'evenodd'),
  20: ({ state }, record) => (state.mix = record.uint32(8)),
  22: ({ state }, record) => (state.textAlign = record.uint32(8)),
  24: ({ state }, record) => (state.textColour = readColour(record, 8)),
  25: ({ state }, record) => (state.backColour = readColour(record, 8)),
  31: ({ state }, record) => (state.viewportExtent = scaledExtent(state.viewportExtent, record)),
  32: ({ state }, record) => (state.windowExtent = scaledExtent(state.windowExtent, record)),
  33: dc => dc.save(),
  // The number is read as signed because GDI counts back from the current state with negative
  // ones: -1 means the state saved last.
  34: (dc, record) => dc.restore(record.int32(8)),
  35: ({ state }, record) => (state.world = matrixAt(record, 8)),
  // The matrix fills bytes 8 to 31, and the mode follows at 32. The matrix is read even for mode
  // 1, which does not use it.
  36: ({ state }, record) => (state.world = changedWorld(state.world, matrixAt(record, 8), record.uint32(32))),
  57: ({ state }, record) => (state.isArcClockwise = record.uint32(8) === 2),
  // Canvases ignore a miter limit of 0, so anything below 1 is raised to 1.
  58: ({ state }, record) => (state.miterLimit = Math.max(1, record.uint32(8))),
}

/**
 * Where two tables hold the same number, the later one wins.
 */
export const EMF_RECORDS: Readonly<Record<number, Handler>> = {
  ...SHAPE_RECORDS,
  ...PATH_RECORDS,
  ...STATE_RECORDS,
  ...OBJECT_RECORDS,
  ...REGION_RECORDS,
  ...BITMAP_RECORDS,
  ...TEXT_RECORDS,
}

/** These come in two forms, with long and with short coordinates. */
function polyRecords(
  kind: PointKind,
  numbers: Record<'beziers' | 'polygon' | 'lines' | 'beziersTo' | 'linesTo' | 'manyLines' | 'polygons' | 'mixed', number>,
): Record<number, Handler> {
  // The count of points lies at 24 and the points follow at 28, two numbers for each. Handlers get
  // one flat list: x, y, x, y.
  const pointsAt = (record: Bytes): number[] => record.list(kind, 28, record.uint32(24) * 2)
  return {
    [numbers.beziers]: (dc, record) => {
      // The first point is where the curve starts, and each further three make one segment. Seven
      // points thus give two segments.
      const [x = 0, y = 0, ...others] = pointsAt(record)
      drawShape(dc, new Path().moveTo(x, y).curvesTo(others), 'stroke')
    },
    [numbers.polygon]: (dc, record) => drawShape(dc, polygon(pointsAt(record)), 'both'),
    [numbers.lines]: (dc, record) => drawShape(dc, new Path().linesTo(pointsAt(record)), 'stroke'),
    [numbers.beziersTo]: (dc, record) => drawOn(dc, path => path.curvesTo(pointsAt(record))),
    [numbers.linesTo]: (dc, record) => drawOn(dc, path => path.linesTo(pointsAt(record))),
    [numbers.manyLines]: (dc, record) => drawShape(dc, figuresOf(record, kind, false), 'stroke'),
    [numbers.polygons]: (dc, record) => drawShape(dc, figuresOf(record, kind, true), 'both'),
    [numbers.mixed]: (dc, record) => drawMixed(dc, pointsAt(record), record, kind),
  }
}

/**
 * The number of figures is at 24, that of all points at 28, then one count per figure, then the
 * points. Figures of 3 and 4 points put the points at 32 + 8 = 40 and take the numbers 0 to 5 and
 * 6 to 13.
 */
function figuresOf(record: Bytes, kind: PointKind, areClosed: boolean): Path {
  const figures = record.uint32(24)
  const points = record.list(kind, 32 + figures * 4, record.uint32(28) * 2)
  const path = new Path()
  let from = 0
  for (const count of record.list('uint32', 32, figures)) {
    // Each figure is built as a path of its own, so that no line runs to it from the one before.
    const figure = new Path().linesTo(points.slice(from, from + count * 2))
    path.append(areClosed ? figure.close() : figure)
    from += count * 2
  }
  return path
}

const CLOSES = 1
const LINE = 2
const CURVE = 4

/** Lines and curves in one record, with a byte for each point that tells what it is. */
function drawMixed(dc: DeviceContext, points: readonly number[], record: Bytes, kind: PointKind): void {
  const count = points.length / 2
  // The bytes for the kinds come right after the points, which take 4 bytes each in the short form
  // and 8 in the long one. Five short points put them at 28 + 20 = 48.
  const types = record.list('uint8', 28 + count * (kind === 'int16' ? 4 : 8), count)
  drawOn(dc, path => {
    for (let at = 0; at < count; at++) {
      // This removes the closing bit, so 3 counts as a line and 5 as a curve. What is neither,
      // such as 6, starts a new figure.
      const type = types[at]! & 6
      if (type === CURVE) {
        path.curvesTo(points.slice(at * 2, at * 2 + 6))
        // A curve uses three points. Skipping two here and one in the loop moves on to the next
        // segment, and the check for closing below sees the byte of the curve's last point.
        at += 2
      } else if (type === LINE) path.lineTo(points[at * 2]!, points[at * 2 + 1]!)
      else path.moveTo(points[at * 2]!, points[at * 2 + 1]!)
      if (types[at]! & CLOSES) path.close()
    }
    return path
  })
}

function arcAt(record: Bytes): ArcEnds {
  return { box: boxAt(record, 8), start: pairAt(record, 24), end: pairAt(record, 32) }
}

/** Angles are in degrees, against the clock. */
function drawAngleArc(dc: DeviceContext, record: Bytes): void {
  const [x, y] = pairAt(record, 8)
  const radius = record.uint32(16)
  // The sign is turned because y grows downwards and angles there run with the clock: a start of
  // 90 degrees becomes -π/2, the top of the circle.
  const [start, sweep] = [record.float32(20), record.float32(24)].map(degrees => (-degrees * Math.PI) / 180) as [number, number]
  drawOn(dc, path => path.arcTo({ left: x - radius, top: y - radius, right: x + radius, bottom: y + radius }, start, sweep))
}

/**
 * Painting uses the path up, so a second painting record does nothing until another path has been
 * finished.
 */
function paintLastPath(dc: DeviceContext, parts: Parts): void {
  if (dc.path) paintPath(dc, dc.path, parts)
  dc.path = undefined
}

/**
 * An extent of 100 with the factors 3 and 2 becomes 150. A divisor of zero leaves that side as it
 * was.
 */
function scaledExtent([x, y]: readonly [number, number], record: Bytes): [number, number] {
  const [xTimes, xOver, yTimes, yOver] = record.list('int32', 8, 4) as [number, number, number, number]
  return [xOver === 0 ? x : (x * xTimes) / xOver, yOver === 0 ? y : (y * yTimes) / yOver]
}

function matrixAt(record: Bytes, at: number): Matrix {
  return record.list('float32', at, 6) as unknown as Matrix
}

/**
 * The order of a matrix product matters: mode 2 puts the change on the left, mode 3 on the right.
 * Mode 4 replaces the world matrix, and unknown modes keep it.
 */
function changedWorld(world: Matrix, change: Matrix, mode: number): Matrix {
  if (mode === 1) return IDENTITY
  if (mode === 2) return multiply(change, world)
  if (mode === 3) return multiply(world, change)
  return mode === 4 ? change : world
}
