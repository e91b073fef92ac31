// Coloured boxes under a few words: white text on a dark bar, a label, a card.

import { groupedBy } from '../../../../common'
import { holdsCenterOf, intersectArea, rectArea, rectHeight, rectWidth, upperMedian, type Rect } from '../measures'
import type { ExtractedChar, ShapeFill } from '../records'
import { hexLuminance, isNearWhite } from './colors'
import { takeOut } from './page-backgrounds'

// Luminances, from 0 to 1.
const BACKDROP_MAX_FILL_LUMA = 0.75
const BACKDROP_MIN_TEXT_LUMA = 0.85
const MIN_CONTRAST = 0.3

const BACKDROP_MIN_LIGHT_CHARS = 2
const BACKDROP_MIN_LIGHT_SHARE = 0.6
const BACKDROP_MIN_AREA_PT2 = 600
/** A share of the page's area. */
const BACKDROP_MAX_PAGE_RATIO = 0.85
const BACKDROP_CARD_MIN_PAGE_RATIO = 0.1
const BACKDROP_LABEL_MIN_PAGE_RATIO = 0.02
const BACKDROP_LABEL_MIN_TEXT_HEIGHTS = 2.5
const BACKDROP_CARD_MIN_CHARS = 6

/** A rounded label, which may be white on a coloured ground. */
const CAPSULE_MIN_CHARS = 2
const CAPSULE_MIN_ASPECT = 2
const CAPSULE_MIN_TEXT_WIDTH_SHARE = 0.3

/** Curved areas of one drawing that overlap are art. */
const CURVED_ART_GROUP_MIN = 3
const CURVED_ART_OVERLAP_SHARE = 0.2

/** Takes rectangles out of `fills`; curved ones stay in their list. */
export function extractTextBackdrops(
  fills: ShapeFill[],
  chars: readonly ExtractedChar[],
  gridBoxes: readonly Rect[],
  widthPt: number,
  heightPt: number,
  curvedFills: readonly ShapeFill[] = [],
  hasPageBackdrop = false,
): ShapeFill[] {
  const pageArea = widthPt * heightPt
  if (pageArea <= 0 || (fills.length === 0 && curvedFills.length === 0)) return []
  // Leaves out spaces and control characters, which would count as text without showing any.
  const printed = chars.filter(char => char.code > 32)
  const isBackdrop = (fill: ShapeFill, isRounded: boolean) => {
    const { box, color } = fill
    const area = rectArea(box)
    const isColored = !isNearWhite(color)
    const mayBeBox = isColored && area >= BACKDROP_MIN_AREA_PT2
    // A near-white capsule is considered only if the page has a backdrop, since it would not stand
    // out from a white page.
    const mayBeCapsule = isRounded && (hasPageBackdrop || isColored)
    // A fill whose centre lies in a grid stays in its list, as it may be the shading of a cell.
    const isOfPage = area > 0 && area <= BACKDROP_MAX_PAGE_RATIO * pageArea && !gridBoxes.some(grid => holdsCenterOf(grid, box))
    // Size and colour are checked first, so that the characters are searched only for fills that
    // can still pass.
    if (!isOfPage || !(mayBeBox || mayBeCapsule)) return false
    const text = printed.filter(char => holdsCenterOf(box, char.box))
    return (mayBeBox && isBoxUnderText(fill, text, area / pageArea)) || (mayBeCapsule && isCapsule(fill, text))
  }
  const art = curvedArt(curvedFills)
  // Rectangles are never tried as capsules. `takeOut` changes the caller's list, while curved
  // fills are just filtered.
  return [...takeOut(fills, fill => isBackdrop(fill, false)), ...curvedFills.filter(fill => !art.has(fill) && isBackdrop(fill, true))]
}

function isBoxUnderText({ box, color }: ShapeFill, text: readonly ExtractedChar[], pageShare: number): boolean {
  const light = text.filter(char => hexLuminance(char.color) >= BACKDROP_MIN_TEXT_LUMA).length
  // Some dark characters do no harm: of ten, six have to be light.
  const isDarkWithLightText =
    hexLuminance(color) <= BACKDROP_MAX_FILL_LUMA &&
    light >= BACKDROP_MIN_LIGHT_CHARS &&
    light >= BACKDROP_MIN_LIGHT_SHARE * Math.max(1, text.length)
  if (isDarkWithLightText) return true
  const isCard = pageShare >= BACKDROP_CARD_MIN_PAGE_RATIO && text.length >= BACKDROP_CARD_MIN_CHARS
  // A label may be smaller than a card but needs height around its text. On a page of 600 by 800
  // points it starts at 9600 square points, a card at 48000; with characters 10 points high, a
  // label must be at least 25 high.
  const isLabel =
    pageShare >= BACKDROP_LABEL_MIN_PAGE_RATIO &&
    text.length >= CAPSULE_MIN_CHARS &&
    rectHeight(box) >= BACKDROP_LABEL_MIN_TEXT_HEIGHTS * upperMedian(text.map(char => rectHeight(char.box)))
  return (isCard || isLabel) && hasContrast(color, text)
}

function isCapsule({ box, color }: ShapeFill, text: readonly ExtractedChar[]): boolean {
  // Without text this is -Infinity, and the count below refuses the fill.
  const textWidth = Math.max(...text.map(char => char.box.x1)) - Math.min(...text.map(char => char.box.x0))
  return (
    text.length >= CAPSULE_MIN_CHARS &&
    rectWidth(box) >= CAPSULE_MIN_ASPECT * rectHeight(box) &&
    textWidth >= CAPSULE_MIN_TEXT_WIDTH_SHARE * rectWidth(box) &&
    hasContrast(color, text)
  )
}

/**
 * Text may be lighter or darker than the fill. The median keeps a few letters in another colour
 * from deciding. Callers check the number of characters too, so empty text never passes.
 */
function hasContrast(color: string, text: readonly ExtractedChar[]): boolean {
  return Math.abs(upperMedian(text.map(char => hexLuminance(char.color))) - hexLuminance(color)) >= MIN_CONTRAST
}

function curvedArt(fills: readonly ShapeFill[]): Set<ShapeFill> {
  const drawings = groupedBy(fills, ({ z }) => z)
  const isArt = (group: readonly ShapeFill[]) => {
    let overlapping = 0
    for (const [index, fill] of group.entries()) {
      // A fill counts if it overlaps a later one, so the last of a chain is not counted and 1 is
      // added for it. Where A overlaps B and B overlaps C, two are counted, which makes three.
      if (group.slice(index + 1).some(other => overlaps(fill.box, other.box))) overlapping++
      if (overlapping + 1 >= CURVED_ART_GROUP_MIN) return true
    }
    return false
  }
  // The whole drawing is art then, with those of its fills that overlap nothing.
  return new Set([...drawings.values()].filter(isArt).flat())
}

function overlaps(a: Rect, b: Rect): boolean {
  // Measured against the smaller area, so that a small shape within a large one counts: of 100
  // square points, 20 have to be shared.
  return intersectArea(a, b) >= CURVED_ART_OVERLAP_SHARE * Math.min(rectArea(a), rectArea(b))
}
