// A page's paths become lines and areas. Slanted lines and curves are left out and counted.

import { intersectRects, rectArea, rectAround, rectHeight, rectWidth, type Point, type Rect } from '../measures'
import type { ExtractedPath, PageShapes, ShapeFill, ShapeStroke, Subpath } from '../records'
import { AXIS_TOL, isNear, rectOfSubpath } from './rectangles'

/**
 * Out of 255. A fill of 127 counts as not painted, one of 128 does; the stroke of such a faint
 * path is still read.
 */
const FILL_MIN_ALPHA = 128
/** A bar this thin and long is a line. */
const THIN_MAX_PT = 3.2
/**
 * Length over thickness, with the thickness taken as at least `MIN_STROKE_PT`: a bar 3 pt thick
 * must be 9 pt long, one without any thickness 0.3 pt.
 */
const THIN_MIN_ASPECT = 3
const MIN_STROKE_PT = 0.1
/** A share of its box. */
const CURVED_FILL_MIN_COVER = 0.55
/**
 * How much of each side of the box one straight piece must cover.
 */
const ROUNDED_SIDE_COVER = 0.5
const ROUNDED_EDGE_TOL = 1
const ROUNDED_MIN_SIDE_PT = 8
const ROUNDED_MIN_POINTS = 8
/** A line on the edge of its clip is seen. */
const CLIP_STROKE_TOL = 0.5
/** A share of its length: nobody sees that a long line drawn by hand is not quite level. */
const MOST_SLANT = 0.002

/** With `roundedRectEdges`, outlines with round corners become the four lines of a box. */
export function normalizeShapes(paths: readonly ExtractedPath[], { roundedRectEdges = false } = {}): PageShapes {
  const shapes: PageShapes = { strokes: [], fills: [], ignoredPaths: [] }
  const curvedFills: ShapeFill[] = []
  for (const path of paths) {
    // Marks where this path's strokes begin, so that `fromForm` below is set on these and not on
    // those of earlier paths.
    const from = shapes.strokes.length
    const isFilled = path.filled && path.fillAlpha >= FILL_MIN_ALPHA
    // Paths that paint nothing leave no trace, not even among the ignored ones.
    if (!path.filled && !path.stroked) continue
    if (!isFilled && !path.stroked) {
      shapes.ignoredPaths.push(...path.subpaths.map(({ points }) => rectAround(points)!))
      continue
    }
    for (const subpath of path.subpaths) {
      if (subpath.hasCurves) addCurved(shapes, curvedFills, path, subpath, isFilled, roundedRectEdges)
      else addStraight(shapes, path, subpath, isFilled)
    }
    if (path.fromForm) for (const stroke of shapes.strokes.slice(from)) stroke.fromForm = true
  }
  // The key is absent, not an empty list, when there are none.
  if (curvedFills.length > 0) shapes.curvedFills = curvedFills
  return shapes
}

function addCurved(
  shapes: PageShapes,
  curvedFills: ShapeFill[],
  path: ExtractedPath,
  subpath: Subpath,
  isFilled: boolean,
  roundedRectEdges: boolean,
): void {
  const whole = rectAround(subpath.points)!
  const box = clipped(whole, path)
  const area = box ? rectArea(box) : 0
  // The polygon through the points must fill enough of the visible box: in one of 10 by 10, an
  // area of 50 is too little and 55 is enough. The area kept is the box, not the curved outline.
  if (isFilled && area > 0 && Math.min(polygonArea(subpath), area) >= CURVED_FILL_MIN_COVER * area) curvedFills.push(fillOf(box!, path))
  const edges = roundedRectEdges && path.stroked ? edgesOfRounded(subpath, path) : []
  // This looks at the outline alone, so a subpath kept as a curved fill can be among the ignored
  // paths too.
  if (edges.length > 0) shapes.strokes.push(...edges)
  else shapes.ignoredPaths.push(whole)
}

function addStraight(shapes: PageShapes, path: ExtractedPath, subpath: Subpath, isFilled: boolean): void {
  const rect = rectOfSubpath(subpath)
  if (rect) addRectangle(shapes, path, rect, isFilled)
  else addPolygon(shapes, path, subpath, isFilled)
}

function addRectangle({ strokes, fills }: PageShapes, path: ExtractedPath, rect: Rect, isFilled: boolean): void {
  const visible = clipped(rect, path)
  if (!visible) return
  // Tested after clipping, so the thin strip that a clip leaves of a large area is a line as well.
  // Returning early keeps a stroked bar from adding its four edges on top of that line.
  const line = thinRectStroke(visible, isFilled ? path.fillColor : path.strokeColor)
  if (line) {
    strokes.push(line)
    return
  }
  if (isFilled) fills.push(fillOf(visible, path))
  // Takes the unclipped rectangle: an edge outside the clip then disappears. With `visible`, lines
  // would show up along the border of the clip, where none is drawn.
  if (path.stroked) strokes.push(...edgesOf(rect, path))
}

function addPolygon(shapes: PageShapes, path: ExtractedPath, subpath: Subpath, isFilled: boolean): void {
  const whole = rectAround(subpath.points)!
  if (isFilled) {
    // A bar thinner than the tolerance has corners that coincide, so it is no rectangle.
    const box = isBar(subpath, whole) && clipped(whole, path)
    const line = box && thinRectStroke(box, path.fillColor)
    if (line) {
      shapes.strokes.push(line)
      return
    }
    // Only the fill is given up here; the outline can still yield lines below.
    shapes.ignoredPaths.push(whole)
  }
  if (!path.stroked) return
  if (isConnector(subpath) || isFreehand(subpath, whole)) {
    shapes.ignoredPaths.push(whole)
    return
  }
  const segments = segmentsOf(subpath)
  shapes.strokes.push(...segments.flatMap(([a, b]) => strokeOfSegment(a, b, path) ?? []))
  // Level and upright segments have been kept by now. A single slanted one is enough to note the
  // whole box as ignored besides.
  if (segments.some(([a, b]) => !areLevel(a, b) && !areLevel(turned(a), turned(b)))) shapes.ignoredPaths.push(whole)
}

/** A signature, say: its pen moved in steps too short to have a direction. */
function isFreehand(subpath: Subpath, box: Rect): boolean {
  const segments = segmentsOf(subpath)
  const short = segments.filter(([a, b]) => isNear(a.x, b.x) && isNear(a.y, b.y))
  // More than half must be short: 6 of 10 are enough, 5 are not. The box must also extend both
  // ways, so a flat line made of many tiny steps stays a line.
  return 2 * short.length > segments.length && Math.min(rectWidth(box), rectHeight(box)) > 2 * AXIS_TOL
}

/** From one shape to another: a line that turns and goes on in its old direction, which no table has. */
function isConnector({ points: [a, b, c, d, ...others], closed }: Subpath): boolean {
  if (!d || closed || others.length > 0) return false
  // The ways from a to b and from c to d; `turn` is the one between them.
  const [first, last] = [a!, c!].map((from, index) => ({ x: [b!, d][index]!.x - from.x, y: [b!, d][index]!.y - from.y })) as [Point, Point]
  const isUpright = (way: Point) => Math.abs(way.x) <= AXIS_TOL
  const isLevel = (way: Point) => Math.abs(way.y) <= AXIS_TOL
  const turn = { x: c!.x - b!.x, y: c!.y - b!.y }
  // A positive product means the same direction. (0,0), (10,0), (10,5), (20,5) gives 10 * 10 and
  // is a connector; ending at (0,5) instead gives 10 * -10, an open box whose lines are kept.
  return (
    (isLevel(first) && isUpright(turn) && !isLevel(turn) && isLevel(last) && first.x * last.x > 0) ||
    (isUpright(first) && isLevel(turn) && !isUpright(turn) && isUpright(last) && first.y * last.y > 0)
  )
}

type Segment = readonly [Subpath['points'][number], Subpath['points'][number]]

/** With the one that closes the path. */
function segmentsOf({ points, closed }: Subpath, isClosed = closed): Segment[] {
  // `index` counts from the slice, so `points[index]` is the point before `point`.
  const segments = points.slice(1).map((point, index): Segment => [points[index]!, point])
  // With two points the closing segment would only repeat the first one backwards.
  return isClosed && points.length > 2 ? [...segments, [points.at(-1)!, points[0]!]] : segments
}

/** Whether all segments are horizontal or vertical, the closing one included. Browsers cut the ends of borders where they meet at a corner. */
function isBar(subpath: Subpath, box: Rect): boolean {
  // A cut end moves no further than the bar is thick, so a slanted segment may be that long in
  // both directions. A longer diagonal makes it no bar.
  const end = Math.min(rectWidth(box), rectHeight(box)) + AXIS_TOL
  // Closed in any case, since filling closes an open path.
  return segmentsOf(subpath, true).every(
    ([a, b]) => isNear(a.x, b.x) || isNear(a.y, b.y) || (Math.abs(a.x - b.x) <= end && Math.abs(a.y - b.y) <= end),
  )
}

function strokeOfSegment(a: Segment[0], b: Segment[1], path: ExtractedPath): ShapeStroke | undefined {
  // A level segment too short to have a direction gives nothing. A slightly slanted one is laid at
  // its middle height.
  if (areLevel(a, b)) return Math.abs(a.x - b.x) > AXIS_TOL ? horizontal(a.x, b.x, (a.y + b.y) / 2, path) : undefined
  return areLevel(turned(a), turned(b)) ? vertical(a.y, b.y, (a.x + b.x) / 2, path) : undefined
}

function areLevel(a: Point, b: Point): boolean {
  return isNear(a.y, b.y) || Math.abs(a.y - b.y) <= MOST_SLANT * Math.abs(a.x - b.x)
}

/**
 * Swaps the axes, so that `areLevel` can test for upright lines too.
 */
function turned({ x, y }: Point): Point {
  return { x: y, y: x }
}

/** Nothing for a rectangle that is no line. */
function thinRectStroke(rect: Rect, color: string): ShapeStroke | undefined {
  const width = rectWidth(rect)
  const height = rectHeight(rect)
  const thickness = Math.min(width, height)
  if (thickness > THIN_MAX_PT || Math.max(width, height) < THIN_MIN_ASPECT * Math.max(thickness, MIN_STROKE_PT)) return undefined
  return width >= height
    ? hStroke(rect.x0, rect.x1, (rect.y0 + rect.y1) / 2, height, color)
    : vStroke(rect.y0, rect.y1, (rect.x0 + rect.x1) / 2, width, color)
}

/** The outline of a rectangle with round corners, as if they were square. */
function edgesOfRounded({ points, lineTo }: Subpath, path: ExtractedPath): ShapeStroke[] {
  const box = rectAround(points)!
  const { x0, y0, x1, y1 } = box
  if (points.length < ROUNDED_MIN_POINTS || Math.min(rectWidth(box), rectHeight(box)) < ROUNDED_MIN_SIDE_PT) return []
  const longest = { bottom: 0, top: 0, left: 0, right: 0 }
  for (const [index, point] of points.entries()) {
    // Set where a straight line leads to the point from the one before. The first point has none
    // before it, so its entry must not be set.
    if (!lineTo[index]) continue
    const from = points[index - 1]!
    const [x, y] = [(from.x + point.x) / 2, (from.y + point.y) / 2]
    const side = isNear(from.y, point.y)
      ? sideAt(y, y0, y1, 'bottom', 'top')
      : isNear(from.x, point.x)
        ? sideAt(x, x0, x1, 'left', 'right')
        : undefined
    // One straight piece that is slanted or runs inside the box means another shape, and the whole
    // outline is refused.
    if (!side) return []
    longest[side] = Math.max(longest[side], Math.hypot(from.x - point.x, from.y - point.y))
  }
  // Each side needs one long piece; shorter ones are not added up. A box of 100 by 40 needs 50 at
  // the top and bottom and 20 at the left and right, so a pill with half circles as its ends
  // fails.
  const isOutline =
    Math.min(longest.bottom, longest.top) >= ROUNDED_SIDE_COVER * (x1 - x0) &&
    Math.min(longest.left, longest.right) >= ROUNDED_SIDE_COVER * (y1 - y0)
  return isOutline ? edgesOf(box, path) : []
}

function sideAt<Side>(position: number, low: number, high: number, lowSide: Side, highSide: Side): Side | undefined {
  // The smallest box allowed is wider than both tolerances together, so no position is near both
  // sides.
  if (position - low <= ROUNDED_EDGE_TOL) return lowSide
  return high - position <= ROUNDED_EDGE_TOL ? highSide : undefined
}

/** As far as the path's clip lets them be seen. */
function edgesOf({ x0, y0, x1, y1 }: Rect, path: ExtractedPath): ShapeStroke[] {
  return [horizontal(x0, x1, y1, path), horizontal(x0, x1, y0, path), vertical(y0, y1, x0, path), vertical(y0, y1, x1, path)].flatMap(
    stroke => stroke ?? [],
  )
}

function horizontal(from: number, to: number, y: number, { clipBox, strokeWidth, strokeColor }: ExtractedPath): ShapeStroke | undefined {
  // The clip's x range runs along this line and its y range across it; `vertical` passes them the
  // other way round.
  const extent = clippedLine(from, to, y, clipBox && [clipBox.x0, clipBox.x1, clipBox.y0, clipBox.y1])
  return extent && hStroke(extent[0], extent[1], y, strokeWidth, strokeColor)
}

function vertical(from: number, to: number, x: number, { clipBox, strokeWidth, strokeColor }: ExtractedPath): ShapeStroke | undefined {
  const extent = clippedLine(from, to, x, clipBox && [clipBox.y0, clipBox.y1, clipBox.x0, clipBox.x1])
  return extent && vStroke(extent[0], extent[1], x, strokeWidth, strokeColor)
}

/** `clip` holds the range along the line and the range across it. */
function clippedLine(from: number, to: number, position: number, clip?: readonly number[]): [number, number] | undefined {
  const extent: [number, number] = [Math.min(from, to), Math.max(from, to)]
  if (!clip) return extent
  const [low, high, near, far] = clip as [number, number, number, number]
  // The tolerance holds across the line only; its ends are cut exactly at the clip. From 0 to 100
  // with a clip of 20 to 60 leaves 20 to 60.
  if (position < near - CLIP_STROKE_TOL || position > far + CLIP_STROKE_TOL) return undefined
  const cut: [number, number] = [Math.max(extent[0], low), Math.min(extent[1], high)]
  return cut[1] > cut[0] ? cut : undefined
}

function hStroke(x0: number, x1: number, y: number, width: number, color: string): ShapeStroke {
  // A line of width 0 still gets a box with some height, centred on `y`.
  const widthPt = Math.max(width, MIN_STROKE_PT)
  return { box: { x0, y0: y - widthPt / 2, x1, y1: y + widthPt / 2 }, orientation: 'h', widthPt, color }
}

function vStroke(y0: number, y1: number, x: number, width: number, color: string): ShapeStroke {
  const widthPt = Math.max(width, MIN_STROKE_PT)
  return { box: { x0: x - widthPt / 2, y0, x1: x + widthPt / 2, y1 }, orientation: 'v', widthPt, color }
}

function fillOf(box: Rect, { fillColor, fillAlpha, z }: ExtractedPath): ShapeFill {
  // Opaque fills carry no `alpha`, and `z` is left out when the path has none.
  return { box, color: fillColor, ...(fillAlpha < 255 && { alpha: fillAlpha }), ...(z !== undefined && { z }) }
}

function clipped(rect: Rect, { clipBox }: ExtractedPath): Rect | undefined {
  return clipBox ? intersectRects(rect, clipBox) : rect
}

/** Closed back to its first point. */
function polygonArea({ points }: Subpath): number {
  // The cross products of neighbouring points add up to twice the area: 200 for a square of 10 by
  // 10. The remainder leads from the last point back to the first.
  const twice = points.reduce((sum, { x, y }, index) => {
    const next = points[(index + 1) % points.length]!
    return sum + x * next.y - next.x * y
  }, 0)
  // The sign depends only on which way round the points run.
  return Math.abs(twice) / 2
}
