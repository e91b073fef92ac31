// Which pictures stand in the text, which beside it, and which behind it.

import {
  intersectArea,
  overlapRatio,
  rectArea,
  rectCenterX,
  rectHeight,
  rectUnionAll,
  rectWidth,
  verticalOverlapRatio,
  type Rect,
} from '../measures'
import type { ImageFloat, IrImageBlock, TextUnit } from '../records'

/** Smaller text does not count. */
const UNIT_MIN_FONT_PT = 2.5
/**
 * A share of the page's area. At 0.9, a picture that leaves a thin margin free still counts as
 * covering the page.
 */
const PAGE_COVER_FLOAT_MIN = 0.9
/** A share of a unit's area on the picture. */
const ON_IMAGE_MIN_SHARE = 0.8
const OVER_UNITS_MIN = 2
const IMAGE_OVERLAP_FLOAT_MIN = 0.6
/**
 * Text must reach this far into the picture sideways, so that boxes which merely touch do not
 * count as crossing.
 */
const CROSSER_MIN_OVERLAP_PT = 8
const CROSSER_UNITS_MIN = 2
const SIDE_UNITS_MIN = 2
const SIDE_X_TOL_PT = 2
const SIDE_MIN_OVERLAP = 0.5
/** A share of the page. */
const BADGE_MAX_AREA_RATIO = 0.02
const PAGE_EDGE_BAND_RATIO = 0.12
const TINY_ICON_MAX_PT = 20

/** Sets `float` on the pictures that float. */
export function classifyFloatImages(
  images: readonly IrImageBlock[],
  units: readonly TextUnit[],
  page: Rect,
): { floats: IrImageBlock[]; inline: IrImageBlock[] } {
  // One character of sufficient size is enough to keep the whole unit.
  const text = units.filter(unit => unit.chars.some(char => char.fontSize >= UNIT_MIN_FONT_PT)).map(unit => unit.box)
  const body = rectUnionAll(text)
  const floats: IrImageBlock[] = []
  const inline: IrImageBlock[] = []
  const float = (image: IrImageBlock, wrap: ImageFloat['wrap']) => {
    // Measured from the left edge of all text: with text from 72, a picture at 100 gets 28, and
    // one at 50 gets 0, not -22.
    image.float = { wrap, xOffsetPt: Math.max(0, image.box.x0 - body.x0) }
    floats.push(image)
  }
  for (const image of images) {
    const others = images.filter(other => other !== image).map(other => other.box)
    const wrap = wrapOf(image.box, others, text, body, page)
    if (wrap) float(image, wrap)
    else inline.push(image)
  }
  // Pictures side by side would stand below each other in the text.
  const isInRow = (image: IrImageBlock) => inline.some(other => other !== image && isBeside(other.box, image.box))
  // The row is collected before any of it floats, and `inline` keeps its members meanwhile. So
  // both pictures of a pair are found, not just the first.
  const inRow = inline.filter(isInRow)
  for (const image of inRow) float(image, 'behind')
  return { floats, inline: inline.filter(image => !inRow.includes(image)) }
}

/** Nothing for a picture that stands in the text. */
function wrapOf(image: Rect, others: readonly Rect[], text: readonly Rect[], body: Rect, page: Rect): ImageFloat['wrap'] | undefined {
  const on = text.filter(unit => overlapRatio(unit, image) >= ON_IMAGE_MIN_SHARE)
  const isCovering = intersectArea(image, page) >= PAGE_COVER_FLOAT_MIN * rectArea(page)
  const isCovered = others.some(other => overlapRatio(image, other) >= IMAGE_OVERLAP_FLOAT_MIN)
  // Units that run into the picture without lying mostly on it: one from 60 to 110 overlaps a
  // picture that starts at 100 by 10, which counts.
  const crossers = text.filter(unit => !on.includes(unit) && isLevel(unit, image) && xOverlap(unit, image) >= CROSSER_MIN_OVERLAP_PT)
  // This comes before the test for text at the side, so a picture with text across it is never
  // wrapped, even with units beside it.
  if (isCovering || on.length >= OVER_UNITS_MIN || isCovered || crossers.length >= CROSSER_UNITS_MIN) return 'behind'
  const beside = text.filter(unit => isBeside(unit, image))
  if (beside.length >= SIDE_UNITS_MIN) return sideOf(image, beside, body)
  // Two units beside it have returned above, so a badge has exactly one.
  const isBadge = beside.length > 0 && on.length === 0 && rectArea(image) <= BADGE_MAX_AREA_RATIO * rectArea(page)
  const band = PAGE_EDGE_BAND_RATIO * rectHeight(page)
  // The whole picture must lie within the band: 96 pt at the top or bottom of a page 800 pt high.
  const isAtEdge = image.y1 <= page.y0 + band || image.y0 >= page.y1 - band
  const isIcon =
    Math.max(rectWidth(image), rectHeight(image)) <= TINY_ICON_MAX_PT && text.length > 0 && image.y1 <= body.y1 && image.y0 >= body.y0
  return isBadge || isAtEdge || isIcon ? 'behind' : undefined
}

/** The picture goes to the side with less text. */
function sideOf(image: Rect, beside: readonly Rect[], body: Rect): ImageFloat['wrap'] {
  const left = beside.filter(unit => isLeftOf(unit, image)).length
  const right = beside.length - left
  // With three units at the left and one at the right, the picture goes right. A tie is settled by
  // its centre, and an exact middle gives left.
  const isRight = left === right ? rectCenterX(image) > rectCenterX(body) : left > right
  return isRight ? 'square-right' : 'square-left'
}

function isBeside(box: Rect, image: Rect): boolean {
  return isLevel(box, image) && (isLeftOf(box, image) || box.x0 >= image.x1 - SIDE_X_TOL_PT)
}

function isLeftOf(box: Rect, image: Rect): boolean {
  return box.x1 <= image.x0 + SIDE_X_TOL_PT
}

function isLevel(box: Rect, image: Rect): boolean {
  return verticalOverlapRatio(box, image) >= SIDE_MIN_OVERLAP
}

function xOverlap(a: Rect, b: Rect): number {
  // Negative when there is a gap between them.
  return Math.min(a.x1, b.x1) - Math.max(a.x0, b.x0)
}
