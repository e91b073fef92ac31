// Plain shapes of a slide stay what they are. All other drawings become pictures.

import { rectAround, rectCenterX, rectCenterY, rectHolds, touchingGroups, type Rect } from '../measures'
import type { ExtractedPath, ShapeOutline, Subpath } from '../records'
import { isNear, rectOfSubpath } from '../shapes'

/** Shapes that touch each other: more are an illustration. */
const MOST_SHAPES = 30
const MOST_POINTS = 100
/** Smaller ones are the heads of arrows and the like. */
const MIN_SIDE_PT = 12
/** An outline is drawn apart from what it is around. */
const SAME_PLACE_PT = 0.5
/** Areas that are clearer are none for the passes that follow. */
const CLEAR_ALPHA = 128
/** The steps of a gradient. */
const LEAST_STEPS = 4
const SHORTEST_WAY_PT = 2

interface Piece {
  box: Rect
  path: ExtractedPath
}

/** `rest` are the other paths. */
export function takeOutlines(paths: readonly ExtractedPath[]): { outlines: ShapeOutline[]; rest: readonly ExtractedPath[] } {
  const shaded = gradientsOf(paths)
  const steps = new Set(shaded.flatMap(gradient => gradient.steps))
  const pieces = paths.flatMap(path =>
    steps.has(path) || (path.fillAlpha >= CLEAR_ALPHA && path.subpaths.every(isRectOrLine)) ? [] : { path, box: boxOf(path) },
  )
  const plain = touchingGroups(pieces, 0).filter(group => group.length <= MOST_SHAPES && group.every(isPlain))
  const taken = new Set([...steps, ...plain.flat().map(({ path }) => path)])
  const outlines = [...shaded.map(({ outline }) => outline), ...plain.flatMap(group => group.map(outlineOf))]
  return { outlines: joinOutlines(outlines), rest: paths.filter(path => !taken.has(path)) }
}

/** Office programs draw a gradient in many steps, each a little shorter than the one before, and cut them all to the shape. */
function gradientsOf(paths: readonly ExtractedPath[]): { outline: ShapeOutline; steps: ExtractedPath[] }[] {
  const runs: ExtractedPath[][] = []
  for (const path of paths) {
    const last = runs.at(-1)?.at(-1)
    if (last && isSameClip(last, path)) runs.at(-1)!.push(path)
    else runs.push([path])
  }
  return runs.flatMap(steps => {
    const [first] = steps
    const way = steps.length >= LEAST_STEPS && first!.z !== undefined && wayOf(steps)
    if (!way || first!.clipOutline?.length !== 1) return []
    const box = rectAround(first!.clipOutline[0]!.points)!
    const colors = [first!.fillColor, steps.at(-1)!.fillColor]
    return { outline: { box, subpaths: first!.clipOutline, gradient: { colors, angle: way }, z: first!.z! }, steps }
  })
}

function isSameClip(a: ExtractedPath, b: ExtractedPath): boolean {
  const [one, other] = [a.clipOutline?.[0], b.clipOutline?.[0]]
  const isFilled = a.filled && b.filled && !a.stroked && !b.stroked
  return (
    isFilled &&
    one !== undefined &&
    one.points.length === other?.points.length &&
    isSameBox(rectAround(one.points)!, rectAround(other.points)!)
  )
}

/** Clockwise; nothing where the steps stay around one point. */
function wayOf(steps: readonly ExtractedPath[]): number | undefined {
  const [from, to] = [steps[1]!, steps.at(-1)!].map(step => {
    const box = boxOf(step)
    return { x: rectCenterX(box), y: rectCenterY(box) }
  })
  const [x, y] = [to!.x - from!.x, to!.y - from!.y]
  return Math.hypot(x, y) < SHORTEST_WAY_PT ? undefined : Math.atan2(-y, x)
}

function outlineOf({ path, box }: Piece): ShapeOutline {
  const { subpaths, filled, stroked, fillColor, fillAlpha, strokeColor, strokeWidth, z } = path
  return {
    box,
    subpaths,
    ...(filled && { fill: { color: fillColor, ...(fillAlpha < 255 && { alpha: fillAlpha }) } }),
    ...(stroked && { stroke: { color: strokeColor, widthPt: strokeWidth } }),
    z: z!,
  }
}

function boxOf({ subpaths }: ExtractedPath): Rect {
  return rectAround(subpaths.flatMap(({ points }) => points))!
}

function isRectOrLine({ points, hasCurves }: Subpath): boolean {
  return !hasCurves && (points.length <= 2 || rectOfSubpath({ points }) !== undefined)
}

function isPlain({ path, box: { x0, y0, x1, y1 } }: Piece): boolean {
  const { subpaths, clipBox, z } = path
  // The steps of a gradient are cut to the shape that it fills.
  const isWhole = !clipBox || (rectHolds(clipBox, x0, y0, 1) && rectHolds(clipBox, x1, y1, 1))
  const [subpath] = subpaths
  return (
    isWhole &&
    z !== undefined &&
    subpaths.length === 1 &&
    subpath!.points.length <= MOST_POINTS &&
    Math.min(x1 - x0, y1 - y0) >= MIN_SIDE_PT &&
    isClosed(subpath!) &&
    (!subpath!.hasCurves || hasRoundCorners(subpath!))
  )
}

function isClosed({ points, closed }: Subpath): boolean {
  const [first, last] = [points[0]!, points.at(-1)!]
  return closed || (isNear(first.x, last.x) && isNear(first.y, last.y))
}

/** An ellipse, or a rectangle with round corners; other curves are those of charts and drawings by hand. */
function hasRoundCorners({ points, lineTo }: Subpath): boolean {
  return points.every((point, index) => {
    const before = points[index - 1]
    return !before || !lineTo[index] || isNear(before.x, point.x) || isNear(before.y, point.y)
  })
}

/** The line around a shape comes after its area. */
function joinOutlines(all: readonly ShapeOutline[]): ShapeOutline[] {
  const outlines: ShapeOutline[] = []
  for (const outline of all.toSorted((a, b) => a.z - b.z)) {
    const last = outlines.at(-1)
    const isLine = !outline.fill && !outline.gradient
    if (last && !last.stroke && isLine && isSameBox(last.box, outline.box)) last.stroke = outline.stroke!
    else outlines.push(outline)
  }
  return outlines
}

function isSameBox(a: Rect, b: Rect): boolean {
  return (['x0', 'y0', 'x1', 'y1'] as const).every(side => Math.abs(a[side] - b[side]) <= SAME_PLACE_PT)
}
