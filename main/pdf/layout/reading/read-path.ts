// A path that a page fills or strokes.

import { FPDF_SEGMENT_BEZIERTO, FPDF_SEGMENT_MOVETO, withAlloc, fillColor, strokeColor, type Pdfium, type ObjectColor } from '../../pdfium'
import type { ExtractedPath, Subpath } from '../records'
import { IDENTITY, mapPoint, type Matrix } from '../measures'
import { readPoint, type PaintedObject } from './page-objects'
import { toHexColor } from './read-chars'

/** Nothing for a path that paints nothing, such as one that only clips. */
export function readPath(
  pdfium: Pdfium,
  { handle, matrix, z, isInForm, clip, formAlpha }: PaintedObject,
  { isSlide = false } = {},
): ExtractedPath | undefined {
  const { filled, stroked } = drawMode(pdfium, handle)
  if (!filled && !stroked) return undefined
  const subpaths = readSubpaths(pdfium, handle, matrix)
  if (subpaths.length === 0) return undefined
  const fill = fillColor(pdfium, handle)
  // One factor serves both directions, the square root of how much the matrix stretches areas:
  // with a = 2 and d = 8 a stroke of 1 becomes 4. A matrix that flattens everything gives 0, and 1
  // takes its place.
  const scale = Math.sqrt(Math.abs(matrix.a * matrix.d - matrix.b * matrix.c)) || 1
  // Off slides a group's transparency is mixed into the fill colour, and `fillAlpha` holds only
  // the object's own. On slides the colour stays and the two are multiplied, so 128 in a group of
  // 128 gives 64.
  return {
    subpaths,
    filled,
    stroked,
    fillColor: hexOf(fill && formAlpha < 255 && !isSlide ? onPaper(fill, formAlpha / 255) : fill),
    strokeColor: hexOf(strokeColor(pdfium, handle)),
    strokeWidth: strokeWidth(pdfium, handle) * scale,
    fillAlpha: Math.round(((fill?.alpha ?? 255) * (isSlide ? formAlpha : 255)) / 255),
    z,
    ...(isInForm && { fromForm: true }),
    ...(clip && { clipBox: { ...clip } }),
    ...(isSlide && clip && !isInForm && { clipOutline: readClip(pdfium, handle) }),
  }
}

/**
 * When the call fails both answers are false, and `readPath` drops the path.
 */
export function drawMode(pdfium: Pdfium, path: number): { filled: boolean; stroked: boolean } {
  return withAlloc(pdfium, 8, buffer => {
    const isKnown = pdfium.FPDFPath_GetDrawMode(path, buffer, buffer + 4) !== 0
    const { HEAP32 } = pdfium.memory
    return { filled: isKnown && HEAP32[buffer >> 2] !== 0, stroked: isKnown && HEAP32[(buffer >> 2) + 1] !== 0 }
  })
}

function strokeWidth(pdfium: Pdfium, path: number): number {
  return withAlloc(pdfium, 4, buffer => (pdfium.FPDFPageObj_GetStrokeWidth(path, buffer) ? pdfium.memory.HEAPF32[buffer >> 2]! : 1))
}

function hexOf(color: ObjectColor | undefined): string {
  return color ? toHexColor(color.red, color.green, color.blue) : '000000'
}

/** The colour that a transparently painted group has on paper. */
function onPaper(color: ObjectColor, share: number): ObjectColor {
  // White stays white at any share, while black at a share of 0.2 becomes 204.
  const mixed = (part: number): number => Math.round(255 - (255 - part) * share)
  return { ...color, red: mixed(color.red), green: mixed(color.green), blue: mixed(color.blue) }
}

function readSubpaths(pdfium: Pdfium, path: number, matrix: Matrix): Subpath[] {
  return subpathsOf(pdfium, pdfium.FPDFPath_CountSegments(path), index => pdfium.FPDFPath_GetPathSegment(path, index), matrix)
}

/** The last of the paths that cut the object, which is its own. */
function readClip(pdfium: Pdfium, object: number): Subpath[] {
  // Unlike the points of a painted path, these are not moved by the object's matrix. Without any
  // path `last` is negative, and no segment is asked for.
  const clip = pdfium.FPDFPageObj_GetClipPath(object)
  const last = pdfium.FPDFClipPath_CountPaths(clip) - 1
  const segmentAt = (index: number): number => pdfium.FPDFClipPath_GetPathSegment(clip, last, index)
  return last < 0 ? [] : subpathsOf(pdfium, pdfium.FPDFClipPath_CountPathSegments(clip, last), segmentAt, IDENTITY)
}

/**
 * `points` and `lineTo` grow together: an entry of `lineTo` is true when a straight line leads to
 * the point of the same index. One move and three lines give false, true, true, true.
 */
function subpathsOf(pdfium: Pdfium, count: number, segmentAt: (index: number) => number, matrix: Matrix): Subpath[] {
  const subpaths: Subpath[] = []
  withAlloc(pdfium, 8, buffer => {
    for (let index = 0; index < count; index++) {
      const segment = segmentAt(index)
      const point = readPoint(pdfium, segment, buffer)
      if (!point) continue
      const kind = pdfium.FPDFPathSegment_GetType(segment)
      let subpath = subpaths.at(-1)
      // A path that does not begin with a move still gets a subpath, and its first point counts as
      // a start whatever its kind.
      const isStart = !subpath || kind === FPDF_SEGMENT_MOVETO
      if (isStart) subpaths.push((subpath = { points: [], lineTo: [], closed: false, hasCurves: false }))
      const isCurve = kind === FPDF_SEGMENT_BEZIERTO
      subpath!.points.push(mapPoint(matrix, point))
      subpath!.lineTo.push(!isStart && !isCurve)
      if (isCurve && !isStart) subpath!.hasCurves = true
      if (pdfium.FPDFPathSegment_GetClose(segment)) subpath!.closed = true
    }
  })
  return subpaths
}
