// Logos, charts and maps are made of curves and slanted lines, which no document can hold piece by piece. Where they gather, the page is
// drawn as a picture.

import {
  holdsCenterOf,
  intersectRects,
  median,
  rectArea,
  rectAround,
  rectHeight,
  rectUnion,
  rectUnionAll,
  rectWidth,
  touchingGroups,
  type Rect,
} from '../measures'
import type { ExtractedChar, ExtractedPath, Subpath } from '../records'
import { AXIS_TOL, rectOfSubpath } from '../shapes'

const ART_MIN_SUBPATHS = 6
const ART_CLUSTER_TOL_PT = 10
const ART_MIN_DIM_PT = 24
/** Of a region's area under characters. */
const ART_TEXT_DENSITY_MAX = 0.15
const ART_MONOGRAM_MAX_CHARS = 2
const ART_PAD_PT = 2

// Lines of running text show that curves are ornaments.
const ART_VETO_MIN_LINES = 3
const VETO_LINE_MIN_CHARS = 6
const VETO_LINE_MIN_WIDTH_PT = 60
const VETO_BODY_SIZE_RATIO = 0.75
const VETO_ABS_MIN_FONT_PT = 6.5

export function detectVectorRegions(paths: readonly ExtractedPath[], chars: readonly ExtractedChar[], page: Rect): Rect[] {
  const drawn = paths
    .filter(path => path.filled || path.stroked)
    .flatMap(path => path.subpaths.map(subpath => ({ box: rectAround(subpath.points), isArt: isArtSubpath(path, subpath) })))
    .flatMap(({ box, isArt }) => (box ? { box, isArt } : []))
  const art = drawn.filter(shape => shape.isArt)
  if (art.length < ART_MIN_SUBPATHS) return []
  const boxes = drawn.map(shape => shape.box)
  const printed = chars.filter(char => !char.isGenerated && char.code > 32)
  const bodySize = median(printed.map(char => char.fontSize)) || 12
  const regions = touchingGroups(art, ART_CLUSTER_TOL_PT)
    .filter(group => group.length >= ART_MIN_SUBPATHS)
    .flatMap(group => {
      const core = boxAround(group)
      const region = [grown(core, boxes), core].find(candidate => isArtRegion(candidate, printed, bodySize))
      const box = region && intersectRects(padded(region), page)
      return box ? { box } : []
    })
  return touchingGroups(regions, 0).map(boxAround)
}

/** Curves, slanted lines, and filled areas other than rectangles. */
function isArtSubpath(path: ExtractedPath, { points, closed, hasCurves }: Subpath): boolean {
  if (hasCurves) return true
  if (rectOfSubpath({ points })) return false
  if (path.filled) return true
  const isSlanted = (index: number, next: number) => {
    const [a, b] = [points[index]!, points[next]!]
    return Math.abs(a.x - b.x) > AXIS_TOL && Math.abs(a.y - b.y) > AXIS_TOL
  }
  const isClosingSlanted = closed && points.length > 2 && isSlanted(points.length - 1, 0)
  return isClosingSlanted || points.some((_, index) => index > 0 && isSlanted(index - 1, index))
}

function boxAround(shapes: readonly { box: Rect }[]): Rect {
  return rectUnionAll(shapes.map(shape => shape.box))
}

/** Takes in what else lies within, such as the frame of a chart. */
function grown(core: Rect, boxes: readonly Rect[]): Rect {
  return [...boxes, ...boxes].reduce((region, box) => (holdsCenterOf(region, box) ? rectUnion(region, box) : region), core)
}

function padded({ x0, y0, x1, y1 }: Rect): Rect {
  return { x0: x0 - ART_PAD_PT, y0: y0 - ART_PAD_PT, x1: x1 + ART_PAD_PT, y1: y1 + ART_PAD_PT }
}

function isArtRegion(region: Rect, printed: readonly ExtractedChar[], bodySize: number): boolean {
  if (Math.min(rectWidth(region), rectHeight(region)) < ART_MIN_DIM_PT) return false
  const inside = printed.filter(char => holdsCenterOf(region, char.box))
  const inked = inside.reduce((sum, char) => sum + rectArea(char.box), 0)
  const isText = inside.length > ART_MONOGRAM_MAX_CHARS && inked > ART_TEXT_DENSITY_MAX * rectArea(region)
  return !isText && bodyTextLineCount(inside, bodySize) < ART_VETO_MIN_LINES
}

function bodyTextLineCount(inside: readonly ExtractedChar[], bodySize: number): number {
  const minSize = Math.max(VETO_BODY_SIZE_RATIO * bodySize, VETO_ABS_MIN_FONT_PT)
  const rowHeight = Math.max(1, bodySize / 2)
  const rows = new Map<number, Rect[]>()
  for (const char of inside) {
    if (char.fontSize < minSize) continue
    const key = Math.round(char.originY / rowHeight)
    rows.set(key, [...(rows.get(key) ?? []), char.box])
  }
  return [...rows.values()].filter(row => row.length >= VETO_LINE_MIN_CHARS && rectWidth(rectUnionAll(row)) >= VETO_LINE_MIN_WIDTH_PT)
    .length
}
