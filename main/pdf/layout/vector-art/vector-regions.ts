// Logos, charts and maps are made of curves and slanted lines, which no document can hold piece by piece. Where they gather, the page is
// drawn as a picture.

import { groupedBy } from '../../../../common'
import {
  holdsCenterOf,
  intersectRects,
  median,
  overlapRatio,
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
import { findCharts } from './charts'
import { wholeFigures } from './figures'

const ART_MIN_SUBPATHS = 6
const ART_CLUSTER_TOL_PT = 10
const ART_MIN_DIM_PT = 24
/** A share of a region's area under characters. */
const ART_TEXT_DENSITY_MAX = 0.15
const ART_MONOGRAM_MAX_CHARS = 2
const ART_PAD_PT = 2
const PAGE_COVER_MIN = 0.9

// Lines of running text show that curves are ornaments.
const ART_VETO_MIN_LINES = 3
const VETO_LINE_MIN_CHARS = 6
const VETO_LINE_MIN_WIDTH_PT = 60
const VETO_BODY_SIZE_RATIO = 0.75
const VETO_ABS_MIN_FONT_PT = 6.5

/** Slim pictures count as art: programs colour the bars of a chart with them. */
export function detectVectorRegions(
  paths: readonly ExtractedPath[],
  pictures: readonly { box: Rect }[],
  chars: readonly ExtractedChar[],
  page: Rect,
): Rect[] {
  const drawn = paths
    .filter(path => path.filled || path.stroked)
    .flatMap(path =>
      path.subpaths.flatMap(subpath => {
        const box = rectAround(subpath.points)
        return box ? { box, isArt: isArtSubpath(path, subpath), ...(path.filled && { fill: path.fillColor }) } : []
      }),
    )
  if (drawn.length + pictures.length < ART_MIN_SUBPATHS) return []
  const art = [...drawn.filter(shape => shape.isArt), ...pictures.filter(({ box }) => smallerSide(box) < ART_MIN_DIM_PT)]
  // What covers the page is no frame of a drawing.
  const boxes = drawn.map(shape => shape.box).filter(box => overlapRatio(page, box) < PAGE_COVER_MIN)
  const printed = chars.filter(char => !char.isGenerated && char.code > 32)
  const bodySize = median(printed.map(char => char.fontSize)) || 12
  const drawings = touchingGroups(art, ART_CLUSTER_TOL_PT)
    .filter(group => group.length >= ART_MIN_SUBPATHS)
    .flatMap(group => {
      const core = boxAround(group)
      return [grown(core, boxes), core].find(candidate => isArtRegion(candidate, printed, bodySize)) ?? []
    })
  const charts = findCharts([...drawn, ...pictures.map(({ box }) => ({ box, fill: 'picture' }))], printed).map(core => {
    const framed = grown(core, boxes)
    return holdsBodyText(framed, printed, bodySize) ? core : framed
  })
  const regions = [...wholeFigures(drawings, boxes, printed, bodySize), ...charts].flatMap(region => {
    const box = intersectRects(padded(region), page)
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

function smallerSide(box: Rect): number {
  return Math.min(rectWidth(box), rectHeight(box))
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
  // Small logos are wider than high.
  if (smallerSide(region) < ART_MIN_DIM_PT / 2 || Math.max(rectWidth(region), rectHeight(region)) < ART_MIN_DIM_PT) return false
  const inside = printed.filter(char => holdsCenterOf(region, char.box))
  const inked = inside.reduce((sum, char) => sum + rectArea(char.box), 0)
  const isText = inside.length > ART_MONOGRAM_MAX_CHARS && inked > ART_TEXT_DENSITY_MAX * rectArea(region)
  return !isText && !holdsBodyText(region, printed, bodySize)
}

function holdsBodyText(region: Rect, printed: readonly ExtractedChar[], bodySize: number): boolean {
  const inside = printed.filter(char => holdsCenterOf(region, char.box))
  const minSize = Math.max(VETO_BODY_SIZE_RATIO * bodySize, VETO_ABS_MIN_FONT_PT)
  const rowHeight = Math.max(1, bodySize / 2)
  const large = inside.filter(char => char.fontSize >= minSize)
  const rows = groupedBy(large, char => Math.round(char.originY / rowHeight))
  const lines = [...rows.values()].filter(
    row => row.length >= VETO_LINE_MIN_CHARS && rectWidth(rectUnionAll(row.map(({ box }) => box))) >= VETO_LINE_MIN_WIDTH_PT,
  )
  return lines.length >= ART_VETO_MIN_LINES
}
